/*
 * Times the export helper and an ffmpeg filter graph on the same one-minute recording, one after
 * the other, and reports the ratio against a limit of 1.15.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { report, timeMs } from '../support/bench';
import { exportWithHelper } from '../support/export/export-helper';
import { createScreenScene, makeScreenRecording, preparePeer } from '../support/export/screen-recording-sample';

const folder = mkdtempSync(path.join(os.tmpdir(), 'bench-export-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

const recording = await makeScreenRecording(folder);
const scene = createScreenScene(recording, 60);
/**
 * Just the function returned by `preparePeer` is timed, not the preparation itself.
 */
const peerMs = await timeMs(await preparePeer(recording, folder));
const helperMs = await timeMs(() => exportWithHelper(scene, path.join(folder, 'helper.mp4'), folder));

report([
  { name: 'a minute of 1080p by the export helper, to an ffmpeg filter graph', ratio: helperMs / peerMs, limit: 1.15 },
]);
