import { mkdirSync, mkdtempSync, readdirSync, readlinkSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

const PREFIX = 'lumarek-chromium-';

/** The zoom factor of all pages. It is set in the profile, because only there it applies from the first frame on. */
export const PAGE_ZOOM = 0.8;
const ZOOM_STEP = 1.2;

const REMOVAL_TRIES = 10;

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Deletes the browser's socket folder, which lies outside the profile; the profile only has a link to it. */
function removeSocketFolder(profile: string): void {
  try {
    const folder = path.dirname(readlinkSync(path.join(profile, 'SingletonSocket')));
    for (const name of ['SingletonSocket', 'SingletonCookie']) rmSync(path.join(folder, name), { force: true });
    rmdirSync(folder);
  } catch {
    // Ignores a missing folder, which the browser hasn't created yet or has already deleted.
  }
}

/**
 * Deletes the profile of a browser that has ended. Its last writes may still add files to folders that were just
 * emptied, so this tries several times. The next start deletes what is left.
 */
export function removeProfileFolder(profile: string): void {
  removeSocketFolder(profile);
  for (let tries = 0; tries < REMOVAL_TRIES; tries += 1) {
    try {
      rmSync(profile, { recursive: true, force: true, maxRetries: 1, retryDelay: 20 });
      return;
    } catch {
      // Ignores errors, because another start may delete the folder at the same time.
    }
  }
}

/** Deletes profiles of killed runs. The folder's name contains the process id. */
function removeLeftProfiles(): void {
  for (const name of readdirSync(os.tmpdir())) {
    const owner = name.startsWith(PREFIX) ? Number.parseInt(name.slice(PREFIX.length), 10) : Number.NaN;
    if (!Number.isNaN(owner) && !isRunning(owner)) removeProfileFolder(path.join(os.tmpdir(), name));
  }
}

/** Creates a browser profile for this process. */
export function createProfileFolder(): string {
  removeLeftProfiles();
  const folder = mkdtempSync(path.join(os.tmpdir(), `${PREFIX}${process.pid}-`));
  mkdirSync(path.join(folder, 'Default'));
  const zoomLevel = Math.log(PAGE_ZOOM) / Math.log(ZOOM_STEP);
  writeFileSync(
    path.join(folder, 'Default', 'Preferences'),
    JSON.stringify({ partition: { default_zoom_level: { x: zoomLevel } } }),
  );
  return folder;
}
