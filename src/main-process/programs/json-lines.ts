import type { Readable } from 'node:stream';

/**
 * Calls back with each line that a program prints, whatever chunks the text arrives in, and at the end with what has
 * no line break after it. Node's own line reader would also cut at U+2028, which may stand in a JSON text.
 */
export function readLines(output: Readable, receive: (line: string, isComplete: boolean) => void): void {
  let unfinished = '';
  output.setEncoding('utf8');
  output.on('data', (text: string) => {
    const lines = (unfinished + text).split('\n');
    unfinished = lines.pop()!;
    for (const line of lines) receive(line, true);
  });
  output.on('end', () => receive(unfinished, false));
}

/** Calls back with each JSON value that a program prints on a line of its own. Other lines are skipped. */
export function readJsonLines(output: Readable, receive: (value: unknown) => void): void {
  readLines(output, (line) => {
    let value: unknown;
    try {
      value = JSON.parse(line);
    } catch {
      return;
    }
    receive(value);
  });
}
