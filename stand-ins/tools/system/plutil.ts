/*
 * Parses a property list from standard input, and accepts only one exact argument list.
 */
import { text } from 'node:stream/consumers';
import { parse } from 'plist';
import { runCommand } from '../run-program';

await runCommand(async (args) => {
  if (args.join(' ') !== '-convert json -o - -') throw new Error('usage: plutil -convert json -o - -');
  return parse(await text(process.stdin));
});
