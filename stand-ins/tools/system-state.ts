/**
 * What the system's tools and the native helpers know of the system that the stand-ins play. Each of them is a program
 * of its own, so it lies in a folder, which the environment names and which outlives the application.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import type { CapturedScreen } from '../desktop/captured-screen/captured-screen';
import type { DesktopDisplay, Rectangle } from '../desktop/desktop-records';
import { projectFolder } from '../project-folder';

/** Only the geometry: captures need no more. */
export type SystemDisplay = Pick<DesktopDisplay, 'id' | 'bounds' | 'scaleFactor'>;

export interface SystemState {
  /** The X display that captures see, in pixels. It shows all displays together. */
  screen: { width: number; height: number };
  /** The first is the main one. */
  displays: readonly SystemDisplay[];
  /** What a program that starts now is told; a running one may know an older answer. */
  canCaptureScreen: boolean;
  /** Null where the desktop belongs to a person: nothing may be painted there. */
  wallpaperPath: string | null;
  /** The system Dock's row of icons in global points; null while it is hidden. */
  systemDock: Rectangle | null;
  systemVersion: string;
  microphones: readonly NativeMicrophoneDevice[];
  /** A recording that was paused ends as several files, in place of one. */
  recordsSegments: boolean;
  /** The desktop page with its token, where clicks go to and the clipboard is; null without a desktop. */
  desktopAddress: string | null;
  /** The application shows windows that belong in captures. They have to be asked for at the desktop. */
  hasCapturedWindows: boolean;
}

const defaults: Omit<SystemState, 'screen'> = {
  displays: [],
  canCaptureScreen: true,
  wallpaperPath: null,
  systemDock: null,
  systemVersion: '15.1',
  microphones: [
    { id: 'built-in-microphone', label: 'Built-in Microphone', isDefault: true },
    { id: 'usb-microphone', label: 'USB Microphone', isDefault: false },
  ],
  recordsSegments: false,
  desktopAddress: null,
  hasCapturedWindows: false,
};

const FOLDER_VARIABLE = 'LUMAREK_SYSTEM';

/** The folder with everything that these programs keep: settings, and what they did. */
export function systemFolder(): string {
  const folder = process.env[FOLDER_VARIABLE];
  if (!folder) throw new Error(`${FOLDER_VARIABLE} names no folder. Start this program from the desktop stand-in.`);
  return folder;
}

export const stateFile = (folder = systemFolder()) => path.join(folder, 'state.json');

export const readSystemState = (folder = systemFolder()): SystemState =>
  JSON.parse(readFileSync(stateFile(folder), 'utf8'));

/** Programs that start from now on know it; the watchers among the running ones hear of it. */
export function updateSystemState(folder: string, changes: Partial<SystemState>): void {
  const file = stateFile(folder);
  const state = { ...defaults, ...(existsSync(file) && readSystemState(folder)), ...changes };
  const staged = `${file}.${process.pid}`;
  writeFileSync(staged, JSON.stringify(state));
  renameSync(staged, file);
}

/**
 * Makes a folder ready for these programs. Gives what the application's environment needs, so that the system's tools
 * are those that the build has put into their place.
 */
export function prepareSystem(
  folder: string,
  { display, width, height, wallpaperPath }: Omit<CapturedScreen, 'close'>,
): Record<string, string> {
  const toolsFolder = path.join(projectFolder(), 'dist/stand-ins/tools/system');
  mkdirSync(path.join(folder, 'settings'), { recursive: true });
  updateSystemState(folder, { screen: { width, height }, wallpaperPath });
  return {
    DISPLAY: display,
    // Window titles are more than ASCII, also where the machine names no language.
    LC_ALL: 'C.UTF-8',
    [FOLDER_VARIABLE]: folder,
    LUMAREK_SYSTEM_TOOLS: toolsFolder,
    LUMAREK_SPEECH_ENGINE: path.join(toolsFolder, '../speech-engine.js'),
    PATH: [toolsFolder, process.env.PATH].join(path.delimiter),
  };
}
