/** The folder where recordings lie until an editor takes them over. Its files are named by kind and time. */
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
 * A camera's file is named after its screen's, once the screen recorder has started. One that is named later than this
 * belongs to another recording.
 */
const LATEST_CAMERA_START_MS = 15_000;

export const namedAtMs = (name: string) => Number(name.split('-')[1]);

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
  // A recording can't be repeated. If a user misses one, this line tells why it was deleted.
  if (files.length > 0) console.log(`[recording] Deletes what ${reason}: ${files.join(', ')}`);
  await Promise.allSettled(files.map((file) => rm(file)));
}

export const discardRecording = async (filePath: string) =>
  deleteFiles(await listRecordingFiles(filePath), 'was discarded');

/** The files in the folder that nobody writes to and no recovery session needs, by the name of their recording. */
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
    heldRecordings.has(name) || files.some((file) => leasedPaths.has(file));
  return new Map([...recordings].filter((recording) => !isNeeded(recording)));
}

/** A recorder that dies as it begins a file leaves it empty, and no editor could open the others with it. */
async function keepWritten(files: string[]): Promise<string[]> {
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
  /** At least one. */
  videoPaths: string[];
  cameraPaths: string[];
  journalPath: string | undefined;
}

/**
 * An editor's recovery session holds its recording from the hand-over on, and deletes it at its end. A screen video
 * that no session holds has therefore never reached an editor. Each comes with the camera that ran beside it.
 */
export async function findUnopenedRecordings(): Promise<UnopenedRecordingFiles[]> {
  const recordings = await listUnusedRecordings();
  const videos = [...recordings.keys()]
    .filter((name) => SCREEN_VIDEO.test(name) || CAMERA_VIDEO.test(name))
    // Both can be named in the same millisecond.
    .sort((one, other) => namedAtMs(one) - namedAtMs(other) || other.localeCompare(one));
  const found = videos.map(async (name, index): Promise<UnopenedRecordingFiles[]> => {
    const screenFiles = recordings.get(name)!;
    const videoPaths = await keepWritten(screenFiles.filter((file) => !isCursorJournal(file)));
    if (!SCREEN_VIDEO.test(name) || videoPaths.length === 0) return [];
    const next = videos[index + 1] ?? '';
    const isItsCamera = CAMERA_VIDEO.test(next) && namedAtMs(next) - namedAtMs(name) < LATEST_CAMERA_START_MS;
    const cameraPaths = isItsCamera ? await keepWritten(recordings.get(next)!) : [];
    return [{ videoPaths, cameraPaths, journalPath: screenFiles.find(isCursorJournal) }];
  });
  return (await Promise.all(found)).flat();
}

async function deleteIfStale(files: string[]): Promise<void> {
  const ages = await Promise.all(files.map(async (file) => Date.now() - (await stat(file)).mtimeMs));
  // The first file of a recording can be a day older than its last one.
  if (Math.min(...ages) > STALE_AFTER_MS) await deleteFiles(files, 'nobody has touched for a day');
}

/**
 * Deletes what nobody has written to for a day, but nothing that a recovery session needs. A recording that has reached
 * no editor waits for a dock to offer it, however long that takes, and has a session from then on.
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
  async forgetCursorJournal(videoPath) {
    const recording = path.join(getRecordingsTempDir(), getRecordingName(videoPath));
    await rm(getJournalPath(recording), { force: true }).catch(() => {});
  },
};
