import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { Transformer } from '@napi-rs/image';
import type { Rectangle } from '../../src/contracts/base/geometry';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Machine } from './machine';

const CHANNELS = 3;

export const runOnScreen = ({ screen }: Machine, program: string, ...args: string[]): Buffer =>
  execFileSync(program, args, { env: { ...process.env, DISPLAY: screen.display }, maxBuffer: 1024 ** 3 });

/** Reads pixels directly from the screen, without the application. */
export function grabPixels(machine: Machine, { x, y, width, height }: Rectangle): Buffer {
  const source = ['-video_size', `${width}x${height}`, '-i', `${machine.screen.display}+${x},${y}`];
  const output = ['-frames:v', '1', '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'];
  return runOnScreen(machine, 'ffmpeg', '-v', 'error', '-f', 'x11grab', '-draw_mouse', '0', ...source, ...output);
}

export async function readPicture(file: string | Buffer) {
  const content = typeof file === 'string' ? readFileSync(file) : file;
  const { width, height } = await new Transformer(content).metadata();
  const raw = await new Transformer(content).rawPixels();
  const channels = raw.length / width / height;
  return { width, height, pixels: raw.filter((_, index) => index % channels < CHANNELS) };
}

/** Returns the share of differing pixels, from 0 to 1. */
export function difference(one: Uint8Array, other: Uint8Array): number {
  assert.equal(one.length, other.length);
  return one.reduce((count, value, index) => count + (value === other[index] ? 0 : 1), 0) / one.length;
}

/** Pixels in the background colour of the document that is open on the screen. */
const PAPER = Buffer.from('f4f1ea'.repeat(100), 'hex');

/**
 * Waits for the terminal and the document on the screen, which start more slowly than the application on a busy
 * machine.
 */
export async function untilWindowsArePainted(machine: Machine): Promise<void> {
  machine.paintDesktop();
  const { width, height } = machine.screen;
  let last: Buffer = Buffer.alloc(0);
  const isAtRest = () => {
    const before = last;
    last = grabPixels(machine, { x: 0, y: 0, width, height });
    return (last.includes(PAPER) && last.equals(before)) || undefined;
  };
  await until('the windows of the captured screen', isAtRest, 60_000);
}
