/**
 * Parses a stream of JPEG pictures with length headers, such as ffmpeg's "mpjpeg", and calls back with each picture.
 */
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
