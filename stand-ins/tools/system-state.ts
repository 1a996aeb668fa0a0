/**
 * The state of the simulated system, for the system tools and native helpers. They are separate programs, so the state
 * is in a folder that an environment variable names. It outlives the application.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import type { CapturedScreen } from '../desktop/captured-screen/captured-screen';
import type { DesktopDisplay, Rectangle } from '../desktop/desktop-records';
import { projectFolder } from '../project-folder';

/** The geometry of a display, which is all that captures need. */
export type SystemDisplay = Pick<DesktopDisplay, 'id' | 'bounds' | 'scaleFactor'>;

export interface SystemState {
  /** Pixel size of the captured X display, which shows all displays. */
  screen: { width: number; height: number };
  /** The displays, the main one first. */
  displays: readonly SystemDisplay[];
  /** Screen permission of newly started programs. A running program may still see an older value. */
  canCaptureScreen: boolean;
  /** Path of the wallpaper to paint. Null on a person's own desktop, where nothing may be painted. */
  wallpaperPath: string | null;
  /** Bounds of the Dock in global points; null while it is hidden. */
  systemDock: Rectangle | null;
  microphones: readonly NativeMicrophoneDevice[];
  /** True if the recorder writes a separate file after each pause. */
  recordsSegments: boolean;
  /** Address of the desktop page with its token, for mouse input and the clipboard. Null without a desktop. */
  desktopAddress: string | null;
  /** True if the application shows windows that belong in captures. Their pictures come from the desktop. */
  hasCapturedWindows: boolean;
}

const defaults: Omit<SystemState, 'screen'> = {
  displays: [],
  canCaptureScreen: true,
  wallpaperPath: null,
  systemDock: null,
  microphones: [
    { id: 'built-in-microphone', label: 'Built-in Microphone', isDefault: true },
    { id: 'usb-microphone', label: 'USB Microphone', isDefault: false },
  ],
  recordsSegments: false,
  desktopAddress: null,
  hasCapturedWindows: false,
};

const FOLDER_VARIABLE = 'LUMAREK_SYSTEM';

/** Returns the folder in which the tools and helpers keep their settings and records. */
export function systemFolder(): string {
  const folder = process.env[FOLDER_VARIABLE];
  if (!folder) throw new Error(`${FOLDER_VARIABLE} names no folder. Start this program from the desktop stand-in.`);
  return folder;
}

export const stateFile = (folder = systemFolder()) => path.join(folder, 'state.json');

export const readSystemState = (folder = systemFolder()): SystemState =>
  JSON.parse(readFileSync(stateFile(folder), 'utf8'));

/** Changes the state of the simulated system. Programs read it when they start, and some watch it. */
export function updateSystemState(folder: string, changes: Partial<SystemState>): void {
  const file = stateFile(folder);
  const state = { ...defaults, ...(existsSync(file) && readSystemState(folder)), ...changes };
  const staged = `${file}.${process.pid}`;
  writeFileSync(staged, JSON.stringify(state));
  renameSync(staged, file);
}

/**
 * Prepares a folder for the tools and helpers. Returns the environment variables that make the application use them in
 * place of the system's own.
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
    // Sets a UTF-8 locale, because window titles contain non-ASCII characters and the machine may have no locale.
    LC_ALL: 'C.UTF-8',
    [FOLDER_VARIABLE]: folder,
    LUMAREK_SYSTEM_TOOLS: toolsFolder,
    LUMAREK_SPEECH_ENGINE: path.join(toolsFolder, '../speech-engine.js'),
    PATH: [toolsFolder, process.env.PATH].join(path.delimiter),
  };
}
