/*
 * Checks how a blob is written to disk through a fake page bridge, from the opening of the stream
 * to its finish or abort. `installRecordingStreams` supplies answers that succeed and notes the
 * size of each piece, and a test can override them to make a step fail. The tests then compare the
 * calls that the fake has recorded with what should have been sent.
 */
import { expect, test } from 'vitest';
import { type BridgeAnswers, installFakePageBridge } from '../testing/fake-page-bridge';
import { RECORDING_STREAM_SLICE_BYTES, streamMediaBlobToDisk } from './stream-media-to-disk';

/** Simulates a main process that records the size of each piece, and whether two were sent at the same time. */
function installRecordingStreams(answers: BridgeAnswers = {}) {
  const sizes: number[] = [];
  let open = 0;
  const main = installFakePageBridge({
    recordingStreamBegin: () => 'token',
    recordingStreamAppend: async (_token, chunk) => {
      open += 1;
      await new Promise((resolve) => setTimeout(resolve));
      // `open` is above 1 if a second piece arrives during the timer above, and the NaN then
      // breaks the comparison of sizes.
      sizes.push(open === 1 ? chunk.byteLength : Number.NaN);
      open -= 1;
    },
    recordingStreamFinish: () => ({ videoPath: '/tmp/r.mp4', filePath: '/tmp/r.mp4', cursorPath: '/tmp/c.json' }),
    recordingStreamAbort: () => {},
    ...answers,
  });
  return { main, sizes };
}

test('a recording travels in slices, one at a time, with its cursor track', async () => {
  const { main, sizes } = installRecordingStreams();
  // Slices start at 0, 1 and 2 times the slice size, so the extra byte travels as a third piece of
  // size 1.
  const recording = new Blob([new Uint8Array(2 * RECORDING_STREAM_SLICE_BYTES + 1)]);
  const options = { kind: 'screen', mimeType: 'video/mp4', cursorData: '{}' } as const;

  expect(await streamMediaBlobToDisk(recording, options)).toEqual({
    filePath: '/tmp/r.mp4',
    cursorPath: '/tmp/c.json',
  });
  expect(sizes).toEqual([RECORDING_STREAM_SLICE_BYTES, RECORDING_STREAM_SLICE_BYTES, 1]);
  expect(main.callsOf('recordingStreamBegin')).toEqual([[{ kind: 'screen', mimeType: 'video/mp4' }]]);
  expect(main.callsOf('recordingStreamFinish')).toEqual([[{ token: 'token', cursorData: '{}' }]]);
  expect(main.callsOf('recordingStreamAbort')).toEqual([]);
});

test('a recording that can not be written fails with the reason, and leaves no part of it', async () => {
  const fail = (message: string) => () => {
    throw new Error(message);
  };
  for (const answers of [
    { recordingStreamAppend: fail('The disk is full') },
    { recordingStreamFinish: fail('The disk is full'), recordingStreamAbort: fail('Gone already') },
  ]) {
    const { main } = installRecordingStreams(answers);
    const stream = streamMediaBlobToDisk(new Blob(['x']), { kind: 'camera', mimeType: 'video/webm' });
    // In the second round the abort fails too. Its error is swallowed, so the caller still gets
    // the reason of the failed finish.
    await expect(stream).rejects.toThrow('The disk is full');
    expect(main.callsOf('recordingStreamAbort')).toEqual([['token']]);
  }
});
