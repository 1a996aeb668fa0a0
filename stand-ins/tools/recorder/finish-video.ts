import { spawn } from 'node:child_process';
import { existsSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';

/** Whoever waits for the recording gives up after half a minute. */
const LIMIT_MS = 20_000;

/**
 * Turns the many parts of a recorded video into one, with the index at the front, so that it opens at once anywhere. The
 * video as recorded plays, too: it stays when the disk has no room for a second one or the copy takes too long.
 */
export async function finishVideo(filePath: string, video: number): Promise<void> {
  if (!existsSync(filePath)) console.error(`"${filePath}" was deleted while it was recorded, and is written anew.`);
  // No name of a recording: a leftover of it would pass for one of its parts.
  const copyPath = path.join(path.dirname(filePath), `.${path.basename(filePath)}.unfinished`);
  const copying = spawn(
    'ffmpeg',
    [
      // Without "-xerror" a copy whose last writes fail, as on a full disk, passes for a good one.
      ...['-v', 'error', '-xerror', '-nostdin', '-i', `file:/proc/${process.pid}/fd/${video}`],
      ...['-map', '0', '-c', 'copy'],
      ...['-movflags', '+faststart', '-f', 'mp4', '-y', `file:${copyPath}`],
    ],
    { stdio: ['ignore', 'ignore', 'inherit'], timeout: LIMIT_MS, killSignal: 'SIGKILL' },
  );
  const isCopied = await new Promise<boolean>((resolve) => {
    copying.once('error', () => resolve(false));
    copying.once('exit', (code) => resolve(code === 0));
  });
  if (isCopied) renameSync(copyPath, filePath);
  else rmSync(copyPath, { force: true });
}
