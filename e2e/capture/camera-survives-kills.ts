import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { expectEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });

const RECORDED_SECONDS = 4;
/**
 * Longest part that a recording may lose at its end if it is killed: two groups of pictures, and some time for a busy
 * machine.
 */
const LARGEST_LOSS_SECONDS = 2;

/**
 * The dock's page records the camera itself. The recording must survive a crash of the page and of the application, and
 * be offered again.
 */
await scenario(
  'camera-survives-kills',
  async (machine) => {
    const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
    for (const [index, victim] of (['page', 'application'] as const).entries()) {
      const lumarek = await machine.start();
      const dock = await lumarek.window('/dock');
      await dock.waitUntilShown();
      await dock.click(button('Record'));
      await dock.click(button('No camera'));
      await dock.click({ role: 'menuitemradio', name: 'fake_device_0' });
      await dock.click(button('No microphone'));
      await dock.click({ role: 'menuitemradio', name: 'Built-in Microphone' });
      await dock.click(button('Record'));
      await until(
        'the camera to have recorded',
        async () => (await dock.text({ role: 'timer' })) === `0:0${RECORDED_SECONDS}` || undefined,
      );
      if (victim === 'page') {
        await dock.crash();
        await until('the dock to hide', () => !dock.record.isShown || undefined);
        await lumarek.quit();
      } else {
        await lumarek.kill();
      }
      const cameras = readdirSync(folder).filter((name) => name.startsWith('camera'));
      assert.equal(cameras.length, index + 1, `After the end of the ${victim} there are ${cameras}.`);
      const { seconds } = await playVideo(path.join(folder, cameras.sort().at(-1)!));
      const isWhole = seconds > RECORDED_SECONDS - LARGEST_LOSS_SECONDS;
      assert.ok(isWhole, `The end of the ${victim} has left ${seconds} s of the camera.`);
    }

    machine.restart();
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitFor(button('Continue Editing'));
    machine.keep('offer.png', await lumarek.picture());
    const editor = await expectEditor(lumarek, () => dock.click(button('Continue Editing')));
    for (const text of ['Video', 'Camera', 'Audio']) await editor.waitFor({ text });
    // Plays the recording for a moment, because the camera starts shortly after the screen and has no picture at the
    // beginning.
    await editor.click(button('Play'));
    const canPlay = `[...document.querySelectorAll('video[src]')].filter(({ readyState }) => readyState >= 2).length >= 2`;
    await until('screen and camera to have a picture', async () => (await editor.evaluate(canPlay)) || undefined);
    machine.keep('editor.png', await lumarek.picture());
    await editor.close();
    await editor.click(button('Discard'));
    // Discards the crashed page's recording, which the dock must offer next. None of its files may remain.
    const question = lumarek.desktop.expectDialog();
    await dock.click(button('Discard Recovery'));
    await (await question).choose('Delete');
    await until('both recordings to be deleted', () => readdirSync(folder).length === 0 || undefined);
  },
  { displays: ['1280x800'] },
);
