/** The id says what the content is: the picture of that window, `SCREEN` or `SOUND`. */
export function binaryMessage(id: number, content: Uint8Array): Buffer {
  const head = Buffer.alloc(4);
  head.writeUInt32BE(id);
  return Buffer.concat([head, content]);
}
