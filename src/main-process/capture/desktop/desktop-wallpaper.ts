import { existsSync } from 'node:fs';
import { readFile, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { ActionResult } from '#contracts/base/action-result';
import { isJsonObject } from '#contracts/base/json';
import { getLocalFileUrl } from '../../local-file-url';
import { isMac, platform } from '../../platform';
import { hasHelper, runHelper } from '../../programs/helper-programs';
import type { DesktopWallpaperService } from '../../services/screenshots';
import { copyPathToTempAsset, createTempAssetPath } from '../../shell/files/temporary-assets';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { openSystemSettings } from '../permissions/system-settings';

const HELPER = 'lumarek-desktop-wallpaper';
const TIME_LIMIT_MS = 15_000;
const DESKTOP_WALLPAPER_CACHE_TTL_MS = 60_000;
const GENERAL_FAILURE = 'Desktop wallpaper could not be imported.';

interface ImportedWallpaper {
  path: string;
  assetUrl: string;
}

let lastImport: { wallpaper: ImportedWallpaper; atMs: number } | null = null;
let runningImport: Promise<ImportedWallpaper> | null = null;

/** Runs the wallpaper helper and returns the image path from its answer. */
async function askHelper(args: string[]): Promise<string> {
  const { stdout, stderr } = await runHelper(HELPER, args, { timeoutMs: TIME_LIMIT_MS });
  if (stderr.trim()) console.error(`[desktop-wallpaper] ${stderr.trim()}`);
  const parsed: unknown = JSON.parse(stdout);
  const answer = isJsonObject(parsed) ? parsed : {};
  if (typeof answer.path !== 'string' || !answer.path) {
    throw new Error(typeof answer.error === 'string' && answer.error ? answer.error : GENERAL_FAILURE);
  }
  const filePath = path.resolve(answer.path);
  if (!(await stat(filePath)).isFile()) throw new Error('Desktop wallpaper path is not a file.');
  return filePath;
}

async function importWallpaper(): Promise<ImportedWallpaper> {
  if (!isMac() && platform() !== 'win32') {
    throw new Error('Desktop wallpaper import is only available on macOS and Windows.');
  }
  if (!hasHelper(HELPER)) throw new Error('Desktop wallpaper helper is not available.');
  // Gets an exported image from the helper on macOS. On Windows, the helper returns the path of the user's own file,
  // which is copied because pages can't read it.
  const filePath = isMac()
    ? await askHelper([await createTempAssetPath('desktop-wallpaper.png')])
    : await copyPathToTempAsset(await askHelper([]));
  return { path: filePath, assetUrl: getLocalFileUrl(filePath) };
}

async function haveSameBytes(one: string, other: string): Promise<boolean> {
  const [{ size }, { size: otherSize }] = await Promise.all([stat(one), stat(other)]);
  return size === otherSize && (await readFile(one)).equals(await readFile(other));
}

/**
 * Deletes the new import if it equals the last one, since each can take tens of megabytes. Older files are never
 * deleted here: editors, checkpoints and exports may refer to them.
 */
async function reuseIdenticalImport(wallpaper: ImportedWallpaper): Promise<ImportedWallpaper> {
  const last = lastImport?.wallpaper;
  if (!last || !(await haveSameBytes(last.path, wallpaper.path).catch(() => false))) return wallpaper;
  await rm(wallpaper.path, { force: true });
  return last;
}

async function importCurrentDesktopWallpaper(): Promise<ImportedWallpaper> {
  const isFresh = lastImport && Date.now() - lastImport.atMs < DESKTOP_WALLPAPER_CACHE_TTL_MS;
  if (lastImport && isFresh && existsSync(lastImport.wallpaper.path)) return lastImport.wallpaper;
  runningImport ??= importWallpaper()
    .then(reuseIdenticalImport)
    .then((wallpaper) => {
      lastImport = { wallpaper, atMs: Date.now() };
      return wallpaper;
    })
    .finally(() => {
      runningImport = null;
    });
  return runningImport;
}

function warmCurrentDesktopWallpaper(): void {
  importCurrentDesktopWallpaper().catch((error) => console.warn('[desktop-wallpaper] warm failed:', error.message));
}

async function answerImport(): Promise<ActionResult<ImportedWallpaper>> {
  try {
    return { ok: true, ...(await importCurrentDesktopWallpaper()) };
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || GENERAL_FAILURE };
  }
}

export const desktopWallpaper: DesktopWallpaperService = { warmCurrentDesktopWallpaper };

export function registerDesktopWallpaper(): void {
  registerIpc('desktop-wallpaper:import-current', answerImport);
  registerIpc('desktop-wallpaper:warm-current', () => {
    warmCurrentDesktopWallpaper();
    return { ok: true as const };
  });
  // Opens the system's settings for access to the wallpaper's folder. Once refused, the system never asks again.
  registerIpc('desktop-wallpaper:open-access-settings', async () => {
    if (isMac()) await openSystemSettings('filesAndFolders');
  });
}
