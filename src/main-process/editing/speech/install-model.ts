/*
 * Installs the speech model into a base folder: download, unpack, check, then move into place.
 * `createModelInstaller` wraps these steps with the check for an installed model, the wait after a
 * failure and the clean-up. Both temporary items lie in the base folder, so the final move is a
 * rename within it.
 */
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, rename, rm, statfs } from 'node:fs/promises';
import path from 'node:path';
import { runProgram } from '../../programs/run-program';
import { downloadArchive, type OpenDownload } from './download-archive';
import { isParakeetInstalled, MODEL_NAME, removeInstallLeftovers } from './model-files';
import type { ModelArchive, ReportProgress, SpeechSettings } from './worker-protocol';

const FAILED_DOWNLOAD_BACKOFF_MS = 60_000;
const FULL_DISK_BYTES = 1024 * 1024;
const MISSING_FILES = 'Model files missing after extraction';
const NO_ARCHIVE =
  "This build of Lumarek can't download the speech model: it was made without the model archive's length and checksum.";

async function unpack(archivePath: string, folder: string, signal: AbortSignal): Promise<void> {
  await mkdir(folder);
  await runProgram('tar', ['-xjf', archivePath, '-C', folder], { signal }).catch(async (error) => {
    // Only a numeric code is treated as tar's exit code. Other errors, such as a cancellation,
    // pass on unchanged.
    if (typeof error.code !== 'number') throw error;
    // Checks the free space here, because on a full disk, tar may only report a failed write.
    const { bavail, bsize } = await statfs(folder);
    if (bavail * bsize < FULL_DISK_BYTES) throw new Error('No space left on the disk to unpack the speech model');
    throw new Error(`tar failed (code ${error.code}): ${error.stderr.trim().slice(-500)}`);
  });
}

async function install(
  baseFolder: string,
  archive: ModelArchive,
  report: ReportProgress,
  signal: AbortSignal,
  openRequest: OpenDownload,
) {
  // Gives each attempt new names, since `downloadArchive` and the `mkdir` in `unpack` both fail if
  // their target exists.
  const stamp = `${Date.now()}-${randomBytes(6).toString('hex')}`;
  const archivePath = path.join(baseFolder, `parakeet-download-${stamp}.tar.bz2`);
  const extractionFolder = path.join(baseFolder, `parakeet-extract-${stamp}`);
  await mkdir(baseFolder, { recursive: true });
  await removeInstallLeftovers(baseFolder);

  report({ phase: 'downloading_model', percent: 0 });
  // `percent` is a fraction here: half of the archive gives 0.5.
  const onProgress = (percent: number) => report({ phase: 'downloading_model', percent });
  await downloadArchive(archive, archivePath, onProgress, signal, openRequest);
  signal.throwIfAborted();
  report({ phase: 'unpacking_model' });
  await unpack(archivePath, extractionFolder, signal);
  // Checks before the old model folder is touched, so a bad archive can't replace it.
  if (!isParakeetInstalled(extractionFolder)) throw new Error(MISSING_FILES);

  // Moves the unpacked speech model in one step, so that an incomplete one never appears as installed.
  const modelFolder = path.join(baseFolder, MODEL_NAME);
  // A rename can't replace a folder that has content.
  if (existsSync(modelFolder)) await rm(modelFolder, { recursive: true });
  await rename(path.join(extractionFolder, MODEL_NAME), modelFolder);
}

/**
 * Returns a function that installs the speech model if it is missing. After a failed download, it waits before
 * contacting the server again.
 */
export function createModelInstaller({ baseFolder, archive }: SpeechSettings, openRequest: OpenDownload) {
  // Lives as long as this installer, so a restart ends the wait.
  let nextDownloadAttemptAt = 0;
  return async function downloadParakeet(report: ReportProgress, signal: AbortSignal): Promise<void> {
    if (isParakeetInstalled(baseFolder)) return;
    if (!archive) throw new Error(NO_ARCHIVE);
    // Rounds up, so 59.2 remaining seconds are shown as 60.
    const waitSeconds = Math.ceil((nextDownloadAttemptAt - Date.now()) / 1000);
    if (waitSeconds > 0)
      throw new Error(`Parakeet model download recently failed. Try again in ${waitSeconds} seconds.`);
    try {
      await install(baseFolder, archive, report, signal, openRequest);
    } catch (error) {
      // Cancelling doesn't start the wait, but a failed unpacking does, as it would need a new
      // download.
      if (!signal.aborted) nextDownloadAttemptAt = Date.now() + FAILED_DOWNLOAD_BACKOFF_MS;
      throw error;
    } finally {
      // Runs after success too, because `downloadArchive` leaves its file to the caller.
      await removeInstallLeftovers(baseFolder);
    }
  };
}
