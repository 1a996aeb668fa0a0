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
import { askVolume, getPathOnDisk, isDiskAway } from '../../library/presence';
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

async function readProjectId(projectDir: string): Promise<string | undefined> {
  const filePath = path.join(projectDir, PROJECT_FILE_NAME);
  if (!(await isFile(filePath))) return undefined;
  const handle = await open(filePath);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(START_BYTES), 0, START_BYTES, 0);
    return idField.exec(buffer.toString('utf8', 0, bytesRead))?.[2];
  } finally {
    await handle.close();
  }
}

/**
 * The folder that the id belongs to, if that still holds it. Null otherwise, as after the project was moved. What lies on
 * a disk that is away counts as still there: from one disk to another, the Finder copies.
 */
async function findOwner(projectId: string, openedDir: string): Promise<string | null> {
  const noted = file.items.find((place) => place.projectId === projectId);
  // Projects that were last saved by an older version are only listed.
  for (const projectDir of noted ? [noted.projectDir] : services.savedProjects.list()) {
    const owner = await askVolume(projectDir, async () =>
      (await readProjectId(projectDir)) === projectId ? resolvePlace(projectDir) : null,
    ).catch(() => null);
    if (owner) return owner;
  }
  const isSameDisk = noted && getPathOnDisk(noted.projectDir) === getPathOnDisk(openedDir);
  return noted && !isSameDisk && (await isDiskAway(noted.projectDir)) ? noted.projectDir : null;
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
