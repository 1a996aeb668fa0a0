import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, onTestFinished } from 'vitest';

const makeFolder = () => mkdtempSync(path.join(realpathSync(os.tmpdir()), 'lumarek-test-'));
/** A write that a test has not waited for may put a file back meanwhile. */
const remove = (folder: string) => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

/** A folder of the running test alone, deleted after it. */
export function temporaryFolder(): string {
  const folder = makeFolder();
  onTestFinished(() => remove(folder));
  return folder;
}

/** A folder for all tests of a file, deleted after the last one. */
export function sharedTemporaryFolder(): string {
  const folder = makeFolder();
  afterAll(() => remove(folder));
  return folder;
}
