import { spawn } from 'node:child_process';
import { existsSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';

/** Time limit for copying a finished recording. The application waits half a minute for the recorder. */
const LIMIT_MS = 20_000;

/**
 * Copies a fragmented video into an ordinary MP4 file with its index at the front, so that every player opens it
 * quickly. If the disk is full or the copy takes too long, the fragmented file stays, which can be played, too.
 */
export async function finishVideo(filePath: string, video: number): Promise<void> {
  if (!existsSync(filePath)) console.error(`"${filePath}" was deleted while it was recorded, and is written anew.`);
  // A name that doesn't match those of recordings, so that a leftover copy isn't taken for a part of one.
  const copyPath = path.join(path.dirname(filePath), `.${path.basename(filePath)}.unfinished`);
  const copying = spawn(
    'ffmpeg',
    [
      // Without "-xerror", ffmpeg reports success even if its last writes fail, as on a full disk.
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
