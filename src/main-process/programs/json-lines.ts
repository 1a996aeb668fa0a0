import type { Readable } from 'node:stream';

/**
 * Calls back with each JSON value that a program prints on a line of its own, whatever chunks the text arrives in.
 * Lines that are empty or not JSON are skipped. Node's own line reader would also cut at U+2028, which may stand in a
 * JSON text.
 */
export function readJsonLines(output: Readable, receive: (value: unknown) => void): void {
  const readLine = (line: string) => {
    let value: unknown;
    try {
      value = JSON.parse(line);
    } catch {
      return;
    }
    receive(value);
  };

  let unfinished = '';
  output.setEncoding('utf8');
  output.on('data', (text: string) => {
    const lines = (unfinished + text).split('\n');
    unfinished = lines.pop()!;
    lines.forEach(readLine);
  });
  output.on('end', () => readLine(unfinished));
}
