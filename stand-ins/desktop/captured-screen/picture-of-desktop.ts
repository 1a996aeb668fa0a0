/*
 * Takes one picture from each shown window, stores them as files in a temporary folder, and has
 * ffmpeg lay them over a single frame grabbed from the X display. The PNG comes back through
 * ffmpeg's output. Without windows, the grabbed frame is encoded as it is.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { startProgram } from '../../start-program';
import type { RemoteDesktop } from '../remote/remote-desktop';
import { shownWindows } from '../shown-windows';
import type { CapturedScreen } from './captured-screen';
import { grabArguments } from './grab-arguments';

/** The whole simulated desktop as PNG: the X screen with the application's windows over it. */
export async function pictureOfDesktop(screen: CapturedScreen, desktop: RemoteDesktop): Promise<Buffer> {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'desktop-picture-'));
  try {
    const windows = shownWindows(desktop.state);
    const layers = await Promise.all(
      windows.map(async ({ id, bounds }) => {
        const file = path.join(folder, `${id}.png`);
        await writeFile(file, await desktop.call('takePicture', id), 'base64');
        return { file, bounds };
      }),
    );
    // Each filter scales one window to its size on the screen and lays it over the previous filter's result.
    const steps = layers.flatMap(({ bounds }, index) => {
      const [x, y, width, height] = [bounds.x, bounds.y, bounds.width, bounds.height].map(
        (points) => points * screen.pixelsPerPoint,
      );
      // Input 0 is the screen, so window 0 is input 1. With two windows, `[0][window0]` gives
      // `under1` and `[under1][window1]` gives `under2`, which `-map` selects. Later windows cover
      // earlier ones.
      return [
        `[${index + 1}]scale=${width}:${height}[window${index}]`,
        `[${index === 0 ? '0' : `under${index}`}][window${index}]overlay=${x}:${y}:format=rgb[under${index + 1}]`,
      ];
    });
    const ffmpeg = startProgram(
      'ffmpeg',
      [
        ...grabArguments(screen.display, { x: 0, y: 0, width: screen.width, height: screen.height }),
        ...layers.flatMap(({ file }) => ['-i', file]),
        ...(layers.length > 0 ? ['-filter_complex', steps.join(';'), '-map', `[under${layers.length}]`] : []),
        ...['-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', '-'],
      ],
      { stdio: ['ignore', 'pipe', 'inherit'] },
    );
    // The `await` matters: without it, `finally` would delete the window pictures while ffmpeg may
    // still be reading them.
    return await buffer(ffmpeg.stdout!);
  } finally {
    await rm(folder, { recursive: true });
  }
}
