/** Calls back with each whole JPEG of a stream that names the length of each, as ffmpeg's "mpjpeg" does. */
export function pictureReader(receive: (jpeg: Buffer) => void) {
  let waiting = Buffer.alloc(0);
  return (chunk: Buffer) => {
    waiting = Buffer.concat([waiting, chunk]);
    while (true) {
      const headEnd = waiting.indexOf('\r\n\r\n');
      const length = Number(/content-length: (\d+)/i.exec(waiting.toString('latin1', 0, Math.max(0, headEnd)))?.[1]);
      const start = headEnd + 4;
      if (headEnd < 0 || waiting.length < start + length) return;
      receive(waiting.subarray(start, start + length));
      waiting = waiting.subarray(start + length);
    }
  };
}
