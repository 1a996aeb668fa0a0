/*
 * Records three seconds of the display with a camera and a microphone chosen in the dock, then
 * examines the files instead of the editor's page. Screen and camera end up in separate films,
 * which are found by the start of their names and must be about equally long.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../stand-ins/desktop/remote/deadline';
import { playFilm } from './support/film';
import { road } from './support/road';

const button = (name: string) => ({ role: 'button', name });
const choice = (name: string) => ({ role: 'menuitemradio', name });

/**
 * ffprobe prints one codec name for each audio stream, so empty output means that the file has
 * none. If ffprobe fails, execFileSync throws and the road fails with it.
 */
function hasSound(filePath: string): boolean {
  const options = ['-v', 'error', '-select_streams', 'a', '-show_entries', 'stream=codec_name', '-of', 'csv=p=0'];
  return execFileSync('ffprobe', [...options, filePath], { encoding: 'utf8' }).trim() !== '';
}

/** A person records the display with the camera and the microphone. */
await road(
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
    machine.keep('controls.png', await lumarek.picture());

    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await until(
      'three seconds to be recorded',
      async () => (await dock.text({ role: 'timer' })) === '0:03' || undefined,
    );
    await dock.click(button('Stop recording'));
    const editor = await lumarek.window('/');
    await editor.waitUntilShown();
    machine.keep('editor.png', await lumarek.picture());

    const folder = path.join(machine.temporaryFolder, 'lumarek-recordings');
    const names = readdirSync(folder);
    // Without a match, the prefix itself serves as the name, since path.join would throw a
    // TypeError on undefined.
    const pathOf = (start: string) => path.join(folder, names.find((name) => name.startsWith(start)) ?? start);
    const [screen, camera] = await Promise.all([playFilm(pathOf('sck')), playFilm(pathOf('camera'))]);
    assert.ok(hasSound(pathOf('sck')));
    // Over three seconds, more than 30 pictures means at least about ten a second.
    assert.ok(camera.frames.length > 30, `Only ${camera.frames.length} pictures of the camera`);
    assert.ok(Math.abs(screen.seconds - camera.seconds) < 0.5, `${screen.seconds} s, camera ${camera.seconds} s`);
  },
  { displays: ['1280x800'], withWindows: true },
);
