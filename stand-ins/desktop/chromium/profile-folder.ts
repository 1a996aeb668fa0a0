import { mkdirSync, mkdtempSync, readdirSync, readlinkSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

const PREFIX = 'lumarek-chromium-';

/** The pages' zoom. It is set in the profile because only there it applies to every page from its first frame. */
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

/** Where the browser waited for other launches: beside the profile, which only links to it. */
function removeSocketFolder(profile: string): void {
  try {
    const folder = path.dirname(readlinkSync(path.join(profile, 'SingletonSocket')));
    for (const name of ['SingletonSocket', 'SingletonCookie']) rmSync(path.join(folder, name), { force: true });
    rmdirSync(folder);
  } catch {
    // The browser has not got that far, or has cleaned up by itself.
  }
}

/**
 * Deletes what a browser that has ended leaves on disk. Its last writes may still go on, and bring files into a folder
 * that has just been emptied: each try looks for them again. What is left then is for the next start.
 */
export function removeProfileFolder(profile: string): void {
  removeSocketFolder(profile);
  for (let tries = 0; tries < REMOVAL_TRIES; tries += 1) {
    try {
      rmSync(profile, { recursive: true, force: true, maxRetries: 1, retryDelay: 20 });
      return;
    } catch {
      // Another start may remove it at the same time too.
    }
  }
}

/** A run that was killed leaves its profile behind; the name tells whose it was. */
function removeLeftProfiles(): void {
  for (const name of readdirSync(os.tmpdir())) {
    const owner = name.startsWith(PREFIX) ? Number.parseInt(name.slice(PREFIX.length), 10) : Number.NaN;
    if (!Number.isNaN(owner) && !isRunning(owner)) removeProfileFolder(path.join(os.tmpdir(), name));
  }
}

/** Makes a browser profile of this process's own. */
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
