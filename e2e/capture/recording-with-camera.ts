import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });
const choice = (name: string) => ({ role: 'menuitemradio', name });

function hasSound(filePath: string): boolean {
  const options = ['-v', 'error', '-select_streams', 'a', '-show_entries', 'stream=codec_name', '-of', 'csv=p=0'];
  return execFileSync('ffprobe', [...options, filePath], { encoding: 'utf8' }).trim() !== '';
}

/** A person records the display with the camera and the microphone. */
await scenario(
  'recording-with-camera',
  async (machine) => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.click(button('Record'));
    await dock.click(button('No camera'));
    await dock.click(choice('fake_device_0'));
    await dock.click(button('No microphone'));
    await dock.click(choice('Built-in Microphone'));
    await dock.click(button('Options'));
    await dock.click({ role: 'menuitem', name: 'Show camera preview No' });
    await dock.click(choice('Yes'));
    await dock.click(button('Options'));
    const bubble = await lumarek.window('/camera-preview');
    await until('the camera in its bubble', async () => {
      const width = Number(await bubble.evaluate('document.querySelector("video")?.videoWidth'));
      return (bubble.record.isShown && width > 0) || undefined;
    });

    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await until(
      'three seconds to be recorded',
      async () => (await dock.text({ role: 'timer' })) >= '0:03' || undefined,
    );
    machine.keep('recording.png', await lumarek.picture());
    await dock.click(button('Stop recording'));
    const editor = await lumarek.window('/');
    await untilLoaded(editor);
    for (const text of ['Camera', 'Audio']) await editor.waitFor({ text });
    machine.keep('editor.png', await lumarek.picture());

    const folder = path.join(machine.temporaryFolder, 'lumarek-recordings');
    const names = readdirSync(folder);
    const pathOf = (start: string) => path.join(folder, names.find((name) => name.startsWith(start)) ?? start);
    const [screen, camera] = await Promise.all([playVideo(pathOf('sck')), playVideo(pathOf('camera'))]);
    assert.equal(bubble.isOpen, false);
    assert.ok(hasSound(pathOf('sck')));
    assert.ok(camera.frames.length > 30, `Only ${camera.frames.length} pictures of the camera`);
    // A busy machine ends the video of the screen later.
    const isWhole = camera.seconds > 2.5 && camera.seconds < screen.seconds + 0.5;
    assert.ok(isWhole, `${screen.seconds} s of the screen, ${camera.seconds} s of the camera`);
  },
  { displays: ['1280x800'], withWindows: true },
);
