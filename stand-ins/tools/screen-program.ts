import type { ChildProcess, StdioOptions } from 'node:child_process';
import path from 'node:path';
import { Transformer } from '@napi-rs/image';
import type { Rectangle } from '../desktop/desktop-records';
import { startProgram } from '../start-program';
import { runProgram } from './run-program';

/** The build puts it beside the programs that use it. */
const screenProgram = path.join(import.meta.dirname, 'screen-program');

/** Asks the X display for something that only a program in C can. */
export const startScreenProgram = (args: readonly string[], stdio: StdioOptions): ChildProcess =>
  startProgram(screenProgram, args, { stdio });

/** What to take pictures of: a window by its id, or an area in pixels of the X screen. */
export type PictureSource = number | Rectangle;

export const describeSource = (source: PictureSource): string =>
  typeof source === 'number' ? String(source) : [source.x, source.y, source.width, source.height].join();

export function takePicture(source: PictureSource) {
  const output = runProgram(screenProgram, ['picture', describeSource(source)]);
  const headEnd = output.indexOf('\n');
  const [width = 0, height = 0] = output.toString('latin1', 0, headEnd).split(' ').map(Number);
  return { width, height, image: Transformer.fromRgbaPixels(output.subarray(headEnd + 1), width, height) };
}

export interface ScreenWindow extends Rectangle {
  id: number;
  name: string;
  owner: string;
  processId?: number;
  /** Each pixel as eight hexadecimal digits: alpha, red, green, blue. */
  icon?: { width: number; height: number; argb: string };
}

/** Frontmost first, in pixels of the X screen. */
export const listWindows = (withIcons = false): ScreenWindow[] =>
  JSON.parse(String(runProgram(screenProgram, ['windows', ...(withIcons ? ['--icons'] : [])])));
