/**
 * Checks that describing a video of ten times the length for the export (its manifest) takes about ten times as long,
 * and that the editor's page stays responsive meanwhile.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { buildNativeExportManifest } from '../../src/pages/recording-editor/output/manifest/native-export-manifest';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { median, report, timeMs } from '../support/bench';
import { createScreenScene } from '../support/export/screen-recording-sample';
import { makeLongRecording } from '../support/long-recording';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { timeLongestTask } from '../support/page-work';

const RUNS = 5;
const LONGEST_TASK_MS = 500;
const EXPORT = { css: '[data-export-trigger] > button:first-child' };

/** Each run has a new scene, because smoothed cursor tracks are cached. */
function measureManifest(minutes: number): Promise<number> {
  const scene = createScreenScene('screen.mp4', 60 * minutes);
  return timeMs(async () =>
    JSON.stringify(buildNativeExportManifest({ scene, assetManifest: { schemaVersion: 1, entries: [] } })),
  );
}

const ratios: number[] = [];
for (let run = 0; run < RUNS; run++) ratios.push((await measureManifest(60)) / (await measureManifest(6)));

const machine = await Machine.open('bench-export-manifest');
const recording = await makeLongRecording(machine, 60);
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
// Turns optimised playback off, because slow seeks would start creating a proxy video during the measurement.
await dock.request('updateAppPreferences', { optimizedPlaybackEnabled: false });
const editor = await openEditor(lumarek, recording);
const folder = path.join(machine.home, 'Exports');
mkdirSync(folder);
const dialog = lumarek.desktop.expectDialog();
await editor.click(EXPORT);
const saveDialog = await dialog;
const longestTaskMs = await timeLongestTask(lumarek, editor, async () => {
  await saveDialog.choosePaths(path.join(folder, 'Hour.mp4'));
  const hasJob = async () => (await dock.request('listExportJobs')).some(({ engine }) => engine === 'native-helper');
  await until('the export to begin', async () => (await hasJob()) || undefined, 300_000);
});
await machine.close();

report([
  { name: 'the export manifest of 60 minutes, to that of 6', ratio: median(ratios), limit: 12 },
  {
    name: "the page's longest task until an export of an hour begins, in half seconds",
    ratio: longestTaskMs / LONGEST_TASK_MS,
    limit: 1,
  },
]);
