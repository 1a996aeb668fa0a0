import assert from 'node:assert/strict';
import { existsSync, statSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { killAll } from '../../stand-ins/processes-of';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';

type Victim = 'page' | 'application' | 'recorder';

/** What the recording is doing when it is killed, in turns. */
const MOMENTS = ['recording', 'paused', 'stopping'] as const;
type Moment = (typeof MOMENTS)[number];

/** Longest time between the first pictures on disk and the kill. */
const LONGEST_RECORDING_MS = 800;
/** Minimum size of a video with pictures. A file with only a header is smaller. */
const SMALLEST_VIDEO_BYTES = 1000;
const LONGEST_STOP_MS = 300;
/** Longest part that a recording may lose at its end if it is killed: pictures that were taken, but not written yet. */
const LARGEST_LOSS_SECONDS = 1;
const SHOW_DOCK = 'Alt+Shift+1';

/** Finds the processes that record: the native recorder, the program that captures the screen, and the encoder. */
const findRecorders = (machine: Machine) =>
  machine.processes().filter(({ command }) => /sck-recorder|screen-program record|^ffmpeg /.test(command));

async function waitForDock({ desktop }: Lumarek): Promise<RemoteWindow> {
  const dock = await desktop.window('/dock');
  await dock.waitUntilShown();
  return dock;
}

async function reopenDock(lumarek: Lumarek): Promise<RemoteWindow> {
  const { desktop } = lumarek;
  await desktop.pressShortcut(SHOW_DOCK);
  return waitForDock(lumarek);
}

async function kill(victim: Victim, machine: Machine, lumarek: Lumarek, dock: RemoteWindow): Promise<void> {
  if (victim === 'application') await lumarek.kill();
  else if (victim === 'recorder') killAll(findRecorders(machine));
  else {
    await dock.crash();
    await until('the dock to hide', () => !dock.record.isShown || undefined);
  }
}

/** Records until the given moment. Returns the video's path, its expected length, and a promise for a running stop. */
async function recordUntil(moment: Moment, recorder: DockRecorder) {
  const filePath = await recorder.start({ type: 'display', displayId: 1, fps: 30, resolution: '720p' });
  const start = performance.now();
  await until('the first pictures', () => statSync(filePath).size > SMALLEST_VIDEO_BYTES || undefined);
  await sleep(Math.random() * LONGEST_RECORDING_MS);
  const seconds = (performance.now() - start) / 1000;
  if (moment === 'paused') await recorder.pause();
  const stopped = moment === 'stopping' ? recorder.stop().catch(() => {}) : null;
  if (stopped) await sleep(Math.random() * LONGEST_STOP_MS);
  return { filePath, seconds, stopped };
}

/** Kills several recordings one after another. The recorded part of each must be kept and be playable. */
async function killRecordings(machine: Machine, victims: Victim[]): Promise<void> {
  const videos: string[] = [];
  let lumarek = await machine.start();
  let dock = await waitForDock(lumarek);
  for (const [round, victim] of victims.entries()) {
    const moment = MOMENTS[round % MOMENTS.length]!;
    const { filePath, seconds, stopped } = await recordUntil(moment, new DockRecorder(dock));
    await kill(victim, machine, lumarek, dock);
    await until('the recorder to end', () => findRecorders(machine).length === 0 || undefined);

    const video = await playVideo(filePath);
    const loss = seconds - video.seconds;
    assert.ok(loss < LARGEST_LOSS_SECONDS, `${victim}, ${moment}: ${video.seconds} of ${seconds} seconds are left.`);
    videos.push(filePath);
    if (victim === 'application') lumarek = await machine.start();
    if (victim !== 'recorder') dock = await (victim === 'page' ? reopenDock(lumarek) : waitForDock(lumarek));
    // Waits for the request to stop, which is still running and could end the next recording.
    else if (stopped) await stopped;
    else {
      // Repeats the request to stop, which fails as long as the application hasn't noticed the recorder's end.
      const { videoPath } = await until('the video of the killed recorder', () => dock.request('sckStop'));
      assert.equal(videoPath, filePath);
    }
  }
  // All videos must still exist, although each start of the application deletes old files in their folder.
  assert.deepEqual(
    videos.filter((video) => !existsSync(video)),
    [],
  );
}

const times = (count: number, victim: Victim) => Array.from({ length: count }, () => victim);

await scenario(
  'recording-survives-kills',
  async (...machines) => {
    const victims = [[...times(8, 'page'), ...times(8, 'application')], times(34, 'recorder')];
    await Promise.all(machines.map((machine, index) => killRecordings(machine, victims[index]!)));
  },
  { displays: ['640x400'], machineCount: 2 },
);
