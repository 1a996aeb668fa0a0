/**
 * Where each project was last opened or saved. A project's id leads to the link that it is shared under. A copy that was
 * made outside of the application has the id of its original, whose link would play the copy's video.
 */
import { randomUUID } from 'node:crypto';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { JsonListFile } from '../../library/json-list-file';
import { askVolume, isDiskAway } from '../../library/presence';
import { services } from '../../services';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { isFile, PROJECT_FILE_NAME, resolvePlace } from '../project-paths';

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

const firstVideoField = /"videoSourceFilenames":\s*\["([^"]+)"/;

async function readIdentity(
  projectDir: string,
): Promise<{ projectId: string | undefined; firstVideo: string | undefined } | null> {
  const filePath = path.join(projectDir, PROJECT_FILE_NAME);
  if (!(await isFile(filePath))) return null;
  const handle = await open(filePath);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(START_BYTES), 0, START_BYTES, 0);
    const start = buffer.toString('utf8', 0, bytesRead);
    return { projectId: idField.exec(start)?.[2], firstVideo: firstVideoField.exec(start)?.[1] };
  } finally {
    await handle.close();
  }
}

/** Null where the disk is away, or the project can't be read. */
const findIdentity = (projectDir: string) =>
  askVolume(projectDir, async () => ({
    ...(await readIdentity(projectDir)),
    place: await resolvePlace(projectDir),
  })).catch(() => null);

/**
 * For projects that were last saved by an older version, which noted no places. It went on, under the same id, in the
 * project that it saved beside an exported video: of those, the last one has the link. Each save into another project
 * gives the videos new names, and a copy that was made outside has those of its original.
 */
async function findOwnerInList(projectId: string, openedDir: string): Promise<string | null> {
  const knownVideos = new Set<string | undefined>();
  let owner: string | null = null;
  for (const projectDir of [...services.savedProjects.list(), openedDir]) {
    const found = await findIdentity(projectDir);
    if (found?.projectId !== projectId || knownVideos.has(found.firstVideo)) continue;
    knownVideos.add(found.firstVideo);
    owner = found.place;
  }
  return owner;
}

/**
 * The folder that the id belongs to, if that still holds it. Null otherwise, as after the project was moved. What lies on
 * a disk that is away counts as still there, since the Finder copies from one disk to another. Under the same name it is
 * the same project to its owner, who may have deleted it there.
 */
async function findOwner(projectId: string, openedDir: string): Promise<string | null> {
  const noted = file.items.find((place) => place.projectId === projectId)?.projectDir;
  if (noted === undefined) return findOwnerInList(projectId, openedDir);
  const found = await findIdentity(noted);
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
  const owner = await findOwner(projectId, projectDir);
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
