/**
 * Stores where each project was last opened or saved, to tell projects from copies made in the Finder. A copy has the
 * same id as its original, and the id leads to the original's share link: sharing the copy would replace the original's
 * video.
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
import { isFile, isLumarekProjectPath, PROJECT_FILE_NAME, resolveRealPath } from '../project-paths';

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

/**
 * Matches the project's id near the start of its file. Quotation marks within texts are escaped, so texts never match.
 */
const idField = /("projectId":\s*")([^"\\]+)"/;
const START_BYTES = 4096;

/** Time limit for finding the original of a copied project. A synced folder may have to download each project first. */
const SEARCH_LIMIT_MS = 4000;

/** Returns a text field from the incomplete JSON of a project's file, or the first text of a list. */
function readField(json: string, name: string): string {
  const [, text = '""'] = new RegExp(`"${name}":\\s*\\[?\\s*("(?:[^"\\\\]|\\\\.)*")`).exec(json) ?? [];
  return JSON.parse(text);
}

interface StoredProject {
  place: string;
  projectId: string;
  savedAt: string;
  firstVideo: string;
  /**
   * Whether the project's stored name is that of its folder. False for an unsaved copy, which still contains the name
   * of its original.
   */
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
      place: await resolveRealPath(projectDir),
      projectId: readField(start, 'projectId'),
      savedAt: readField(start, 'savedAt'),
      firstVideo: readField(start, 'videoSourceFilenames'),
      isNamedAsStored: readField(start, 'projectName').normalize() === path.parse(projectDir).name.normalize(),
    };
  } finally {
    await handle.close();
  }
}

/** Returns a project's data, or null if its disk is missing or the file can't be read. */
const findProject = (projectDir: string) => askVolume(projectDir, () => readStart(projectDir)).catch(() => null);

/**
 * Lists where the original of a copy may be: among known projects and in the same folder, where the Finder puts copies.
 */
async function listRelatives(projectDir: string): Promise<Set<string>> {
  const folder = path.dirname(projectDir);
  const names = (await askVolume(folder, () => readdir(folder).catch(() => []))) ?? [];
  const neighbours = names.filter(isLumarekProjectPath).map((name) => path.join(folder, name));
  return new Set([...services.savedProjects.list(), ...neighbours, projectDir]);
}

/**
 * Searches for the original of a copied project if its place isn't stored, because an older version or another machine
 * has saved it.
 */
async function findUnnotedOwner(projectId: string, openedDir: string, limit: AbortSignal): Promise<string | null> {
  const holders: StoredProject[] = [];
  for (const projectDir of await listRelatives(openedDir)) {
    if (limit.aborted) break;
    const found = await findProject(projectDir);
    if (found?.projectId === projectId) holders.push(found);
  }
  // Sorts originals before copies, whose names the Finder has extended. Of several projects with the same videos, only
  // the first one counts.
  holders.sort(
    (one, other) =>
      Number(other.isNamedAsStored) - Number(one.isNamedAsStored) ||
      path.basename(one.place).length - path.basename(other.place).length,
  );
  const originals = holders.filter(
    ({ firstVideo }, index) => holders.findIndex((each) => each.firstVideo === firstVideo) === index,
  );
  // Returns the latest project with this id. Older versions saved several with the same id.
  return originals.sort((one, other) => one.savedAt.localeCompare(other.savedAt)).at(-1)?.place ?? null;
}

/**
 * Returns the project from which this one was copied, or null if this one was moved. Compares where the project was
 * last stored.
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

/** Updates the place of a renamed project, because a copy may later get its old name. */
export function moveProjectPlace(oldDir: string, newDir: string): void {
  const noted = file.items.find(({ projectDir }) => projectDir === oldDir);
  if (noted) noteProjectPlace(noted.projectId, newDir);
}

/** Returns the text of a project's file. A copy first gets a new id. */
export async function separateFromOriginal(projectDir: string, projectJson: string): Promise<string> {
  const projectId = idField.exec(projectJson)?.[2];
  if (projectId === undefined) return projectJson;
  const limit = AbortSignal.timeout(SEARCH_LIMIT_MS);
  const owner = await Promise.race([findOwner(projectId, projectDir, limit), once(limit, 'abort').then(() => null)]);
  // Stores no place for the project after a timeout, so that the next opening searches again.
  if (limit.aborted) return projectJson;
  if (owner === null || owner === projectDir) {
    noteProjectPlace(projectId, projectDir);
    return projectJson;
  }
  const newId = randomUUID();
  const ownJson = projectJson.replace(idField, (_field, start: string) => `${start}${newId}"`);
  try {
    // Throws if the project's file is damaged, so that the file isn't overwritten.
    JSON.parse(ownJson);
    await writeFileAtomic(path.join(projectDir, PROJECT_FILE_NAME), ownJson);
    noteProjectPlace(newId, projectDir);
  } catch (error) {
    console.warn(`[project-places] "${projectDir}" has its new id in this window only:`, error);
  }
  return ownJson;
}
