import type { Rectangle } from '#contracts/base/geometry';
import type { WindowInfo } from '#contracts/capture/screen-sources';
import { isMac } from '../../platform';
import { hasHelper, runHelper, spawnHelper } from '../../programs/helper-programs';
import { readJsonLines } from '../../programs/json-lines';
import { isRectangle } from './read-rectangle';

export interface BoundsWatcher {
  kill(): void;
}

/** Reads and watches the positions of all applications' windows, in global points. */
export interface WindowBoundsService {
  /** Returns the windows, frontmost first. Cached while a picker is open; `forceRefresh` reads them again. */
  getWindowBoundsForSession(forceRefresh?: boolean): Promise<WindowInfo[]>;
  /**
   * Reports a window's frame now and after each change, or null while the window isn't on screen. Returns null if
   * windows can't be watched on this machine.
   */
  watchWindowBounds(windowId: number, onBounds: (bounds: Rectangle | null) => void): BoundsWatcher | null;
  /** Reports the frame of the icons in the macOS Dock, now and after each change. */
  watchDockBounds(onBounds: (bounds: Rectangle | null) => void): BoundsWatcher | null;
}

const HELPER = 'lumarek-window-bounds-helper';
const LIST_TIMEOUT_MS = 10_000;

const canReadBounds = () => isMac() && hasHelper(HELPER);

async function readWindowList(args: string[]): Promise<string> {
  try {
    return (await runHelper(HELPER, args, { timeoutMs: LIST_TIMEOUT_MS })).stdout.trim();
  } catch (error) {
    console.error('Failed to get window bounds:', error);
    return '';
  }
}

/**
 * Returns the windows on screen, frontmost first, or an empty list if they can't be read. Reading the icons takes much
 * longer than the rest.
 */
export async function getWindowBounds(includeIcons = false): Promise<WindowInfo[]> {
  if (!canReadBounds()) return [];
  const output = await readWindowList(includeIcons ? ['--icons'] : []);
  try {
    const windows: unknown = JSON.parse(output || '[]');
    if (Array.isArray(windows)) return windows;
    throw new Error(`The window list is no list: ${output.slice(0, 200)}`);
  } catch (error) {
    console.error('Failed to parse window bounds output:', error);
    return [];
  }
}

let sessionList: Promise<WindowInfo[]> | null = null;

function getWindowBoundsForSession(forceRefresh = false): Promise<WindowInfo[]> {
  if (forceRefresh) sessionList = null;
  sessionList ??= getWindowBounds();
  return sessionList;
}

/** Starts a native helper that prints a window's frame after each change. */
function watch(args: string[], label: string, onBounds: (bounds: Rectangle | null) => void): BoundsWatcher | null {
  if (!canReadBounds()) return null;
  const helper = spawnHelper(HELPER, args, label);
  helper.on('error', (error) => console.error(`${label} failed:`, error));
  let isStopped = false;
  readJsonLines(helper.stdout, (bounds) => {
    if (!isStopped && (bounds === null || isRectangle(bounds))) onBounds(bounds);
  });
  return {
    kill() {
      isStopped = true;
      helper.kill();
    },
  };
}

export const windowBounds: WindowBoundsService = {
  getWindowBoundsForSession,
  watchWindowBounds: (windowId, onBounds) => watch(['--watch', String(windowId)], 'window-bounds-watch', onBounds),
  watchDockBounds: (onBounds) => watch(['--watch-dock'], 'dock-bounds-watch', onBounds),
};
