// Gives the unit tests of one run a temporary folder of their own: the application's working folders have fixed names
// in it, several runs may go on at once, and nothing is left behind.
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

export default function setUp() {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-tests-'));
  process.env.TMPDIR = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
