import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { prepareSystem } from '../../stand-ins/tools/system-state';
import type { Machine } from '../support/machine';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { difference, grabPixels } from '../support/screen-pixels';

/** Area in which the Finder shows the desktop icons. */
const ICONS = { x: 1488, y: 36, width: 104, height: 300 };

const button = (name: string) => ({ role: 'button', name });
const choice = (name: string) => ({ role: 'menuitemradio', name });
/** Whether there are icons, which are white with white names on a dark wallpaper. */
const showsIcons = (pixels: Buffer) => pixels.some((value) => value > 200);

/** Records without a countdown, and returns the icons' area from the first picture. */
async function recordWithoutIcons(machine: Machine): Promise<Buffer> {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.click(button('Record'));
  await dock.click(button('Options'));
  await dock.click({ role: 'menuitem', name: 'Show desktop icons Yes' });
  await dock.click(choice('No'));
  await dock.click({ role: 'menuitem', name: 'Count-in time 3s' });
  await dock.click(choice('None'));
  await dock.click(button('Options'));
  await dock.click(button('Record'));
  await dock.waitFor(button('Stop recording'));
  await until('a second to be recorded', async () => (await dock.text({ role: 'timer' })) >= '0:01' || undefined);
  await dock.click(button('Stop recording'));
  await untilLoaded(await lumarek.window('/'));
  const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
  const video = path.join(folder, readdirSync(folder).find((name) => name.endsWith('.mp4'))!);
  const { x, y, width, height } = ICONS;
  const firstPicture = ['-vf', `crop=${width}:${height}:${x}:${y}`, '-frames:v', '1', '-pix_fmt', 'rgb24'];
  return execFileSync('ffmpeg', ['-v', 'error', '-i', video, ...firstPicture, '-f', 'rawvideo', '-']);
}

/**
 * Checks that a recording hides the icons from its first picture on, and that they come back however the application
 * ends.
 */
await scenario('desktop-icons', async (machine) => {
  const agent = path.join(machine.home, 'Library/LaunchAgents/com.lumarek.restore-desktop-icons.plist');
  machine.paintDesktop();
  const shown = grabPixels(machine, ICONS);
  const areBack = () => shown.equals(grabPixels(machine, ICONS)) || undefined;
  const startAndHide = async () => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await until('the start to bring the icons back', areBack);
    await dock.request('hideDesktopIcons', true);
    assert.ok(difference(shown, grabPixels(machine, ICONS)) > 0.1);
    return lumarek;
  };

  await (await startAndHide()).kill();
  const environment = prepareSystem(machine.system, machine.screen);
  // Simulates the next login, which loads the launch agent even if the application isn't started again.
  execFileSync('launchctl', ['load', agent], { env: { ...process.env, ...environment, HOME: machine.home } });
  await until('the login to bring the icons back', areBack);
  assert.equal(existsSync(agent), false);

  await (await startAndHide()).kill();
  await (await startAndHide()).quit();
  assert.ok(areBack());
  assert.equal(existsSync(agent), false);

  assert.ok(showsIcons(shown));
  assert.ok(!showsIcons(await recordWithoutIcons(machine)));
  await until('the end of the recording to bring the icons back', areBack);
});
