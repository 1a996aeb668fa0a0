import type { Readable } from 'node:stream';

/**
 * Calls back with each line of a program's output, and finally with the text after the last line break. Node's
 * `readline` isn't suitable, because it also splits at U+2028, which JSON texts may contain.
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

/** Calls back with each line of a program's output that is valid JSON, and skips the others. */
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
