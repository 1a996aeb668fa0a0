/**
 * Where each project was last opened or saved. A project's id leads to the link that it is shared under. A copy that was
 * made outside of the application has the id of its original, whose link would play the copy's video.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { open, readdir } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { JsonListFile } from '../../library/json-list-file';
import { askVolume, isDiskAway } from '../../library/presence';
import { services } from '../../services';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { isFile, isLumarekProjectPath, PROJECT_FILE_NAME, resolvePlace } from '../project-paths';

interface ProjectPlace {
  projectId: string;
  projectDir: string;
}

const file = new JsonListFile<ProjectPlace>({
  getFilePath: () => path.join(app.getPath('userData'), 'project-places.json'),
  isItem: (value): value is ProjectPlace =>
    isJsonObject(value) && typeof value.projectId === 'string' && typeof value.projectDir === 'string',
  readFailure: '[project-places] failed to read the places of projects:',
});

/** In a text of the file, a quotation mark is escaped, so this finds only the field. It stands near the start. */
const idField = /("projectId":\s*")([^"\\]+)"/;
const START_BYTES = 4096;

/** A synced folder may have to download each project first, while the user waits for the one that was opened. */
const SEARCH_LIMIT_MS = 4000;

/** A text of the file, or the first one of a list. */
function readField(json: string, name: string): string {
  const [, text = '""'] = new RegExp(`"${name}":\\s*\\[?\\s*("(?:[^"\\\\]|\\\\.)*")`).exec(json) ?? [];
  return JSON.parse(text);
}

interface StoredProject {
  place: string;
  projectId: string;
  savedAt: string;
  firstVideo: string;
  /** A copy names its original until it is saved. */
  isNamedAsStored: boolean;
}

async function readStart(projectDir: string): Promise<StoredProject | null> {
  const filePath = path.join(projectDir, PROJECT_FILE_NAME);
  if (!(await isFile(filePath))) return null;
  const handle = await open(filePath);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(START_BYTES), 0, START_BYTES, 0);
    const start = buffer.toString('utf8', 0, bytesRead);
    return {
      place: await resolvePlace(projectDir),
      projectId: readField(start, 'projectId'),
      savedAt: readField(start, 'savedAt'),
      firstVideo: readField(start, 'videoSourceFilenames'),
      isNamedAsStored: readField(start, 'projectName').normalize() === path.parse(projectDir).name.normalize(),
    };
  } finally {
    await handle.close();
  }
}

/** Null where the disk is away, or the project can't be read. */
const findProject = (projectDir: string) => askVolume(projectDir, () => readStart(projectDir)).catch(() => null);

/** The projects that were saved or opened here, and the neighbours: the Finder lays a copy beside its original. */
async function listRelatives(projectDir: string): Promise<Set<string>> {
  const folder = path.dirname(projectDir);
  const names = (await askVolume(folder, () => readdir(folder).catch(() => []))) ?? [];
  const neighbours = names.filter(isLumarekProjectPath).map((name) => path.join(folder, name));
  return new Set([...services.savedProjects.list(), ...neighbours, projectDir]);
}

/** For an id of which no place is noted: an older version has saved the project, or another machine. */
async function findUnnotedOwner(projectId: string, openedDir: string, limit: AbortSignal): Promise<string | null> {
  const holders: StoredProject[] = [];
  for (const projectDir of await listRelatives(openedDir)) {
    if (limit.aborted) break;
    const found = await findProject(projectDir);
    if (found?.projectId === projectId) holders.push(found);
  }
  // The Finder adds to the name of a copy, which has the videos of its original.
  holders.sort(
    (one, other) =>
      Number(other.isNamedAsStored) - Number(one.isNamedAsStored) ||
      path.basename(one.place).length - path.basename(other.place).length,
  );
  const originals = holders.filter(
    ({ firstVideo }, index) => holders.findIndex((each) => each.firstVideo === firstVideo) === index,
  );
  // Older versions saved another project beside an exported video, with new names for its videos, and went on in that
  // one under the same id.
  return originals.sort((one, other) => one.savedAt.localeCompare(other.savedAt)).at(-1)?.place ?? null;
}

/**
 * The folder that the id belongs to, if that still holds it. Null otherwise, as after the project was moved. What lies on
 * a disk that is away counts as still there, since the Finder copies from one disk to another. Under the same name it is
 * the same project to its owner, who may have deleted it there.
 */
async function findOwner(projectId: string, openedDir: string, limit: AbortSignal): Promise<string | null> {
  const noted = file.items.find((place) => place.projectId === projectId)?.projectDir;
  if (noted === undefined) return findUnnotedOwner(projectId, openedDir, limit);
  const found = await findProject(noted);
  if (found?.projectId === projectId) return found.place;
  const hasSameName = path.basename(noted) === path.basename(openedDir);
  return !hasSameName && (await isDiskAway(noted)) ? noted : null;
}

export function noteProjectPlace(projectId: unknown, projectDir: string): void {
  if (typeof projectId !== 'string') return;
  if (file.items.some((place) => place.projectId === projectId && place.projectDir === projectDir)) return;
  const others = file.items.filter((place) => place.projectId !== projectId && place.projectDir !== projectDir);
  try {
    file.replace([...others, { projectId, projectDir }]);
  } catch (error) {
    console.warn('[project-places] failed to note the place of a project:', error);
  }
}

/** To be called when a project has got another name: a copy may get the old one. */
export function moveProjectPlace(oldDir: string, newDir: string): void {
  const noted = file.items.find(({ projectDir }) => projectDir === oldDir);
  if (noted) noteProjectPlace(noted.projectId, newDir);
}

/** Gives the text of an opened project's file, in which a copy has an id of its own. */
export async function separateFromOriginal(projectDir: string, projectJson: string): Promise<string> {
  const projectId = idField.exec(projectJson)?.[2];
  if (projectId === undefined) return projectJson;
  const limit = AbortSignal.timeout(SEARCH_LIMIT_MS);
  const owner = await Promise.race([findOwner(projectId, projectDir, limit), once(limit, 'abort').then(() => null)]);
  // Nothing is noted, so the next opening looks again.
  if (limit.aborted) return projectJson;
  if (owner === null || owner === projectDir) {
    noteProjectPlace(projectId, projectDir);
    return projectJson;
  }
  const newId = randomUUID();
  const ownJson = projectJson.replace(idField, (_field, start: string) => `${start}${newId}"`);
  try {
    // A damaged file is left as it is.
    JSON.parse(ownJson);
    await writeFileAtomic(path.join(projectDir, PROJECT_FILE_NAME), ownJson);
    noteProjectPlace(newId, projectDir);
  } catch (error) {
    console.warn(`[project-places] "${projectDir}" has its new id in this window only:`, error);
  }
  return ownJson;
}
