/** Saves and opens projects in the recording editor like a person, and reads the result from disk. */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { RecordingHandoff } from '../../src/contracts/editing/editor-launch';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek, Machine } from './machine';
import { makeNumberedVideo } from './numbered-video';
import { recordingPath } from './open-editor';

export async function chooseFromMenu(editor: RemoteWindow, menu: 'File' | 'Edit', item: string): Promise<void> {
  // A menu that is still open from an earlier choice could match the queries below, so it has to
  // be gone first.
  await editor.waitUntilGone({ css: '[role=menu]' });
  await editor.click({ role: 'button', name: 'Lumarek Recording menu' });
  await editor.hover({ role: 'menuitem', name: menu });
  await editor.click({ role: 'menuitem', name: item });
}

/** Runs `ask`, which opens a file dialog, and chooses a path in it. */
export async function choosingPath(lumarek: Lumarek, chosenPath: string, ask: () => Promise<void>): Promise<void> {
  // The promise is created before `ask` and awaited after it. Awaiting it here would block,
  // because `ask` is what opens the dialog.
  const dialog = lumarek.desktop.expectDialog();
  await ask();
  await (await dialog).choosePaths(chosenPath);
}

export async function dropFile(lumarek: Lumarek, editor: RemoteWindow, filePath: string): Promise<void> {
  const { x, y, width, height } = editor.record.bounds;
  // Drops in the horizontal middle, a third of the way down. A window of 1200 by 900 at (100, 50)
  // gets the file at (700, 350).
  await lumarek.desktop.call('dropFiles', [filePath], { x: x + width / 2, y: y + height / 3 });
}

export async function dismissMessage(editor: RemoteWindow, text: string): Promise<void> {
  await editor.waitFor({ text });
  await editor.click({ role: 'button', name: 'Dismiss' });
  await editor.waitUntilGone({ text });
}

/** Counts the timeline's blocks of one kind, such as "Title card". */
export const countBlocks = (editor: RemoteWindow, kind: string): Promise<number> =>
  editor.count({ css: `[aria-label="Timeline"] [aria-label^="${kind} "]` });

/**
 * Returns the result of the comparison and not the count itself, so that waiting for 0 blocks
 * works too. A different count becomes `undefined`, which keeps `until` waiting.
 */
export const untilBlocks = (editor: RemoteWindow, kind: string, count: number): Promise<true> =>
  until(`${count} of "${kind}"`, async () => (await countBlocks(editor, kind)) === count || undefined);

/** Creates a short recording with sound and a cursor track, in the files that the dock writes. */
export async function makeRecording(machine: Machine, seconds: number, source = 0) {
  const cursorPath = recordingPath(machine, `cursor-${source}.json`);
  // Two points at the same place mark the start and the end in milliseconds: 3 seconds give the
  // timestamps 0 and 3000.
  const positions = [0, seconds * 1000].map((timestamp) => ({ x: 0.9, y: 0.9, timestamp }));
  writeFileSync(cursorPath, JSON.stringify({ positions, screenWidth: 640, screenHeight: 360 }));
  const videoPath = recordingPath(machine, `screen-${source}.mp4`);
  await makeNumberedVideo(videoPath, { seconds, source, width: 640, height: 360 });
  return { videoPath, cursorPath, hasMicAudio: true } satisfies Partial<RecordingHandoff>;
}

export const digestOf = (filePath: string): string => createHash('sha256').update(readFileSync(filePath)).digest('hex');

export const readProjectFile = (projectDir: string) =>
  JSON.parse(readFileSync(path.join(projectDir, 'project.json'), 'utf8'));

/**
 * Matches names such as `g-0123abcd-4ef-` with anything after the last hyphen, including a file
 * extension. Upper-case hexadecimal digits don't match.
 */
const isAssetName = (value: unknown): value is string =>
  typeof value === 'string' && /^g-[\da-f]{8}-[\da-f]{3}-/.test(value);

/** Reads a project and replaces each asset's name by its hash. Throws if one is missing. */
export function readBundle(projectDir: string) {
  // The second pass through JSON is there for its callback, which sees each value at any depth.
  // Returning `undefined` removes `savedAt`, and hashes take the place of names, so two projects
  // with equal content compare as equal even if they were saved at different times or their assets
  // have other names.
  return JSON.parse(JSON.stringify(readProjectFile(projectDir)), (key, value) => {
    if (key === 'savedAt') return undefined;
    return isAssetName(value) ? digestOf(path.join(projectDir, 'assets', value)) : value;
  });
}

export function assertNoLeftovers(projectDir: string): void {
  // The folder must have exactly these two entries, so a temporary file beside them fails the
  // check, and so does a missing `assets` folder.
  assert.deepEqual(readdirSync(projectDir), ['assets', 'project.json']);
  const text = JSON.stringify(readProjectFile(projectDir));
  // An asset counts as used if the project has its name as a complete string. The quotation marks
  // keep a name from passing because it is part of a longer one.
  const unnamed = readdirSync(path.join(projectDir, 'assets')).filter((name) => !text.includes(`"${name}"`));
  assert.deepEqual(unnamed, []);
}

/** Runs `save`, and returns the project once its temporary files are gone. */
async function saving(projectDir: string, save: () => Promise<void>) {
  // Taken before the save starts. A project file from an earlier save has an older `savedAt`, so
  // the wait below goes on instead of returning the old content.
  const startMs = Date.now();
  await save();
  return until(`"${projectDir}" to be saved`, () => {
    if (Date.parse(readProjectFile(projectDir).savedAt) < startMs) return undefined;
    assertNoLeftovers(projectDir);
    return readBundle(projectDir);
  });
}

export const save = (editor: RemoteWindow, projectDir: string) => saving(projectDir, () => editor.press('Meta+s'));

/**
 * `projectDir` is both the path chosen in the dialog and the folder that is then checked. The menu
 * item is clicked inside `choosingPath`, when the dialog is already expected.
 */
export const saveAs = (lumarek: Lumarek, editor: RemoteWindow, projectDir: string, item = 'Save Project As…') =>
  saving(projectDir, () => choosingPath(lumarek, projectDir, () => chooseFromMenu(editor, 'File', item)));
