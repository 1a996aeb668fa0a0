/*
 * Runs buildTools for macOS with a PATH that holds just two empty files, then lists the folders it
 * wrote to see which helpers and system programs came out.
 */
import { existsSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { buildTools } from './build-tools.mjs';

test('a build for macOS needs no compiler, and offers only the helpers whose programs are installed', async () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'tools-'));
  for (const program of ['ffmpeg', 'ffprobe']) writeFileSync(path.join(folder, program), '');
  // Replaces the whole PATH, so that programs installed on the testing machine can't change the
  // result.
  vi.stubEnv('PATH', folder);
  onTestFinished(() => void vi.unstubAllEnvs());

  await buildTools(path.join(folder, 'helpers'), { platform: 'darwin', folder });

  expect(readdirSync(path.join(folder, 'helpers'))).toEqual(['lumarek-media-helper']);
  // The folder must exist even when empty, since readdirSync throws otherwise.
  expect(readdirSync(path.join(folder, 'system'))).toEqual([]);
  expect(existsSync(path.join(folder, 'screen-program'))).toBe(false);
});
