/** Measures a square video at 4K, which has too many pixels for the browser's encoder and is exported differently. */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { report, timeMs } from '../support/bench';
import { exportWithHelper } from '../support/export/export-helper';
import { createScreenScene, makeScreenRecording } from '../support/export/screen-recording-sample';

const SECONDS = 6;

const folder = mkdtempSync(path.join(os.tmpdir(), 'bench-export-'));
// Exit handlers can't wait for asynchronous work, so the removal is synchronous.
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
const recording = await makeScreenRecording(folder);

/**
 * Returns milliseconds per pixel of one frame. Both exports last 6 seconds, so dividing by the
 * size of a frame makes them comparable, although a square one has 14,745,600 pixels and a wide
 * one 8,294,400.
 */
async function measureExport(aspectRatio: '16:9' | '1:1', pixels: number): Promise<number> {
  const { settings, exportSettings, ...scene } = createScreenScene(recording, SECONDS);
  const square = {
    ...scene,
    settings: { ...settings, video: { ...settings.video, aspectRatio } },
    exportSettings: { ...exportSettings, resolution: '4k' as const },
  };
  return (await timeMs(() => exportWithHelper(square, path.join(folder, 'out.mp4'), folder))) / pixels;
}

/**
 * The exports run one after the other, because both write `out.mp4` and would slow each other
 * down.
 */
const [wide, square] = [await measureExport('16:9', 3840 * 2160), await measureExport('1:1', 3840 * 3840)];

report([
  { name: 'a frame of a 1:1 export at 4K by the helper, to one at 16:9, by pixels', ratio: square / wide, limit: 2.5 },
]);
