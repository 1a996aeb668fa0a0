/** Checks that an export of ten times the length takes ten times as long and no more memory. */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { processesOf } from '../../stand-ins/processes-of';
import { report, timeMs } from '../support/bench';
import { runMediaTool, startExportHelper } from '../support/export/export-helper';
import { createScreenScene, makeScreenRecording } from '../support/export/screen-recording-sample';

const MEMORY_PAUSE_MS = 1000;
/**
 * Height of the videos. Eleven minutes at 1080p would take too long for a benchmark, and costs that grow with the
 * length also show at 720p.
 */
const HEIGHT = 720;

const folder = mkdtempSync(path.join(os.tmpdir(), 'bench-export-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

/**
 * Returns the memory of a process. Memory that several processes share is divided among them, so that a sum counts it
 * only once.
 */
function readMemoryKib(pid: number): number {
  try {
    return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

async function measureExport(recording: string, seconds: number) {
  const scene = createScreenScene(recording, seconds);
  const { lastEvent, temporaryFolder } = startExportHelper(
    { ...scene, exportSettings: { ...scene.exportSettings, resolution: `${HEIGHT}p` } },
    path.join(folder, 'out.mp4'),
    folder,
  );
  let peakKib = 0;
  const sampling = setInterval(() => {
    peakKib = Math.max(
      peakKib,
      processesOf(temporaryFolder).reduce((sum, { pid }) => sum + readMemoryKib(pid), 0),
    );
  }, MEMORY_PAUSE_MS);
  const ms = await timeMs(() => lastEvent);
  clearInterval(sampling);
  if ((await lastEvent)?.type !== 'completed') throw new Error(JSON.stringify(await lastEvent));
  return { msPerSecond: ms / seconds, peakKib };
}

const minute = await makeScreenRecording(folder, HEIGHT);
const tenMinutes = path.join(folder, 'long.mp4');
await runMediaTool('ffmpeg', '-stream_loop', '9', '-i', minute, '-c', 'copy', tenMinutes);
const [short, long] = [await measureExport(minute, 60), await measureExport(tenMinutes, 600)];

report([
  {
    name: 'a frame of a 10-minute export, to one of a 1-minute export',
    ratio: long.msPerSecond / short.msPerSecond,
    limit: 1.1,
  },
  {
    name: 'the export helper’s peak memory for 10 minutes, to that for 1',
    ratio: long.peakKib / short.peakKib,
    limit: 1.3,
  },
]);
