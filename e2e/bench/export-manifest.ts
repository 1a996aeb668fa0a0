/** The manifest of an export that is ten times as long must cost about ten times as much. */
import { buildNativeExportManifest } from '../../src/pages/recording-editor/output/manifest/native-export-manifest';
import { median, report, timeMs } from '../support/bench';
import { createScreenScene } from '../support/export/screen-recording-sample';

const RUNS = 5;

/** Each run has a scene of its own, since smoothed cursor tracks are kept. */
function measureManifest(minutes: number): Promise<number> {
  const scene = createScreenScene('screen.mp4', 60 * minutes);
  return timeMs(async () =>
    JSON.stringify(buildNativeExportManifest({ scene, assetManifest: { schemaVersion: 1, entries: [] } })),
  );
}

const ratios: number[] = [];
for (let run = 0; run < RUNS; run++) ratios.push((await measureManifest(60)) / (await measureManifest(6)));

report([{ name: 'the export manifest of 60 minutes, to that of 6', ratio: median(ratios), limit: 12 }]);
