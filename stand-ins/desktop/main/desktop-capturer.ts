/*
 * Lists displays and windows of the X screen as capture sources, each with a thumbnail. getSources
 * first settles the screen permission in the desktop state, then collects the requested kinds of
 * source and grabs their pictures with ffmpeg. Window details come from the text output of xprop
 * and xwininfo, so the patterns here depend on the wording of those tools.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { DesktopCapturer, DesktopCapturerSource, Size, SourcesOptions } from 'electron';
import type { Rectangle } from '../desktop-records';
import { desktop } from '../desktop-state';
import { NativeImage } from './native-image';
import { systemPreferences } from './system-preferences';

const run = promisify(execFile);
const DEFAULT_THUMBNAIL: Size = { width: 150, height: 150 };
const MAX_PICTURE_BYTES = 64 * 1024 * 1024;

/** One picture of a part of the captured screen, which is the X display of this process. */
async function takeThumbnail({ x, y, width, height }: Rectangle, size: Size): Promise<NativeImage> {
  if (size.width === 0 || size.height === 0) return NativeImage.empty();
  // Builds the input for x11grab as display plus offset: a 400x300 area at 100,50 on display ":1"
  // is read from ":1+100,50".
  const area = ['-video_size', `${width}x${height}`, '-i', `${process.env.DISPLAY}+${x},${y}`];
  // The size is a box to fit into, not the exact result: a 1000x500 area in the default box
  // becomes 150x75.
  const scale = `scale=${size.width}:${size.height}:force_original_aspect_ratio=decrease`;
  const { stdout } = await run(
    'ffmpeg',
    [
      '-v',
      'error',
      '-f',
      'x11grab',
      '-draw_mouse',
      '0',
      ...area,
      '-frames:v',
      '1',
      '-vf',
      scale,
      '-f',
      'image2pipe',
      '-c:v',
      'png',
      '-',
    ],
    { encoding: 'buffer', maxBuffer: MAX_PICTURE_BYTES },
  );
  return NativeImage.fromBuffer(stdout);
}

async function listWindows(): Promise<{ id: number; name: string; bounds: Rectangle }[]> {
  const { stdout } = await run('xprop', ['-root', '_NET_CLIENT_LIST_STACKING']);
  // The property lists windows from back to front, so reversing it puts the front one first.
  // Number turns the hex ids into decimal, for example 0x10 into 16.
  const ids = (stdout.match(/0x[\da-f]+/g) ?? []).map(Number).reverse();
  // The order of ids is kept, whichever lookup ends first. A window that closes before its lookup
  // can make xwininfo fail, which rejects the whole list.
  return Promise.all(
    ids.map(async (id) => {
      const { stdout: text } = await run('xwininfo', ['-id', String(id)]);
      // Accepts a minus sign, because a window can start left of or above the screen. A label that
      // isn't found gives NaN.
      const figure = (name: string) => Number(text.match(new RegExp(`${name}:\\s+(-?\\d+)`))?.[1]);
      const bounds = {
        x: figure('Absolute upper-left X'),
        y: figure('Absolute upper-left Y'),
        width: figure('Width'),
        height: figure('Height'),
      };
      return { id, name: text.match(/Window id: \S+ "(.*)"/)?.[1] ?? '', bounds };
    }),
  );
}

export const desktopCapturer = {
  async getSources({ types, thumbnailSize = DEFAULT_THUMBNAIL }: SourcesOptions): Promise<DesktopCapturerSource[]> {
    const { permissions, displays } = desktop.state;
    // Only an undecided permission is settled here, so an earlier refusal stays in force.
    if (permissions.screen === 'not-determined') {
      desktop.patch('permissions', { screen: permissions.grantsWhenAsked ? 'granted' : 'denied' });
    }
    // Checked after the step above, so that a permission granted just now already counts in this
    // call.
    if (systemPreferences.getMediaAccessStatus('screen') !== 'granted') throw new Error('Failed to get sources.');
    const screens = types.includes('screen')
      ? displays.map(({ id, bounds }, index) => ({
          id: `screen:${id}:0`,
          name: `Screen ${index + 1}`,
          display_id: String(id),
          bounds,
        }))
      : [];
    const windows = types.includes('window')
      ? (await listWindows()).map(({ id, name, bounds }) => ({ id: `window:${id}:0`, name, display_id: '', bounds }))
      : [];
    return Promise.all(
      [...screens, ...windows].map(async ({ bounds, ...source }) => ({
        ...source,
        thumbnail: (await takeThumbnail(bounds, thumbnailSize)) as unknown as DesktopCapturerSource['thumbnail'],
        appIcon: NativeImage.empty() as unknown as DesktopCapturerSource['appIcon'],
      })),
    );
  },
} satisfies Pick<DesktopCapturer, 'getSources'>;
