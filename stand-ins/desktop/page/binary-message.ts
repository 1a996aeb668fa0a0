/** Builds a binary message. The id names the content: a window's picture, `SCREEN` or `SOUND`. */
export function binaryMessage(id: number, content: Uint8Array): Buffer {
  const head = Buffer.alloc(4);
  head.writeUInt32BE(id);
  return Buffer.concat([head, content]);
}
