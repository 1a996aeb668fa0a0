import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, onTestFinished } from 'vitest';

const makeFolder = () => mkdtempSync(path.join(realpathSync(os.tmpdir()), 'lumarek-test-'));
/** Deletes a folder. Retries, because a write that the test hasn't waited for may create a file during the deletion. */
const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 5 });

/** Creates a folder that is deleted after the present test. */
export function temporaryFolder(): string {
  const folder = makeFolder();
  onTestFinished(() => remove(folder));
  return folder;
}

/** Creates a folder that is deleted after the last test of the file. */
export function sharedTemporaryFolder(): string {
  const folder = makeFolder();
  afterAll(() => remove(folder));
  return folder;
}
