/** Moves unsaved work out of the system's temporary folder, where earlier versions kept it and macOS deletes it. */
import { cp, mkdir, readdir, readFile, realpath, rename, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import {
  getEditorRecoveryRoot,
  getMediaTempRoot,
  getRecordingsTempDir,
  getShareExportTempRoot,
  getTempAssetRoot,
} from '../shell/files/managed-folders';
import { writeFileAtomic } from '../shell/files/write-file-atomic';

interface Move {
  from: string;
  to: string;
}

/** Replaces the path of a moved folder in a text, both in file paths and in URLs. */
function replaceFolderPath(text: string, { from, to }: Move): string {
  const [oldUrl, newUrl] = [from, to].map((folder) => pathToFileURL(folder + path.sep).href);
  return text.replaceAll(oldUrl!, newUrl!).replaceAll(from + path.sep, to + path.sep);
}

async function updateRecoverySessions(moves: Move[]): Promise<void> {
  const root = getEditorRecoveryRoot();
  const names = await readdir(root, { recursive: true }).catch(() => []);
  for (const name of names.filter((each) => each.endsWith('.json'))) {
    const filePath = path.join(root, name);
    const text = await readFile(filePath, 'utf8');
    const renamed = moves.reduce(replaceFolderPath, text);
    if (renamed !== text) await writeFileAtomic(filePath, renamed);
  }
}

async function moveByCopying(from: string, to: string): Promise<void> {
  // Copies to a temporary name first, so that an incomplete copy never looks like the whole video.
  const copyPath = path.join(path.dirname(to), `.${path.basename(to)}`);
  try {
    await cp(from, copyPath, { recursive: true, preserveTimestamps: true });
    await rename(copyPath, to);
  } finally {
    await rm(copyPath, { recursive: true, force: true });
  }
  await rm(from, { recursive: true });
}

async function moveEntry(from: string, to: string): Promise<void> {
  await rename(from, to).catch((error) => {
    // Copies files if the home folder is on another disk, to which they can't be moved.
    if (error.code === 'EXDEV') return moveByCopying(from, to);
    throw error;
  });
}

/**
 * Moves unsaved work of earlier versions to its present folder, and updates the recovery sessions. Failed moves are
 * repeated at the next start.
 */
export async function moveEarlierWork(): Promise<void> {
  const temporaryFolder = await realpath(os.tmpdir());
  const folders = [getRecordingsTempDir(), getTempAssetRoot(), getMediaTempRoot(), getShareExportTempRoot()];
  const moves: Move[] = [];
  for (const to of folders) {
    const from = path.join(temporaryFolder, path.basename(to));
    if ((await readdir(from).catch(() => null)) !== null) moves.push({ from, to });
  }
  if (moves.length === 0) return;
  // Also replaces paths that lead through a symbolic link to the temporary folder, but only after the real paths, which
  // end with them on macOS.
  const linked = moves.map(({ from, to }) => ({ from: path.join(os.tmpdir(), path.basename(from)), to }));
  await updateRecoverySessions([...moves, ...linked]);
  let failure: unknown = null;
  for (const { from, to } of moves) {
    await mkdir(to, { recursive: true });
    for (const name of await readdir(from)) {
      await moveEntry(path.join(from, name), path.join(to, name)).catch((error) => {
        failure = error;
      });
    }
    if (failure === null) await rm(from, { recursive: true });
  }
  if (failure !== null) throw failure;
}
