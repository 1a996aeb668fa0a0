/*
 * Tests the output writer for files against a fake bridge that logs its calls. The log shows the
 * order of calls, the position and content of each piece and how many writes overlap. The tests
 * cover successful writes, failing calls and a cancel.
 */
import { expect, test } from 'vitest';
import { type ExportOutputBridge, writeExportResultToTarget } from './output-writer';

const MIB = 1024 * 1024;
const TARGET = { kind: 'file', tempPath: '/.a.exporting', finalPath: '/a.mp4' } as const;

/** Records each call together with the number of writes in progress. `onCall` may throw. */
function createBridge(onCall: (name: string) => void = () => {}) {
  const calls: string[] = [];
  let writing = 0;
  // Logs the call before `onCall` can throw, so failed calls appear in the log too.
  const note = async (name: string) => {
    calls.push(name);
    onCall(name);
  };
  const bridge: ExportOutputBridge = {
    openExportOutput: () => note('open').then(() => 'token'),
    async writeExportOutput(_, position, data) {
      // The count goes up before the first wait, so a write that starts while another is pending
      // logs 2.
      await note(`${data.byteLength / MIB} at ${position / MIB} from ${new Uint8Array(data)[0]}, ${++writing} at once`);
      writing--;
    },
    finalizeExportOutput: () => note('finalize'),
    abortExportOutput: () => note('abort'),
    promoteFile: () => note('promote'),
    deleteFilePath: () => note('delete'),
  };
  return { bridge, calls };
}

/** Creates data in which each MiB starts with its own number. */
function createBytes(mebibytes: number): ArrayBuffer {
  // The first byte of a piece thus reveals its origin: a piece cut at 8 MiB must start with 8.
  const bytes = new Uint8Array(mebibytes * MIB);
  for (let index = 0; index < mebibytes; index++) bytes[index * MIB] = index;
  return bytes.buffer;
}

// 20 MiB split into 8, 8 and 4. The last piece logs one write at once because it starts after both
// others have finished.
test.each([
  [0, []],
  [16, ['8 at 0 from 0, 1 at once', '8 at 8 from 8, 2 at once']],
  [20, ['8 at 0 from 0, 1 at once', '8 at 8 from 8, 2 at once', '4 at 16 from 16, 1 at once']],
])('%i MiB are written in pieces, two at a time', async (mebibytes, writes) => {
  const { bridge, calls } = createBridge();
  const result = await writeExportResultToTarget(createBytes(mebibytes), TARGET, bridge);
  expect(result).toEqual({ kind: 'file', filePath: '/a.mp4', fileSizeBytes: mebibytes * MIB });
  expect(calls).toEqual(['open', ...writes, 'finalize', 'promote']);
});

test.each([
  ['1 at', 'abort'],
  ['finalize', 'abort'],
  ['promote', 'promote'],
])('a failure of "%s" fails the writer, whose last call is "%s"', async (failing, lastCall) => {
  // `abort` throws as well, which proves that its error doesn't hide the one that made the export
  // fail.
  const { bridge, calls } = createBridge((name) => {
    if (name.startsWith(failing) || name === 'abort') throw new Error(name);
  });
  await expect(writeExportResultToTarget(createBytes(1), TARGET, bridge)).rejects.toThrow(failing);
  expect(calls.at(-1)).toBe(lastCall);
});

test('a cancel during the last write still spares an older file', async () => {
  const run = new AbortController();
  // The write itself succeeds here, so only the signal can stop the writer before `promote`.
  const { bridge, calls } = createBridge((name) => name.startsWith('1 at') && run.abort());
  await expect(writeExportResultToTarget(createBytes(1), TARGET, bridge, run.signal)).rejects.toThrow('aborted');
  expect(calls).not.toContain('promote');
});
