/**
 * Draws the application's windows into captures, because they aren't on the X screen that is captured. Protected
 * windows are left out, as on macOS.
 */
import { ResizeFit, Transformer } from '@napi-rs/image';
import type { DesktopState, DesktopWindow, Rectangle } from '../desktop/desktop-records';
import type { DesktopConnection } from '../desktop/page/desktop-connection';
import { overlap, toScreenPixels } from './screen-geometry';
import type { SystemState } from './system-state';

const isCaptured = ({ isShown, isMinimized, isProtected, opacity }: DesktopWindow) =>
  isShown && !isMinimized && !isProtected && opacity > 0;

export const hasCapturedWindows = ({ windows }: Pick<DesktopState, 'windows'>) => windows.some(isCaptured);

/** Returns the windows that a capture of this area shows, the lowest first. */
export const capturedWindows = ({ windows }: DesktopState, area: Rectangle): DesktopWindow[] =>
  windows
    .filter((window) => isCaptured(window) && overlap(window.bounds, area) > 0)
    .sort((one, other) => one.level - other.level);

/** Draws the windows on a picture of the area, at the X screen's pixel density. */
export async function drawWindows(
  image: Transformer,
  windows: readonly DesktopWindow[],
  { area, system, desktop }: { area: Rectangle; system: SystemState; desktop: DesktopConnection },
): Promise<void> {
  const origin = toScreenPixels(system, area);
  for (const { id, bounds } of windows) {
    // Leaves out a window that has closed in the meantime.
    const png = await desktop.call('takePicture', id).catch(() => null);
    if (png === null) continue;
    const { x, y, width, height } = toScreenPixels(system, bounds);
    const picture = new Transformer(Buffer.from(png, 'base64')).resize({ width, height, fit: ResizeFit.Fill });
    image.overlay(await picture.png(), x - origin.x, y - origin.y);
  }
}
