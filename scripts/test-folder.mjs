// Gives the unit tests of one run a temporary folder of their own: the application's working folders have fixed names
// in it, several runs may go on at once, and nothing is left behind.
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

const REMOVAL_TRIES = 50;

/** A browser that was killed may still write its last files. Each try looks for them again. */
async function remove(folder) {
  for (let triesLeft = REMOVAL_TRIES; ; triesLeft -= 1) {
    try {
      rmSync(folder, { recursive: true, force: true });
      return;
    } catch (error) {
      if (triesLeft === 0) throw error;
    }
    await delay(100);
  }
}

export default function setUp() {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-tests-'));
  process.env.TMPDIR = folder;
  return () => remove(folder);
}
