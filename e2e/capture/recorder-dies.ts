import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { playVideo } from '../../stand-ins/video';
import type { Lumarek, Machine } from '../support/machine';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { runOnScreen } from '../support/screen-pixels';

/** A position on the terminal that isn't covered by the dock's window, which may still take mouse input. */
const ON_TERMINAL = { x: 200, y: 170 };
const button = (name: string) => ({ role: 'button', name });

/**
 * Waits until a second of the recording is in its file, because a busy machine records later than the dock's timer
 * shows.
 */
const untilASecondIsOnDisk = (machine: Machine) =>
  until('a second of video', async () => {
    const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
    const video = readdirSync(folder).find((name) => name.endsWith('.mp4'));
    return (video && (await playVideo(path.join(folder, video))).seconds >= 1) || undefined;
  });

const untilASecondIsRecorded = (dock: RemoteWindow) =>
  until('a second to be recorded', async () => (await dock.text({ role: 'timer' })) >= '0:01' || undefined);

/**
 * Closes the window that is being recorded. The person must be told why the recording ended, and get what was recorded.
 */
async function closeRecordedWindow(machine: Machine, { desktop }: Lumarek, dock: RemoteWindow): Promise<void> {
  await desktop.pressShortcut('Alt+Shift+1');
  await dock.click(button('Window'));
  const picker = await desktop.window('/window-select');
  await picker.waitUntilShown();
  await desktop.movePointer(ON_TERMINAL, picker);
  await picker.waitFor({ text: 'XTerm' });
  await desktop.click(ON_TERMINAL, { window: picker });
  await dock.waitFor(button('Stop recording'));
  await untilASecondIsRecorded(dock);
  const windowId = String(runOnScreen(machine, 'xdotool', 'search', '--name', '^Terminal$')).trim();
  runOnScreen(machine, 'xdotool', 'windowclose', windowId);
  await dock.waitFor({ role: 'alertdialog', name: 'The recording has ended' });
  assert.match(await dock.text({ role: 'alertdialog' }), /The recorded window was closed\./);
}

/** Kills the system's recorder during a recording. The person must still get what was recorded before. */
await scenario(
  'recorder-dies',
  async (machine) => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.click(button('Record'));
    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await untilASecondIsOnDisk(machine);
    const recorder = machine.processes().find(({ command }) => command.includes('sck-recorder'));
    assert.ok(recorder);
    process.kill(recorder.pid, 'SIGKILL');

    const editor = await lumarek.window('/');
    await untilLoaded(editor);
    await dock.waitFor({ role: 'alertdialog', name: 'The recording has ended' });
    const seconds = await until('the video', async () => {
      const duration = Number(await editor.evaluate('document.querySelector("video")?.duration'));
      return duration > 0 ? duration : undefined;
    });
    assert.ok(seconds > 0.9, `Only ${seconds} s are left.`);
    machine.keep('desktop.png', await lumarek.picture());
    await dock.click(button('Dismiss'));
    await dock.waitFor(button('Record'));
    await closeRecordedWindow(machine, lumarek, dock);
  },
  { displays: ['1280x800'], withWindows: true },
);
