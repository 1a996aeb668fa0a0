/*
 * Tests from inside a sample application that the promise form of `execFile` behaves like Node's
 * own while another process starts the programs. `run` carries an order into the application and
 * returns the output or a plain record of the error, of which the table checks only the listed
 * properties. All tests share one application, so the last one can kill the starting process and
 * then see that programs still run.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../testing/sample-application';

let sample: SampleApplication;
beforeAll(async () => {
  sample = await startSample();
});
afterAll(endSamples);

interface Run {
  file?: string;
  script: string;
  input?: string;
  timeout?: number;
  isAborted?: boolean;
}

/** Result of a program as the application sees it: its output, or the details of its failure. */
const run = (order: Run) =>
  sample.run(async (_main, { file = 'sh', script, input, timeout = 0, isAborted }: Run) => {
    const execute = process
      .getBuiltinModule('node:util')
      .promisify(process.getBuiltinModule('node:child_process').execFile);
    // Changes with each order, so the case that prints it fails if the environment was copied only
    // once.
    process.env.LAST_SCRIPT = script;
    const abort = new AbortController();
    const running = execute(file, ['-c', script], { timeout, signal: abort.signal });
    // Ends the input even when there is none, because `cat` would otherwise wait forever.
    running.child.stdin!.end(input);
    if (isAborted) setTimeout(() => abort.abort(), 200);
    // Spreading an error copies properties such as `code`, but not `name` and `message`, which
    // aren't enumerable own properties.
    return running.catch((error) => ({ ...error, name: error.name, message: error.message }));
  }, order);

// `exec` puts `sleep` in the shell's place, so the signal reaches it directly.
test.each<[string, Run, object]>([
  ['its input', { script: 'cat; echo no >&2', input: 'größer' }, { stdout: 'größer', stderr: 'no\n' }],
  ['the environment of the moment', { script: 'echo "$LAST_SCRIPT"' }, { stdout: 'echo "$LAST_SCRIPT"\n' }],
  ['its status', { script: 'echo why >&2; exit 3' }, { code: 3, stderr: 'why\n' }],
  ['a time-out', { script: 'exec sleep 20', timeout: 50 }, { killed: true, signal: 'SIGTERM' }],
  ['an abort', { script: 'exec sleep 20', isAborted: true }, { name: 'AbortError', code: 'ABORT_ERR' }],
  ['a name that no file has', { file: 'no-such-program', script: '' }, { code: 'ENOENT' }],
  ['an argument that is none', { script: '\0' }, { code: 'ERR_INVALID_ARG_VALUE' }],
])('a program that runs apart keeps to %s', async (_fact, order, outcome) => {
  expect(await run(order)).toMatchObject(outcome);
});

test('the application is no program’s parent, and goes on running them when that parent is killed', async () => {
  expect(Number((await run({ script: 'echo $PPID' })).stdout)).not.toBe(sample.process.pid);
  // The shell's parent is the process that starts programs, so this order kills it and is itself
  // rejected.
  expect(await run({ script: 'kill -9 $PPID' })).toMatchObject({ message: expect.stringContaining('has ended') });
  expect(await run({ script: 'echo again' })).toMatchObject({ stdout: 'again\n' });
});
