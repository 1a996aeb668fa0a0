/*
 * Checks how native helpers are found, run to their end or kept running, with small shell scripts
 * in their place. The path of a helper is worked out from `process.resourcesPath` at each call, so
 * a new folder before each test means that no helper is installed at first.
 */
import type { ChildProcess } from 'node:child_process';
import { beforeEach, expect, test, vi } from 'vitest';
import { provideHelper } from '../testing/provide-helper';
import { temporaryFolder } from '../testing/temporary-folder';
import { hasHelper, runHelper, spawnHelper } from './helper-programs';
import { readJsonLines } from './json-lines';

let resources: string;

beforeEach(() => {
  resources = temporaryFolder();
  Object.assign(process, { resourcesPath: resources });
});

/**
 * Waits for "close" instead of "exit", because output may still arrive after the exit.
 */
const closed = (helper: ChildProcess) => new Promise((resolve) => helper.once('close', resolve));

test('a helper is looked for at each use', async () => {
  expect(hasHelper('lumarek-ocr-helper')).toBe(false);
  provideHelper(resources, 'lumarek-ocr-helper', 'echo "[]"; echo "no text in $1" >&2');
  expect(hasHelper('lumarek-ocr-helper')).toBe(true);
  expect(await runHelper('lumarek-ocr-helper', ['/a b.png'])).toMatchObject({
    stdout: '[]\n',
    stderr: 'no text in /a b.png\n',
  });
});

test('a running helper answers on its lines and its errors are logged', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  provideHelper(
    resources,
    'lumarek-sck-recorder',
    'read command; echo "busy" >&2; echo "{\\"heard\\":\\"$command\\"}"',
  );

  const recorder = spawnHelper('lumarek-sck-recorder', [], 'sck-recorder');
  const answers: unknown[] = [];
  readJsonLines(recorder.stdout, (answer) => answers.push(answer));
  // The line break is needed, since `read` in the script waits for a whole line.
  recorder.stdin.write('pause\n');
  await closed(recorder);

  expect(answers).toEqual([{ heard: 'pause' }]);
  expect(logged).toHaveBeenCalledWith('[sck-recorder] busy');
});

test('a helper that does not start or has ended harms nobody', async () => {
  // An "error" event without a listener would be thrown and fail the test, so this relies on the
  // empty listeners that `spawnHelper` adds.
  const missing = spawnHelper('lumarek-cursor-type-helper');
  missing.stdin.write('stop\n');
  await closed(missing);

  provideHelper(resources, 'lumarek-cursor-type-helper', 'exec <&-; exit 0');
  const ended = spawnHelper('lumarek-cursor-type-helper');
  await closed(ended);
  ended.stdin.write('stop\n');
  // Gives a failed write time to report its error while the test is still running.
  await new Promise((resolve) => setImmediate(resolve));
});
