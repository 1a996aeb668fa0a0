/*
 * Kills the recorder process about a second into a recording and checks that the editor still
 * opens with a playable film. The dock has to tell the person about the end and, once that is
 * dismissed, offer to record again.
 */
import assert from 'node:assert/strict';
import { until } from '../stand-ins/desktop/remote/deadline';
import { road } from './support/road';

const button = (name: string) => ({ role: 'button', name });

/** The recorder of the system dies in the middle of a recording, whose first part the person still gets. */
await road(
  'recorder-dies',
  async (machine) => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.click(button('Record'));
    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await until('a second to be recorded', async () => (await dock.text({ role: 'timer' })) === '0:01' || undefined);
    const recorder = machine.processes().find(({ command }) => command.includes('sck-recorder'));
    assert.ok(recorder);
    process.kill(recorder.pid, 'SIGKILL');

    const editor = await lumarek.window('/');
    await editor.waitUntilShown();
    await dock.waitFor({ role: 'alertdialog', name: 'The recording has ended' });
    const seconds = await until('the film', async () => {
      // A video's duration is NaN until its metadata has loaded. NaN > 0 is false, so the wait
      // goes on until then.
      const duration = Number(await editor.evaluate('document.querySelector("video").duration'));
      return duration > 0 ? duration : undefined;
    });
    // The timer showed 0:01 before the kill, so only about a tenth of that second may be missing.
    assert.ok(seconds > 0.9, `Only ${seconds} s are left.`);
    machine.keep('desktop.png', await lumarek.picture());
    await dock.click(button('Dismiss'));
    await dock.waitFor(button('Record'));
  },
  { displays: ['1280x800'], withWindows: true },
);
