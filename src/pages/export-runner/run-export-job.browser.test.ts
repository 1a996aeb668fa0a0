/*
 * Runs whole export jobs in a browser against a fake page bridge and checks what they report and
 * which file operations they ask for. Each test of a job installs its own bridge, awaits the job
 * and then reads the recorded calls, above all the last report, which holds the result. The jobs
 * share one scene, made from a short gray video whose frames can be told apart when the written
 * output is read back. The last test needs no bridge and checks only the texts for thrown values.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ExportStartRequest } from '#contracts/export/export-job';
import { makeGrayVideoUrl, readGrayVideo } from '#export-engine/testing/gray-video';
import { createSampleScene } from '#export-engine/testing/sample-scene';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { describeExportFailure } from './describe-export-failure';
import { runExportJob } from './run-export-job';

// A long time limit, because each worker loads its modules one by one from the test server.
vi.setConfig({ testTimeout: 120_000 });

const outputTarget = { kind: 'file', tempPath: '/tmp/Videos/.a.mp4.exporting', finalPath: '/tmp/Videos/a.mp4' };
const scene = createSampleScene([await makeGrayVideoUrl(3)], {
  videoSegments: [{ id: 'all', startTime: 0, endTime: 0.1 }],
  exportWorkerJobMode: 'off',
});

// The code under test logs engine lines, failed reports and failed exports, which are expected
// here and would clutter the output.
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

/**
 * Answers given by a test replace the defaults, because they are spread last. With the defaults
 * alone, a job succeeds.
 */
function installBridge(answers: BridgeAnswers = {}) {
  const bridge = installFakePageBridge(
    {
      consumePendingExportJob: () => ({ engine: 'renderer', scene, outputTarget }) as ExportStartRequest,
      reportExportJobUpdate: () => {},
      openExportOutput: () => 'token',
      writeExportOutput: () => {},
      finalizeExportOutput: () => {},
      abortExportOutput: () => {},
      promoteFile: () => {},
      deleteFilePath: () => {},
      ...answers,
    },
    'export',
  );
  // A function, not a list, so that a test reads the reports after its job has ended.
  return { ...bridge, reports: () => bridge.callsOf('reportExportJobUpdate').map(([update]) => update) };
}

test('a job goes through its stages to a file, although reports fail and another job is cancelled', async () => {
  const bridge = installBridge({
    // Throws at each report, the last one included, so the job must get through without a single
    // delivered report. The cancel order names another job and must not abort this one.
    reportExportJobUpdate: () => {
      bridge.push('export:job-cancel', { jobId: 'other' });
      throw new Error('Not now.');
    },
  });
  await runExportJob('job', new AbortController());
  // Keeps a report only if its stage differs from the one before, so further progress within a
  // stage is dropped. For the first report, `all[-1]` is undefined, so it is kept.
  const firstOfEachStage = bridge.reports().filter(({ stage }, index, all) => stage !== all[index - 1]?.stage);
  expect(firstOfEachStage.map(({ stage, progress }) => `${stage} ${progress}`)).toEqual([
    'preparing 0',
    'rendering 0.05',
    'audio 0.7',
    'finalizing 0.95',
    'completed 1',
  ]);
  // The size is compared with the bytes of the first write alone, so this expects the whole file
  // to arrive in one call.
  expect(bridge.reports().at(-1)).toMatchObject({
    jobId: 'job',
    filePath: outputTarget.finalPath,
    fileSizeBytes: bridge.callsOf('writeExportOutput')[0]![2].byteLength,
    telemetrySummary: { status: 'success' },
    lastExportPathLabel: 'Last export path - Worker WebCodecs',
  });
});

test('the cursor whose track comes as text is drawn', async () => {
  // Both positions are the centre, so the cursor stands still during the whole clip of 0.1
  // seconds.
  const positions = [0, 9000].map((timestamp) => ({ x: 0.5, y: 0.5, timestamp }));
  const request = { engine: 'renderer', scene, cursorDataJson: JSON.stringify({ positions }), outputTarget };
  const bridge = installBridge({ consumePendingExportJob: () => request as ExportStartRequest });
  await runExportJob('job', new AbortController());
  const [, , video] = bridge.callsOf('writeExportOutput')[0]!;
  // The white cursor must cover the frame numbers in the centre.
  expect(await readGrayVideo(video, 0.506, 0.52)).toEqual([1, 1, 1]);
  // Away from the cursor the three frames keep their own values, which shows that it covers only a
  // part of the picture.
  expect(await readGrayVideo(video, 0.6, 0.6)).toEqual([0, 1, 2]);
});

test('a file that can’t be written is no success, in the telemetry either', async () => {
  const bridge = installBridge({
    // The raw system error must reach the user as a sentence that names the folder of the
    // temporary file.
    writeExportOutput: () => Promise.reject(new Error('ENOSPC: no space left on device, write')),
  });
  await runExportJob('job', new AbortController());
  expect(bridge.reports().at(-1)).toMatchObject({
    status: 'failed',
    errorMessage: 'There is not enough room on the disk for the export in "/tmp/Videos".',
    telemetrySummary: { status: 'error' },
  });
  expect(bridge.callsOf('promoteFile')).toEqual([]);
});

test('a cancel ends the job and deletes its temporary file', async () => {
  // The order comes during the first report, "preparing", so the signal is already aborted when
  // the engine receives it.
  const bridge = installBridge({ reportExportJobUpdate: () => bridge.push('export:job-cancel', { jobId: 'job' }) });
  await runExportJob('job', new AbortController());
  expect(bridge.reports().at(-1)).toMatchObject({ stage: 'cancelled', status: 'cancelled' });
  expect(bridge.callsOf('deleteFilePath')).toEqual([[outputTarget.tempPath]]);
});

test('whatever is thrown becomes a text', async () => {
  const video = document.createElement('video');
  // Listens before `src` is set, and uses a real event, because the text is built from its target,
  // which a constructed event lacks until it is dispatched.
  const videoError = new Promise((resolve) => video.addEventListener('error', resolve));
  video.src = 'data:video/mp4,x';
  // The last case reaches the final fallback: JSON.stringify throws on a BigInt, so String turns
  // 7n into "7".
  const cases: [unknown, string | RegExp][] = [
    [
      await videoError,
      /^Unhandled video error during export \(src=data:.*, readyState=0, networkState=3, mediaError=MEDIA_ERR_SRC_NOT_SUPPORTED.*event=error\)\.$/,
    ],
    [new ErrorEvent('error'), 'Unhandled error event during export.'],
    [new Event('stalled'), 'Unhandled export event (stalled).'],
    ['Plain words', /^Plain words$/],
    [{ code: 7 }, '{"code":7}'],
    [7n, '7'],
  ];
  for (const [failure, text] of cases) expect(describeExportFailure(failure)).toMatch(text);
});
