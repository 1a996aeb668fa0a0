import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { appState } from '../../app-state';
import { separateFromOriginal } from '../../editing/projects/project-places';
import { editorRecoveryManager as recovery } from '../../editing/recovery/recovery-manager';
import { editorRecovery } from '../../editing/recovery/recovery-requests';
import { holdMedia, isBeingExported, isExportUnfinished, untilExported } from '../../export/media-in-use';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { askVolume } from '../presence';
import { savedProjects } from '../saved-projects';
import { registerProjectRequests } from './project-requests';

vi.mock('../presence', async (importOriginal) => {
  const original = await importOriginal<typeof import('../presence')>();
  return { ...original, askVolume: vi.fn(original.askVolume) };
});

let home: string;
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');
providePartialServices({
  savedProjects,
  exports: { isBeingExported, isExportUnfinished, untilExported },
  editorRecovery,
});
registerProjectRequests();

const request = (name: string, payload: unknown) => ipcMain.request(page.webContents, `dashboard:${name}`, [payload]);
const listTitles = async (force = true) =>
  ((await request('projects-list', force)) as DashboardProjectEntry[]).map(({ title }) => title);
const rename = (projectPath: string, title: string) => request('rename-project', { projectPath, title });

function layBundle(name: string, files: Record<string, string> = { 'project.json': '{}' }, changedAtSeconds = 1) {
  const projectDir = path.join(home, name);
  mkdirSync(path.join(projectDir, 'assets'), { recursive: true });
  for (const [fileName, text] of Object.entries(files)) {
    writeFileSync(path.join(projectDir, fileName), text);
    utimesSync(path.join(projectDir, fileName), changedAtSeconds, changedAtSeconds);
  }
  return projectDir;
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  home = temporaryFolder();
  app.paths = { home, userData: path.join(home, 'data'), documents: path.join(home, 'Documents') };
  appState.preferences = createDefaultAppPreferences(false);
  return () => vi.restoreAllMocks();
});

test('projects are found two levels deep or by having been saved, each once and the newest first', async () => {
  layBundle('Lumarek/Client/a.lumarek', { 'project.json': '{"projectName":"Original"}' }, 4);
  layBundle('Documents/Damaged.LUMAREK', { 'project.json': '{' }, 3);
  const shot = layBundle('Documents/Shot.lumarek', { 'screenshot.png': '', 'manifest.json': '{}' }, 2);
  layBundle('Documents/Empty.lumarek', {});
  const deep = layBundle('Lumarek/Client/2024/Deep.lumarek', undefined, 5);
  expect(await listTitles()).toEqual(['a', 'Damaged', 'Shot']);

  symlinkSync(shot, path.join(home, 'Link.lumarek'));
  for (const saved of [deep, path.join(home, 'Link.lumarek')]) savedProjects.record(saved);
  expect(await listTitles(false)).toEqual(['Deep', 'a', 'Damaged', 'Shot']);

  layBundle('Lumarek/Client/a.lumarek', { 'project.json': '{}' }, 6);
  expect(await listTitles(false)).toEqual(['Deep', 'a', 'Damaged', 'Shot']);
  expect(await listTitles()).toEqual(['a', 'Deep', 'Damaged', 'Shot']);
});

test('projects on a disk that was asleep are listed once it answers', async () => {
  savedProjects.record(layBundle('Disk/Pitch.lumarek'));
  let announce = () => {};
  const askAwake = vi.mocked(askVolume).getMockImplementation()!;
  vi.mocked(askVolume).mockImplementation(async (_path, _question, onLateAnswer) => {
    announce = onLateAnswer!;
    return null;
  });
  expect(await listTitles()).toEqual([]);
  vi.mocked(askVolume).mockImplementation(askAwake);
  announce();
  expect(page.webContents.sent.at(-1)).toEqual(['dashboard:projects-changed']);
  expect(await listTitles(false)).toEqual(['Pitch']);
});

test('a rename moves the bundle and names the project, and never replaces another', async () => {
  const projectDir = layBundle('Far/Pitch.lumarek', { 'project.json': '{"projectName":"Pitch","version":1}' });
  layBundle('Far/Taken.lumarek', {});
  savedProjects.record(projectDir);
  for (const [title, error] of [
    ['Taken', 'A project with that name already exists.'],
    ['../Out', 'title must not contain "/" or "\\".'],
    ['x'.repeat(41), 'title must be at most 40 characters.'],
  ]) {
    expect(await rename(projectDir, title!)).toEqual({ ok: false, error });
  }
  expect(await rename(projectDir, ' Keynote ')).toMatchObject({ ok: true, project: { title: 'Keynote' } });
  expect(readdirSync(path.join(home, 'Far'))).toEqual(['Keynote.lumarek', 'Taken.lumarek']);
  const stored = readFileSync(path.join(home, 'Far/Keynote.lumarek/project.json'), 'utf8');
  expect(JSON.parse(stored)).toEqual({ projectName: 'Keynote', version: 1 });
  expect(await listTitles(false)).toEqual(['Keynote']);
});

test('a new name is no edit, and may be typed with its extension', async () => {
  const projectDir = layBundle('Lumarek/Pitch.lumarek', undefined, 7);
  const updatedAtIso = new Date(7000).toISOString();
  expect(await rename(projectDir, 'Keynote.lumarek')).toMatchObject({ project: { title: 'Keynote', updatedAtIso } });
});

test('a project keeps its id under a new name, also beside a copy that has the old one', async () => {
  const projectJson = '{"projectId":"a"}';
  const projectDir = layBundle('Lumarek/Pitch.lumarek', { 'project.json': projectJson });
  await separateFromOriginal(projectDir, projectJson);
  await rename(projectDir, 'Keynote');
  const renamedDir = path.join(home, 'Lumarek/Keynote.lumarek');
  cpSync(renamedDir, projectDir, { recursive: true });
  expect(await separateFromOriginal(renamedDir, projectJson)).toBe(projectJson);
  expect(await separateFromOriginal(projectDir, projectJson)).not.toBe(projectJson);
});

test('a project stays as it is while an editor, an export or work that can be recovered needs its files', async () => {
  const [opened, clip, free] = ['Pitch', 'Clip', 'Pitch.lumarek 2'].map((name) => layBundle(`Lumarek/${name}.lumarek`));
  const launchPayload = JSON.stringify({ projectDir: opened });
  const sessionId = await recovery.createSession({ kind: 'recording', title: '', launchPayload });
  const mediaPaths = [path.join(clip!, 'assets', 'screen.mp4')];
  await recovery.writeCheckpoint(sessionId, JSON.stringify({ schemaVersion: 1, kind: 'recording', mediaPaths }));
  const remove = (projectPath: string | undefined) => request('delete-project', { projectPath });
  const refusal = (words: string) => ({ ok: false, error: expect.stringContaining(words) });

  expect(await rename(opened!, 'Keynote')).toEqual(refusal('open in an editor'));
  expect(await remove(clip)).toEqual(refusal('open in an editor'));
  expect(await remove(free)).toEqual({ ok: true });
  await recovery.markRecoverable(sessionId);
  expect(await remove(opened)).toEqual(refusal('Open it to continue or discard them'));
  expect(await remove(clip)).toEqual(refusal('waiting in the dock'));
  await recovery.discard(sessionId);
  const release = holdMedia({ entries: [{ durableSource: path.join(opened!, 'assets', 'screen.mp4') }] });
  expect(await remove(opened)).toEqual(refusal('being exported'));
  release(true);
  expect(await remove(opened)).toEqual({ ok: true });
  expect([opened!, clip!, free!].filter(existsSync)).toEqual([clip]);
});

test('a thumbnail is made once for each save, and only of a video inside the bundle', async () => {
  provideHelper(home, 'lumarek-export-helper', 'cat "$3" >> "$5"');
  writeFileSync(path.join(home, 'secret.mp4'), 'secret');
  async function readThumbnail(videoNames: string[], savedAtSeconds: number) {
    const project = JSON.stringify({ videoSourceFilenames: videoNames });
    const files = { 'project.json': project, 'assets/screen.mp4': 'frame;' };
    const projectPath = layBundle('Lumarek/Pitch.lumarek', files, savedAtSeconds);
    const answer = (await request('project-thumbnail', { projectPath })) as { path: string | null };
    return answer.path && readFileSync(answer.path, 'utf8');
  }
  symlinkSync(path.join(home, 'secret.mp4'), path.join(layBundle('Lumarek/Pitch.lumarek'), 'assets', 'link.mp4'));
  execFileSync('mkfifo', [path.join(home, 'Lumarek/Pitch.lumarek/assets/pipe.mp4')]);
  for (const name of ['../../../secret.mp4', '..%2Fsecret.mp4', 'link.mp4', 'pipe.mp4'])
    expect(await readThumbnail([name], 1)).toBeNull();
  // Names a missing video first, as after the first clip was deleted together with its video.
  const names = ['gone.mp4', 'screen.mp4'];
  expect([await readThumbnail(names, 1), await readThumbnail(names, 1)]).toEqual(['frame;', 'frame;']);
  expect(await readThumbnail(names, Date.now() / 1000 + 60)).toBe('frame;frame;');
});

test('a thumbnail hides what the project hides, by a blur or by a crop', async () => {
  // A picture with a white area, lines with a width of one pixel, and a black area.
  const [width, height] = [400, 200];
  const isBlack = (x: number) => x >= 300 || (x >= 100 && x % 2 === 0);
  const pixels = Buffer.from(Array.from({ length: width * height }, (_, at) => (isBlack(at % width) ? 0 : 255)));
  const png = await sharp(pixels, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer();
  provideHelper(home, 'lumarek-export-helper', 'cp "$3" "$5"');
  async function findPicture(name: string, files: Record<string, string>, pictureName: string) {
    const projectPath = layBundle(`Lumarek/${name}.lumarek`, { ...files, [pictureName]: '' });
    writeFileSync(path.join(projectPath, pictureName), png);
    return ((await request('project-thumbnail', { projectPath })) as { path: string | null }).path;
  }
  async function readShades(...project: Parameters<typeof findPicture>) {
    const shown = await findPicture(...project);
    const { data, info } = await sharp(shown!).greyscale().raw().toBuffer({ resolveWithObject: true });
    return data.subarray(0, info.width);
  }

  const cropRegion = { x: 0, y: 0, width: 0.75, height: 1 };
  const blur = { id: 'blur', x: 1 / 3, y: 0, width: 2 / 3, height: 1 };
  const recording = { videoSourceFilenames: ['a.png'], cropRegion, blurOverlays: [blur] };
  // Blur on the frame around the picture, which has a width of 100 pixels on each side.
  const onFrame = { ...blur, x: 0.4, y: 0, width: 0.4, height: 1 };
  const settings = { video: { padding: 100, aspectRatio: 'fit', borderRadius: 0, stroke: {}, shadow: {} } };
  const capture = { cropRegion, blurOverlays: [onFrame], settings };
  for (const shades of [
    await readShades('Walk', { 'project.json': JSON.stringify(recording) }, 'assets/a.png'),
    await readShades('Shot', { 'manifest.json': JSON.stringify(capture) }, 'screenshot.png'),
  ]) {
    expect(shades).toHaveLength(300);
    expect(Math.min(...shades.subarray(0, 90))).toBeGreaterThan(240);
    for (const shade of shades.subarray(104)) expect(Math.abs(shade - 128)).toBeLessThan(30);
  }

  // Shows only the white area of the picture, which ends where the lines begin.
  const unpadded = { video: { ...settings.video, padding: 0 } };
  const cropped = { ...recording, settings: unpadded, canvasCropRegion: { x: 0, y: 0, width: 1 / 3, height: 1 } };
  const croppedShot = { ...capture, canvasCropRegion: { x: 0, y: 0, width: 0.4, height: 1 } };
  for (const shades of [
    await readShades('Strip', { 'project.json': JSON.stringify(cropped) }, 'assets/a.png'),
    await readShades('Cut', { 'manifest.json': JSON.stringify(croppedShot) }, 'screenshot.png'),
  ]) {
    expect(shades).toHaveLength(100);
    expect(Math.min(...shades.subarray(0, 90))).toBeGreaterThan(240);
  }
  expect(await readShades('Plain', {}, 'screenshot.png')).toHaveLength(width);
  expect(await findPicture('Damaged', { 'manifest.json': '{' }, 'screenshot.png')).toBeNull();

  // Creates too many blurs to draw. The project must get no thumbnail, because each blur costs time and memory.
  const blurOverlays = Array.from({ length: 1000 }, () => blur);
  const fullWalk = { 'project.json': JSON.stringify({ ...recording, blurOverlays }) };
  const fullShot = { 'manifest.json': JSON.stringify({ ...capture, blurOverlays }) };
  expect(await findPicture('Full walk', fullWalk, 'assets/a.png')).toBeNull();
  expect(await findPicture('Full shot', fullShot, 'screenshot.png')).toBeNull();

  const thumbnails = path.join(home, 'data', 'project-thumbnails');
  expect(readdirSync(thumbnails)).toHaveLength(4);
  await request('delete-project', { projectPath: path.join(home, 'Lumarek/Cut.lumarek') });
  await rename(path.join(home, 'Lumarek/Shot.lumarek'), 'Renamed');
  expect(readdirSync(thumbnails)).toHaveLength(2);

  // Deletes a project in the Finder. Its thumbnail must be deleted, but not that of a project on a missing disk.
  rmSync(path.join(home, 'Lumarek/Strip.lumarek'), { recursive: true });
  savedProjects.record(path.join(home, 'Lumarek/Walk.lumarek'));
  renameSync(path.join(home, 'Lumarek'), path.join(home, 'taken out'));
  await listTitles();
  await vi.waitFor(() => expect(readdirSync(thumbnails)).toHaveLength(1));
});
