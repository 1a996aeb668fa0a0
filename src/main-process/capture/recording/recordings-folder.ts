/** The folder where recordings lie until an editor takes them over. Its files are named by kind and time. */
import { type FileHandle, open, readdir, realpath, rm, stat, utimes } from 'node:fs/promises';
import path from 'node:path';
import { services } from '../../services';
import type { RecordingsFolderService } from '../../services/recording';
import { ensureRecordingsTempDir, getRecordingsTempDir } from '../../shell/files/managed-folders';
import { getJournalPath } from './cursor-journal';

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;
const REFRESH_INTERVAL_MS = 60 * 60 * 1000;

/** Recordings that are being written, by name. Each promise resolves when the writing has ended. */
const heldRecordings = new Map<string, Promise<void>>();

/** What the files of a recording share: `sck-17` for `sck-17.mp4` and `sck-17-seg2.mp4`. */
const getRecordingName = (filePath: string) => /^([a-z]+-\d+|.+)/.exec(path.basename(filePath))![0];

const inOrderOfParts = (one: string, other: string) => one.localeCompare(other, 'en', { numeric: true });

/** The files of one recording, its segments in order. */
export async function listRecordingFiles(filePath: string): Promise<string[]> {
  const folder = path.dirname(filePath);
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => getRecordingName(name) === getRecordingName(filePath))
    .sort(inOrderOfParts)
    .map((name) => path.join(folder, name));
}

/** A path for a new recording, whose name no other one has. */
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
      // Somebody else was named in the same moment, and was quicker.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Writes what belongs to a recording, and gives the path. A failure leaves no file. */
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
 * Keeps the sweeps away from a recording until the returned function is called. Its files are touched now and then, so
 * that they are young when a crash ends a long pause.
 */
export function holdRecording(filePath: string): () => void {
  const name = getRecordingName(filePath);
  const touch = async () => {
    const now = new Date();
    for (const file of await listRecordingFiles(filePath)) await utimes(file, now, now).catch(() => {});
  };
  const timer = setInterval(touch, REFRESH_INTERVAL_MS).unref();
  let end = () => {};
  heldRecordings.set(
    name,
    new Promise((resolve) => {
      end = resolve;
    }),
  );
  return () => {
    clearInterval(timer);
    heldRecordings.delete(name);
    end();
  };
}

/** Waits for those of the recordings being written now whose names match. */
export const untilWritten = (names: RegExp): Promise<unknown> =>
  Promise.all([...heldRecordings].flatMap(([name, written]) => (names.test(name) ? [written] : [])));

/** Best effort: what can't be deleted now waits for a sweep. */
async function deleteFiles(files: string[], reason: string): Promise<void> {
  // Nobody can record it again: if one is missed, this tells why.
  if (files.length > 0) console.log(`[recording] Deletes what ${reason}: ${files.join(', ')}`);
  await Promise.allSettled(files.map((file) => rm(file)));
}

export const discardRecording = async (filePath: string) =>
  deleteFiles(await listRecordingFiles(filePath), 'was discarded');

/** The files in the folder that nobody writes to and no recovery session needs, by the name of their recording. */
export async function listUnusedRecordings(): Promise<Map<string, string[]>> {
  const recordings = new Map<string, string[]>();
  const folder = await realpath(getRecordingsTempDir()).catch(() => null);
  if (folder === null) return recordings;
  for (const fileName of (await readdir(folder).catch(() => [])).sort(inOrderOfParts)) {
    const name = getRecordingName(fileName);
    recordings.set(name, [...(recordings.get(name) ?? []), path.join(folder, fileName)]);
  }
  const leasedPaths = services.editorRecovery.getLeasedPaths();
  const isNeeded = ([name, files]: [string, string[]]) =>
    heldRecordings.has(name) || files.some((file) => leasedPaths.has(file));
  return new Map([...recordings].filter((recording) => !isNeeded(recording)));
}

export async function isStale(files: string[]): Promise<boolean> {
  const ages = await Promise.all(files.map(async (file) => Date.now() - (await stat(file)).mtimeMs));
  // The first file of a recording can be a day older than its last one.
  return Math.min(...ages) > STALE_AFTER_MS;
}

async function deleteIfStale(files: string[]): Promise<void> {
  if (await isStale(files)) await deleteFiles(files, 'nobody has touched for a day');
}

/** Deletes recordings that nobody has written to for a day, but none that a recovery session needs. */
async function cleanupRecordingsDir(): Promise<void> {
  await Promise.allSettled([...(await listUnusedRecordings()).values()].map(deleteIfStale));
}

export const recordingsFolder: RecordingsFolderService = {
  cleanupRecordingsDir,
  async forgetCursorJournal(videoPath) {
    const recording = path.join(getRecordingsTempDir(), getRecordingName(videoPath));
    await rm(getJournalPath(recording), { force: true }).catch(() => {});
  },
};
