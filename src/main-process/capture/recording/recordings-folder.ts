/**
 * Manages the folder that holds recordings until an editor takes them over. Files are named after their kind and time.
 */
import { type FileHandle, open, readdir, realpath, rm, stat, utimes } from 'node:fs/promises';
import path from 'node:path';
import { services } from '../../services';
import type { RecordingsFolderService } from '../../services/recording';
import { ensureRecordingsTempDir, getRecordingsTempDir } from '../../shell/files/managed-folders';
import { getJournalPath, isCursorJournal } from './cursor-journal';

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;
const REFRESH_INTERVAL_MS = 60 * 60 * 1000;

export const SCREEN_VIDEO = /^(sck|recording)-\d+$/;
const CAMERA_VIDEO = /^camera-\d+$/;
/**
 * Longest time between the names of a screen recording and of its camera file. A later camera file belongs to another
 * recording.
 */
const LATEST_CAMERA_START_MS = 15_000;

export const namedAtMs = (name: string) => Number(name.split('-')[1]);

/** Recordings that are being written, by name. Each promise resolves when writing has ended. */
const protectedRecordings = new Map<string, Promise<void>>();

/** Returns the common name of a recording's files: `sck-17` for `sck-17.mp4` and `sck-17-seg2.mp4`. */
const getRecordingName = (filePath: string) => /^([a-z]+-\d+|.+)/.exec(path.basename(filePath))![0];

const inOrderOfParts = (one: string, other: string) => one.localeCompare(other, 'en', { numeric: true });

/** Returns all files of a recording, with its segments in order. */
export async function listRecordingFiles(filePath: string): Promise<string[]> {
  const folder = path.dirname(filePath);
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => getRecordingName(name) === getRecordingName(filePath))
    .sort(inOrderOfParts)
    .map((name) => path.join(folder, name));
}

/** Returns an unused path for a new recording. */
export async function nameRecordingFile(kind: string, extension: string): Promise<string> {
  const folder = await ensureRecordingsTempDir();
  for (let number = Date.now(); ; number += 1) {
    const filePath = path.join(folder, `${kind}-${number}.${extension}`);
    if ((await listRecordingFiles(filePath)).length === 0) return filePath;
  }
}

export async function createRecordingFile(
  kind: string,
  extension: string,
): Promise<{ filePath: string; handle: FileHandle }> {
  while (true) {
    const filePath = await nameRecordingFile(kind, extension);
    try {
      return { filePath, handle: await open(filePath, 'wx') };
    } catch (error) {
      // Tries the next file name if another recording has just taken this one.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Saves additional data of a recording and returns the file's path. No file is left after a failure. */
export async function saveRecordingData(kind: 'cursor' | 'annotation', json: string): Promise<string> {
  const { filePath, handle } = await createRecordingFile(kind, 'json');
  try {
    await handle.writeFile(json);
    await handle.close();
    return filePath;
  } catch (error) {
    await handle.close().catch(() => {});
    await rm(filePath, { force: true });
    throw error;
  }
}

/**
 * Protects a recording from the clean-up until the returned function is called. Its files' times are updated regularly,
 * so that they aren't outdated if a crash ends a long pause.
 */
export function protectFromCleanup(filePath: string): () => void {
  const name = getRecordingName(filePath);
  const touch = async () => {
    const now = new Date();
    for (const file of await listRecordingFiles(filePath)) await utimes(file, now, now).catch(() => {});
  };
  const timer = setInterval(touch, REFRESH_INTERVAL_MS).unref();
  let end = () => {};
  protectedRecordings.set(
    name,
    new Promise((resolve) => {
      end = resolve;
    }),
  );
  return () => {
    clearInterval(timer);
    protectedRecordings.delete(name);
    end();
  };
}

/** Waits until all recordings with matching names have been written. */
export const untilWritten = (names: RegExp): Promise<unknown> =>
  Promise.all([...protectedRecordings].flatMap(([name, written]) => (names.test(name) ? [written] : [])));

/** Deletes files of recordings if possible. The clean-up tries again later. */
async function deleteFiles(files: string[], reason: string): Promise<void> {
  // Logs each deletion, because a recording can't be repeated. If a user misses one, the log tells why it was deleted.
  if (files.length > 0) console.log(`[recording] Deletes what ${reason}: ${files.join(', ')}`);
  await Promise.allSettled(files.map((file) => rm(file)));
}

export const discardRecording = async (filePath: string) =>
  deleteFiles(await listRecordingFiles(filePath), 'was discarded');

/**
 * Returns the files of recordings that are neither being written nor needed by a recovery session, grouped by
 * recording.
 */
async function listUnusedRecordings(): Promise<Map<string, string[]>> {
  const recordings = new Map<string, string[]>();
  const folder = await realpath(getRecordingsTempDir()).catch(() => null);
  if (folder === null) return recordings;
  for (const fileName of (await readdir(folder).catch(() => [])).sort(inOrderOfParts)) {
    const name = getRecordingName(fileName);
    recordings.set(name, [...(recordings.get(name) ?? []), path.join(folder, fileName)]);
  }
  const leasedPaths = services.editorRecovery.getLeasedPaths();
  const isNeeded = ([name, files]: [string, string[]]) =>
    protectedRecordings.has(name) || files.some((file) => leasedPaths.has(file));
  return new Map([...recordings].filter((recording) => !isNeeded(recording)));
}

/**
 * Drops empty files. A recorder that crashes right after creating a file leaves it empty, and an editor could then open
 * none of the files.
 */
async function dropEmptyFiles(files: string[]): Promise<string[]> {
  const sizes = await Promise.all(
    files.map((file) =>
      stat(file).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  );
  return files.filter((_, index) => sizes[index]! > 0);
}

export interface UnopenedRecordingFiles {
  /** Files of the screen recording, at least one. */
  videoPaths: string[];
  cameraPaths: string[];
  journalPath: string | undefined;
}

/**
 * Returns the screen recordings that never reached an editor, each with its camera recording. Recordings in an editor
 * belong to a recovery session, which deletes them when it ends.
 */
export async function findUnopenedRecordings(): Promise<UnopenedRecordingFiles[]> {
  const recordings = await listUnusedRecordings();
  const videos = [...recordings.keys()]
    .filter((name) => SCREEN_VIDEO.test(name) || CAMERA_VIDEO.test(name))
    // Sorts recordings by the time in their names. If a screen and a camera recording have the same time, the screen
    // recording comes first.
    .sort((one, other) => namedAtMs(one) - namedAtMs(other) || other.localeCompare(one));
  const found = videos.map(async (name, index): Promise<UnopenedRecordingFiles[]> => {
    const screenFiles = recordings.get(name)!;
    const videoPaths = await dropEmptyFiles(screenFiles.filter((file) => !isCursorJournal(file)));
    if (!SCREEN_VIDEO.test(name) || videoPaths.length === 0) return [];
    const next = videos[index + 1] ?? '';
    const isItsCamera = CAMERA_VIDEO.test(next) && namedAtMs(next) - namedAtMs(name) < LATEST_CAMERA_START_MS;
    const cameraPaths = isItsCamera ? await dropEmptyFiles(recordings.get(next)!) : [];
    return [{ videoPaths, cameraPaths, journalPath: screenFiles.find(isCursorJournal) }];
  });
  return (await Promise.all(found)).flat();
}

async function deleteIfStale(files: string[]): Promise<void> {
  const ages = await Promise.all(files.map(async (file) => Date.now() - (await stat(file)).mtimeMs));
  // Deletes a recording only if its newest file is old, because its first file can be a day older than the last one.
  if (Math.min(...ages) > STALE_AFTER_MS) await deleteFiles(files, 'nobody has touched for a day');
}

/**
 * Deletes recordings that are older than a day, unless a recovery session needs them. Recordings that never reached an
 * editor are kept until the dock offers them to the user.
 */
async function cleanupRecordingsDir(): Promise<void> {
  const waiting = (await findUnopenedRecordings()).flatMap(({ videoPaths, cameraPaths }) => [
    ...videoPaths,
    ...cameraPaths,
  ]);
  const unneeded = [...(await listUnusedRecordings()).values()].filter(
    (files) => !files.some((file) => waiting.includes(file)),
  );
  await Promise.allSettled(unneeded.map(deleteIfStale));
}

export const recordingsFolder: RecordingsFolderService = {
  cleanupRecordingsDir,
  untilWritten: () => (protectedRecordings.size > 0 ? untilWritten(/^/) : null),
  async forgetCursorJournal(videoPath) {
    const recording = path.join(getRecordingsTempDir(), getRecordingName(videoPath));
    await rm(getJournalPath(recording), { force: true }).catch(() => {});
  },
};
