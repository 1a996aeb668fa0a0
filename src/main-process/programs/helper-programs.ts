import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { appState } from '../app-state';
import { platform } from '../platform';
import { type ProgramOutput, type RunOptions, runProgram } from './run-program';

/** Names of the application's native helper programs, which use features that only native code can access. */
export type HelperName =
  | 'lumarek-cursor-type-helper'
  | 'lumarek-desktop-wallpaper'
  | 'lumarek-export-helper'
  | 'lumarek-input-event-helper'
  | 'lumarek-media-helper'
  | 'lumarek-microphone-devices'
  | 'lumarek-mouse-button-tracker'
  | 'lumarek-ocr-helper'
  | 'lumarek-sck-recorder'
  | 'lumarek-screen-permission-helper'
  | 'lumarek-window-bounds-helper';

function getFileName(name: HelperName): string {
  if (platform() !== 'win32') return name;
  return name === 'lumarek-media-helper' ? `media-helper-win/${name}.exe` : `${name}.exe`;
}

export function getHelperPath(name: HelperName): string {
  const folder = appState.isDev ? path.join(import.meta.dirname, 'native/.generated') : process.resourcesPath;
  return path.join(folder, getFileName(name));
}

/** Whether a helper is installed. Features whose helper is missing are turned off. */
export const hasHelper = (name: HelperName): boolean => existsSync(getHelperPath(name));

/** Runs a native helper and returns its output. Rejects if the helper fails. */
export function runHelper(
  name: HelperName,
  args: readonly string[] = [],
  options: RunOptions = {},
): Promise<ProgramOutput> {
  return runProgram(getHelperPath(name), args, options);
}

/**
 * Starts a helper that keeps running. Its error output is logged after the label, unless that is null. A crash or a
 * failed start doesn't throw: listen for "error" and "exit".
 */
export function spawnHelper(
  name: HelperName,
  args: readonly string[] = [],
  logLabel: string | null = name,
): ChildProcessWithoutNullStreams {
  const helper = spawn(getHelperPath(name), args);
  helper.on('error', () => {});
  helper.stdin.on('error', () => {});
  helper.stderr.setEncoding('utf8').on('data', (text: string) => {
    if (logLabel !== null && text.trim()) console.error(`[${logLabel}] ${text.trim()}`);
  });
  return helper;
}
