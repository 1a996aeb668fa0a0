import assert from 'node:assert/strict';
import { existsSync, statSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import type { Lumarek, Machine } from '../support/machine';
import { killAll } from '../support/processes-of';
import { scenario } from '../support/scenario';

type Victim = 'page' | 'application' | 'recorder';

/** What the recording is doing when that happens, in turns. */
const MOMENTS = ['recording', 'paused', 'stopping'] as const;
type Moment = (typeof MOMENTS)[number];

/** From the first pictures on disk. */
const LONGEST_RECORDING_MS = 800;
/** A video of which only the head is written is smaller. */
const SMALLEST_VIDEO_BYTES = 1000;
const LONGEST_STOP_MS = 300;
/** What may be missing at the end: pictures that were taken and not written yet. */
const LARGEST_LOSS_SECONDS = 1;
const SHOW_DOCK = 'Alt+Shift+1';

/** The recorder, the camera that videos the screen for it, and its encoder. */
const findRecorders = (machine: Machine) =>
  machine.processes().filter(({ command }) => /sck-recorder|screen-program record|^ffmpeg /.test(command));

async function waitForDock({ desktop }: Lumarek): Promise<RemoteWindow> {
  const dock = await desktop.window('/dock');
  await dock.waitUntilShown();
  return dock;
}

async function reopenDock(lumarek: Lumarek): Promise<RemoteWindow> {
  const { desktop } = lumarek;
  await desktop.until('the shortcut', () => desktop.state.shortcuts.includes(SHOW_DOCK));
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

/** Gives the path of the video, the seconds that were recorded until the moment, and the end of a stop under way. */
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

/** Kills recordings one after another. What was recorded of each plays, and stays. */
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
    // A stop that comes late would end the next recording.
    else if (stopped) await stopped;
    else {
      // The application may not have noticed the end yet; a stop then fails, and the next one gives the video.
      const { videoPath } = await until('the video of the killed recorder', () => dock.request('sckStop'));
      assert.equal(videoPath, filePath);
    }
  }
  // Later starts have swept the folder.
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
