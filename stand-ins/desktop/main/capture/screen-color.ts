/*
 * Works out the colour at a point by layering: it starts with the captured X screen and blends the
 * application's own windows over it, one after another. The blending treats later windows as lying
 * in front, so the order of shownWindows decides the result.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Point } from '../../desktop-records';
import { desktop } from '../../desktop-state';
import { shownWindows } from '../../shown-windows';
import { NativeImage } from '../native-image';
import { grabScreenArguments, toScreenPixels } from './capture-sources';

const ONE_RGB_PIXEL = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];

async function capturedColor(at: Point): Promise<number[]> {
  // Without an X screen the windows are blended over black.
  if (!process.env.DISPLAY) return [0, 0, 0];
  const { x, y } = toScreenPixels({ ...at, width: 1, height: 1 });
  const { stdout } = await promisify(execFile)(
    'ffmpeg',
    [...grabScreenArguments({ x, y, width: 1, height: 1 }), ...ONE_RGB_PIXEL],
    { encoding: 'buffer' },
  );
  return [...stdout];
}

/** Returns the colour that a person sees at this point of the desktop, as "#rrggbb". */
export async function colorAt(point: Point): Promise<string> {
  const at = { x: Math.floor(point.x), y: Math.floor(point.y) };
  let color = await capturedColor(at);
  for (const { id, bounds, opacity } of shownWindows(desktop.state)) {
    const place = { x: at.x - bounds.x, y: at.y - bounds.y, width: 1, height: 1 };
    // The right and bottom edges are exclusive: a window 200 wide covers the places 0 to 199.
    if (place.x < 0 || place.y < 0 || place.x >= bounds.width || place.y >= bounds.height) continue;
    const picture = NativeImage.fromBuffer(Buffer.from(await desktop.takePicture(id)));
    // A picture can have more pixels than the window has points: at twice the width, place 10 is
    // read at pixel 20.
    const scale = picture.getSize().width / bounds.width;
    const pixel = picture.crop({ x: place.x * scale, y: place.y * scale, width: 1, height: 1 }) as NativeImage;
    // The bitmap holds blue first, so the channels are put back in red, green, blue order below.
    const [blue, green, red, alpha] = pixel.toBitmap() as unknown as [number, number, number, number];
    const cover = (alpha / 255) * opacity;
    // For example, an opaque red of 255 at opacity 0.5 over 32 gives 143.5, which ends as "90".
    color = [red, green, blue].map((value, index) => value * cover + color[index]! * (1 - cover));
  }
  return `#${color.map((value) => Math.round(value).toString(16).padStart(2, '0')).join('')}`;
}
