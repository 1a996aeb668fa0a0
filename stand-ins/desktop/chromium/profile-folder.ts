import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

const PREFIX = 'lumarek-chromium-';

/** The pages' zoom. It is set in the profile because only there it applies to every page from its first frame. */
export const PAGE_ZOOM = 0.8;
const ZOOM_STEP = 1.2;

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** A run that was killed leaves its profile behind; the name tells whose it was. */
function removeLeftProfiles(): void {
  for (const name of readdirSync(os.tmpdir())) {
    const owner = name.startsWith(PREFIX) ? Number.parseInt(name.slice(PREFIX.length), 10) : Number.NaN;
    if (Number.isNaN(owner) || isRunning(owner)) continue;
    try {
      rmSync(path.join(os.tmpdir(), name), { recursive: true, force: true });
    } catch {
      // Its browser is just ending, or another start removes it too. The next start tries again.
    }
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
