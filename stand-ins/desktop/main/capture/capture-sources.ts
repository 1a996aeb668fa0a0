/** Lists what can be captured: the displays, and the windows of other programs on the X screen. */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { grabArguments } from '../../captured-screen/grab-arguments';
import { sizeOfScreen } from '../../captured-screen/screen-size';
import type { Rectangle } from '../../desktop-records';
import { desktop } from '../../desktop-state';

const run = promisify(execFile);

export interface CaptureSource {
  id: string;
  name: string;
  displayId: string;
  /** The source's position on the X screen, in pixels. */
  bounds: Rectangle;
}

export function toScreenPixels({ x, y, width, height }: Rectangle): Rectangle {
  const { pixelsPerPoint } = sizeOfScreen(desktop.state.displays);
  return {
    x: x * pixelsPerPoint,
    y: y * pixelsPerPoint,
    width: width * pixelsPerPoint,
    height: height * pixelsPerPoint,
  };
}

async function describeWindow(windowId: number): Promise<CaptureSource> {
  const [{ stdout }, frame] = await Promise.all([
    run('xwininfo', ['-id', String(windowId)]),
    run('xprop', ['-id', String(windowId), '-notype', '_NET_FRAME_EXTENTS']),
  ]);
  // Reads the size of the window's frame, because the bounds include the title bar, as a person sees the window.
  const [left = 0, right = 0, top = 0, bottom = 0] = (frame.stdout.match(/\d+/g) ?? []).map(Number);
  const figure = (name: string) => Number(stdout.match(new RegExp(`${name}:\\s+(-?\\d+)`))?.[1]);
  return {
    id: `window:${windowId}:0`,
    name: stdout.match(/Window id: \S+ "(.*)"/)?.[1] ?? '',
    displayId: '',
    bounds: {
      x: figure('Absolute upper-left X') - left,
      y: figure('Absolute upper-left Y') - top,
      width: figure('Width') + left + right,
      height: figure('Height') + top + bottom,
    },
  };
}

/** The windows of other programs on the X screen, the front one first. */
export async function windowSources(): Promise<CaptureSource[]> {
  const { stdout } = await run('xprop', ['-root', '_NET_CLIENT_LIST_STACKING']);
  const ids = (stdout.match(/0x[\da-f]+/g) ?? []).map(Number).reverse();
  return Promise.all(ids.map(describeWindow));
}

export const screenSources = (): CaptureSource[] =>
  desktop.state.displays.map(({ id, bounds }, index) => ({
    id: `screen:${id}:0`,
    name: `Screen ${index + 1}`,
    displayId: String(id),
    bounds: toScreenPixels(bounds),
  }));

export async function findSource(sourceId: string): Promise<CaptureSource> {
  const windowId = sourceId.match(/^window:(\d+)/)?.[1];
  const source = windowId
    ? await describeWindow(Number(windowId)).catch(() => undefined)
    : screenSources().find(({ id }) => id === sourceId);
  if (!source) throw new Error(`There is nothing to capture under the id "${sourceId}".`);
  return source;
}

/** ffmpeg arguments that read this part of the X screen. */
export const grabScreenArguments = (bounds: Rectangle, framesPerSecond?: number, showsPointer = false): string[] =>
  grabArguments(process.env.DISPLAY ?? '', bounds, framesPerSecond, showsPointer);
