// Gives each run of the unit tests its own temporary folder, because the application's folders have fixed names there
// and several runs may happen at once. It is deleted at the end.
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

const REMOVAL_TRIES = 50;

/** Deletes a test run's temporary folder, in several tries because a killed browser may still write its last files. */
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
