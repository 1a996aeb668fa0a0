import type { ChildProcess, StdioOptions } from 'node:child_process';
import path from 'node:path';
import { Transformer } from '@napi-rs/image';
import type { Rectangle } from '../desktop/desktop-records';
import { startProgram } from '../start-program';
import { runProgram } from './run-program';

/** Path of the compiled program, which the build puts beside the tools. */
const screenProgram = path.join(import.meta.dirname, 'screen-program');

/** Starts the compiled C program, for functions of X that Node.js can't call. */
export const startScreenProgram = (args: readonly string[], stdio: StdioOptions): ChildProcess =>
  startProgram(screenProgram, args, { stdio });

/** Source of pictures: a window's id, or an area in pixels of the X screen. */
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
  /** The icon, with eight hexadecimal digits for each pixel: alpha, red, green, blue. */
  icon?: { width: number; height: number; argb: string };
}

/** Lists the windows in pixels of the X screen, the frontmost first. */
export const listWindows = (withIcons = false): ScreenWindow[] =>
  JSON.parse(String(runProgram(screenProgram, ['windows', ...(withIcons ? ['--icons'] : [])])));
