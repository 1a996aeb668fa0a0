import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../stand-ins/desktop/remote/remote-window';
import { DockRecorder } from './support/dock-recorder';
import { playFilm } from './support/film';
import type { Lumarek, Machine } from './support/machine';
import { road } from './support/road';

/** How often each of them is killed. */
const KILLS = { page: 8, application: 8, recorder: 34 };
type Victim = keyof typeof KILLS;

/** What the recording is doing when that happens, in turns. */
const MOMENTS = ['recording', 'paused', 'stopping'] as const;
type Moment = (typeof MOMENTS)[number];

/** From the first pictures on disk. */
const SHORTEST_RECORDING_MS = 500;
const LONGEST_RECORDING_MS = 1100;
const LONGEST_STOP_MS = 300;
/** What may be missing at the end: pictures that were taken and not written yet. */
const LARGEST_LOSS_SECONDS = 1;
const SHOW_DOCK = 'Alt+Shift+1';

/** The recorder, the camera that films the screen for it, and its encoder. */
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
  // No page is left to answer it.
  else if (victim === 'page') void lumarek.desktop.call('inspectWindow', dock.id, 'Page.crash', {}).catch(() => {});
  else for (const { pid } of findRecorders(machine)) process.kill(pid, 'SIGKILL');
}

/** Gives the path of the film and the seconds that were recorded until the moment. */
async function recordUntil(moment: Moment, recorder: DockRecorder): Promise<{ filePath: string; seconds: number }> {
  const filePath = await recorder.start({ type: 'display', displayId: 1, fps: 30, resolution: '720p' });
  const start = performance.now();
  await sleep(SHORTEST_RECORDING_MS + Math.random() * (LONGEST_RECORDING_MS - SHORTEST_RECORDING_MS));
  const seconds = (performance.now() - start) / 1000;
  if (moment === 'paused') await recorder.pause();
  if (moment === 'stopping') {
    void recorder.stop().catch(() => {});
    await sleep(Math.random() * LONGEST_STOP_MS);
  }
  return { filePath, seconds };
}

await road(
  'recording-survives-kills',
  async (machine) => {
    const films: string[] = [];
    let lumarek = await machine.start();
    let dock = await waitForDock(lumarek);
    for (const [victim, count] of Object.entries(KILLS) as [Victim, number][]) {
      for (let round = 0; round < count; round += 1) {
        const moment = MOMENTS[round % MOMENTS.length]!;
        const { filePath, seconds } = await recordUntil(moment, new DockRecorder(dock));
        await kill(victim, machine, lumarek, dock);
        await until('the recorder to end', () => findRecorders(machine).length === 0 || undefined);

        const film = await playFilm(filePath);
        const loss = seconds - film.seconds;
        assert.ok(loss < LARGEST_LOSS_SECONDS, `${victim}, ${moment}: ${film.seconds} of ${seconds} seconds are left.`);
        films.push(filePath);
        if (victim === 'application') lumarek = await machine.start();
        if (victim !== 'recorder') dock = await (victim === 'page' ? reopenDock(lumarek) : waitForDock(lumarek));
        else if (moment !== 'stopping') {
          // The application may not have noticed the end yet; a stop then fails, and the next one gives the film.
          const { videoPath } = await until('the film of the killed recorder', () => dock.request('sckStop'));
          assert.equal(videoPath, filePath);
        }
      }
    }
    // Later starts have swept the folder.
    assert.deepEqual(
      films.filter((film) => !existsSync(film)),
      [],
    );
  },
  { displays: ['640x400'] },
);
