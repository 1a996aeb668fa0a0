import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import { getMediaTempRoot } from '../shell/files/managed-folders';
import { timedRandomPrefix } from '../shell/files/temporary-assets';
import { getHelperPath, hasHelper, spawnHelper } from './helper-programs';
import { readJsonLines } from './json-lines';
import { type MediaRequest, mediaRequestToArgs } from './media-contract';

const HELPER = 'lumarek-media-helper';
const KILL_AFTER_MS = 1500;

/** Error message of cancelled work, which pages don't show. */
export const CANCELLED = 'cancelled';

export interface MediaProgress {
  phase: string;
  /** Progress between 0 and 1. */
  progress: number;
}

/** Returns a new path in the folder for the native media helper's output, and creates the folder if necessary. */
export async function createMediaTempPath(extension: string): Promise<string> {
  const suffix = extension.replace(/[^A-Za-z0-9]/g, '').toLowerCase();
  if (!suffix) throw new Error('Media temporary file extension is required.');
  await mkdir(getMediaTempRoot(), { recursive: true });
  return path.join(getMediaTempRoot(), `${timedRandomPrefix()}.${suffix}`);
}

/** Makes the native media helper write one file. The caller must delete the output, even after a failure. */
export async function runMediaRequest(
  request: MediaRequest,
  signal?: AbortSignal,
  onProgress?: (progress: MediaProgress) => void,
): Promise<void> {
  if (!hasHelper(HELPER)) throw new Error(`Native media helper not found at ${getHelperPath(HELPER)}.`);
  const helper = spawnHelper(HELPER, mediaRequestToArgs(request), null);
  helper.stdin.end();

  let errorText = '';
  helper.stderr.on('data', (text: string) => {
    errorText += text;
  });
  readJsonLines(helper.stdout, (line) => {
    const { phase, progress } = isJsonObject(line) ? line : {};
    if (typeof phase !== 'string' || typeof progress !== 'number') return;
    onProgress?.({ phase, progress: Math.min(1, Math.max(0, progress)) });
  });

  let killTimer: NodeJS.Timeout | undefined;
  const abort = () => {
    helper.kill('SIGTERM');
    killTimer = setTimeout(() => helper.kill('SIGKILL'), KILL_AFTER_MS);
  };
  const failure = new Promise<Error | null>((resolve) => {
    helper.once('error', resolve);
    // Doesn't wait for "close" after an abort, because a child process may keep the pipes open and delay it.
    helper.once('exit', () => signal?.aborted && resolve(null));
    helper.once('close', (code) =>
      resolve(
        code === 0 ? null : new Error(errorText.trim() || `Native media helper exited with code ${code ?? 'unknown'}`),
      ),
    );
  });
  if (signal?.aborted) abort();
  else signal?.addEventListener('abort', abort, { once: true });

  const error = await failure;
  signal?.removeEventListener('abort', abort);
  clearTimeout(killTimer);
  if (signal?.aborted) throw new Error(CANCELLED);
  if (error) throw error;
}
