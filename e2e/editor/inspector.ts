/*
 * Operates the controls of the editor's sidebars and checks what they change in the document, the
 * preview or the sound. A row is either a gesture with an expected outcome, which is undone and
 * redone unless its remarks say otherwise, or a bare gesture that must leave the document alone.
 * Redone edits stay, so later rows and the check of the layers build on them. At the end, the
 * project is saved and the home folder deleted, and a second start must find the edits in the
 * project and the preset in the account.
 */
import assert from 'node:assert/strict';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { HISTORY_PIECES } from '../../src/pages/recording-editor/document/document-pieces';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { prepareSignIn } from '../../stand-ins/machine/prepare-sign-in';
import { EDITOR_ROOT } from '../support/editor-handle';
import { makeRecording, saveAs } from '../support/editor-projects';
import { readDocument, workWithTimeline } from '../support/editor-timeline';
import { type Outcome, PANELS, type Panel, type Row } from '../support/inspector/controls';
import { click, type Desk, DIALOG, enter, fill, inTurn, RIGHT, see, within } from '../support/inspector/gestures';
import type { Lumarek, Machine } from '../support/machine';
import { makeNumberedVideo } from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { PREVIEW_CANVAS } from '../support/preview';
import { scenario } from '../support/scenario';

const SECONDS = 12;

async function makeRecordingWithCamera(machine: Machine) {
  const cameraPath = recordingPath(machine, 'camera.mp4');
  const [recording] = await Promise.all([
    makeRecording(machine, SECONDS),
    makeNumberedVideo(cameraPath, { seconds: SECONDS, source: 1, width: 320, height: 240, hasSound: false }),
  ]);
  // Makes 50 samples a second and one for the end, which is 601 for 12 seconds.
  const positions = Array.from({ length: SECONDS * 50 + 1 }, (_, index) => {
    const time = index / 50;
    // Lets the pointer move until second 2, rest until 9 and then go on from the same spot. At
    // second 12 it has travelled for 2 + 3 = 5 seconds, which puts y at 0.1 + 0.15 = 0.25.
    const travelled = Math.min(time, 2) + Math.max(0, time - 9);
    const [x, y] = [0.2 + 0.15 * Math.sin(3 * travelled), 0.1 + 0.03 * travelled];
    return { x, y, timestamp: 1000 * time, cursorType: time >= 2 && time < 9 ? 'text' : 'default' };
  });
  writeFileSync(recording.cursorPath, JSON.stringify({ positions, screenWidth: 640, screenHeight: 360 }));
  return { ...recording, cameraPath };
}

async function makeImage(machine: Machine): Promise<string> {
  const imagePath = path.join(machine.folder, 'Picture.png');
  // The circle's centre is at 500 of 1600, left of the middle, so mirroring the picture visibly
  // changes it.
  const picture =
    '<svg width="1600" height="900"><path d="M0 0h1600v900H0" fill="#0a4"/><circle cx="500" cy="450" r="400" fill="#fff"/></svg>';
  await sharp(Buffer.from(picture)).toFile(imagePath);
  return imagePath;
}

/** Returns everything that Undo restores, without the long tracks of the recording. */
async function readEdits(editor: RemoteWindow) {
  // Writes the names of the pieces into the source of a function that runs in the page. The result
  // travels as JSON, so later edits can't alter it, and fields that are undefined disappear from
  // both sides of a comparison.
  const pieces = JSON.stringify(HISTORY_PIECES.filter((piece) => piece !== 'cursorData'));
  const pick = `(project) => Object.fromEntries(${pieces}.map((piece) => [piece, project[piece]]))`;
  return JSON.parse(String(await editor.evaluate(`JSON.stringify((${pick})(${EDITOR_ROOT}.editor.getDocument()))`)));
}

/**
 * Condenses the preview into one 32-bit integer, after two animation frames in which a pending
 * change can be drawn. Each pixel is read as one integer and added after a multiplication, which
 * makes the order count: the pixels 5, 0 give 5 * 16777619 = 83888095, but 0, 5 give 5.
 */
const readPreviewDigest = (editor: RemoteWindow) =>
  editor.evaluate(`(async () => {
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    const preview = document.querySelector('${PREVIEW_CANVAS}');
    const context = new OffscreenCanvas(preview.width, preview.height).getContext('2d', { willReadFrequently: true });
    context.drawImage(preview, 0, 0);
    const { buffer } = context.getImageData(0, 0, preview.width, preview.height).data;
    return new Int32Array(buffer).reduce((digest, pixel) => Math.imul(digest ^ (digest >>> 15), 16777619) + pixel | 0, 0);
  })()`);

/** Waits until all animations have ended. They would look like a change by the next control. */
const readSettledPreview = (editor: RemoteWindow) =>
  until('the preview to rest', async () => {
    const digest = await readPreviewDigest(editor);
    return digest === (await readPreviewDigest(editor)) ? digest : undefined;
  });

/** Plays the beginning and returns the volume of its tone. */
async function measureLoudness(machine: Machine, { editor }: Desk): Promise<number> {
  // Starts at the beginning, so that measurements before and after a change hear the same passage.
  await editor.click({ role: 'button', name: 'Skip back' });
  const listener = await machine.listen();
  await editor.click({ role: 'button', name: 'Play' });
  const levels = await until('a moment of sound', () => {
    const { samples, sampleRate } = listener.heard();
    // Leaves out near silence, then waits for 0.3 seconds' worth of louder samples, which is 14400
    // at a rate of 48000.
    const audible = samples.map(Math.abs).filter((level) => level > 0.002);
    return audible.length > 0.3 * sampleRate ? audible.sort() : undefined;
  });
  listener.stop();
  await editor.click({ role: 'button', name: 'Pause' });
  return levels[levels.length >> 1]!;
}

/**
 * Compares fields, named by paths such as "settings.video.padding", with a value, a pattern or a
 * test function. A mismatch throws; otherwise the result is true, so that callers can chain it
 * with `&&`.
 */
function assertOutcome(subject: unknown, outcome: Outcome): true {
  for (const [fields, expected] of Object.entries(outcome)) {
    // `Object()` turns undefined and null into an empty object. A path through a missing field
    // therefore ends in a readable message instead of a TypeError.
    const value = fields.split('.').reduce((record, field) => Object(record)[field], subject);
    const message = `"${fields}" is ${JSON.stringify(value)?.slice(0, 80)}, not ${expected}.`;
    if (typeof expected === 'function') assert.ok(expected(value as number), message);
    else if (expected instanceof RegExp) assert.match(value as string, expected, message);
    else assert.equal(value, expected, message);
  }
  return true;
}

async function closePicker(editor: RemoteWindow): Promise<void> {
  // Without a dialog, Escape would leave the open panel instead, which is how `checkLayers` uses
  // it.
  if (!(await editor.count({ css: DIALOG }))) return;
  await editor.press('Escape');
  await editor.waitUntilGone({ css: DIALOG });
}

async function checkRow(machine: Machine, desk: Desk, subject: Panel['subject'], row: Row): Promise<void> {
  const { editor } = desk;
  const before = await readEdits(editor);
  if (!Array.isArray(row)) {
    await row.make(desk);
    return assert.deepEqual(await readEdits(editor), before);
  }
  const [gesture, outcome, ...remarks] = row;
  // A row is checked by ear or by eye, not both, because listening plays the recording and thereby
  // changes the picture, too.
  const isHeard = remarks.includes('quieter');
  const loudness = isHeard ? await measureLoudness(machine, desk) : 0;
  const isSeen = !isHeard && !remarks.includes('unseen');
  const picture = isSeen && (await readSettledPreview(editor));

  await gesture.make(desk);
  // Ends when the document differs from before and the outcome holds, and hands on these edits for
  // the comparison after Redo.
  const after = await until('the project to change', async () => {
    const edits = await readEdits(editor);
    assert.notDeepEqual(edits, before, 'It is as it was.');
    return assertOutcome(subject(edits), outcome) && edits;
  });
  if (isSeen)
    await until('the preview to change', async () => (await readPreviewDigest(editor)) !== picture || undefined);
  // A level of 0.1 would have to fall below 0.06.
  if (isHeard) assert.ok((await measureLoudness(machine, desk)) < 0.6 * loudness, 'It is as loud as before.');
  // Leaves a text field, which would take the editor's shortcuts.
  if (await editor.count({ css: 'textarea:focus' })) await editor.click({ css: `${RIGHT} header` });
  // A single Undo must bring everything back, so a control that makes two steps fails here.
  if (!remarks.includes('no step')) {
    await editor.press('Meta+z');
    assert.deepEqual(await readEdits(editor), before);
  }
  // A row that is "taken back" stays undone, so the next row starts from the document before it.
  if (!remarks.includes('no step') && !remarks.includes('taken back')) {
    await editor.press('Meta+Shift+z');
    assert.deepEqual(await readEdits(editor), after);
  }
  await closePicker(editor);
}

async function checkPanel(machine: Machine, desk: Desk, { name, subject, rows }: Panel): Promise<void> {
  for (const row of rows) {
    // Adds the panel and the gesture to the error, which would otherwise not tell which of the
    // many rows failed.
    await checkRow(machine, desk, subject, row).catch((cause) => {
      throw new Error(`In the ${name} panel: ${(Array.isArray(row) ? row[0] : row).name}`, { cause });
    });
  }
}

/** Checks the list of layers itself, without the panels that its rows open. */
async function checkLayers({ editor }: Desk): Promise<void> {
  const readRows = async () => (await editor.text({ css: RIGHT })).replace(/\s+/g, ' ');
  const rows = await readRows();
  assert.match(rows, /Video 00:04 Blur overlay \S+ Text overlay \S+ Transition 00:05 Video 00:07 Image overlay/);

  await editor.hover({ role: 'button', name: 'Transition 00:05' });
  const readHighlight = () => editor.evaluate(`${EDITOR_ROOT}.editor.getView().layersHoverTimeRange?.timelineEnd`);
  // While nothing is marked, the number is NaN, which never equals the expected text, and the wait
  // goes on.
  await until(
    "the card's time to be marked",
    async () => Number(await readHighlight()).toFixed(1) === '9.6' || undefined,
  );

  // Folds up the clips, then visits the audio panel and returns. The last assertion checks that
  // the list is still folded.
  await editor.click({ role: 'button', name: 'Video Clips 3 clips' });
  await editor.waitUntilGone({ text: 'Transition' });
  await editor.click({ role: 'button', name: 'Audio 00:07' });
  await editor.waitFor({ text: 'Audio Settings' });
  assert.equal(await readHighlight(), undefined);
  await editor.press('Escape');
  await editor.waitFor({ role: 'button', name: 'Audio 00:07' });
  assert.doesNotMatch(await readRows(), /Transition/);
}

const PRESET_NAME = 'Launch';
/**
 * Finds a tab by the labelled element inside its button. The name is unquoted in the selector, so
 * it must be a single word.
 */
const presetTab = (name: string) => click({ css: `${DIALOG} button:has([aria-label=${name}])` });
/**
 * Expected twice: after saving the preset, and after choosing it on the second machine. The
 * dialog's zoom scale of 200 becomes a level of 2, whereas the camera's 150 stays 150.
 */
const PRESET_LOOK: Outcome = {
  'settings.video.padding': 24,
  'settings.video.aspectRatio': '4:5',
  'settings.video.stroke.color': '#FF0000',
  'cursorSettings.style': 'soft',
  'cameraPresetSettings.scale': 150,
  'cameraPresetSettings.mirrored': true,
  'zoomPresetSettings.mode': 'manual',
  'zoomPresetSettings.zoomLevel': 2,
};

/**
 * The rows depend on their order. Closing the settings after typing a padding of 5, and later
 * filling in the whole dialog, are bare gestures, so neither may touch the project. The look must
 * arrive with "Save Preset".
 */
const MAKING_A_PRESET: Row[] = [
  click(within('nav', 'Presets')),
  [click('Register Current Preset'), { activePresetId: /^preset-/ }, 'unseen', 'no step'],
  inTurn(click('Preset settings'), enter(DIALOG, 'Padding', 5), click('Close preset settings')),
  inTurn(
    click('Preset settings'),
    fill(DIALOG, 'Preset Name', PRESET_NAME),
    enter(DIALOG, 'Padding', 24),
    ...[presetTab('Mouse'), click('Cursor style soft')],
    ...[presetTab('Layout'), click({ text: '4:5' })],
    ...[presetTab('Camera'), enter(DIALOG, 'Camera Scale', 150), click('Mirror Camera', 'Mirrored')],
    ...[presetTab('Zoom'), click('Manual'), enter(DIALOG, 'Zoom Scale', 200)],
  ),
  [click('Save Preset'), PRESET_LOOK],
  see(PRESET_NAME),
];

/** Removes the preset's name, which projects don't store, and media URLs, which change. */
const pickSaved = ({ activePresetId: _preset, ...edits }: Record<string, unknown>) =>
  JSON.parse(JSON.stringify(edits), (key, value) => (/Url$|^src$/.test(key) ? Boolean(value) : value));

const untilWallpaperIsSet = (editor: RemoteWindow) =>
  until("the desktop's wallpaper", async () => (await readDocument(editor)).settings.background.wallpaperUploadUrl);

/**
 * A person uses every control in both sidebars, undoes and redoes each change, and finds all of them in the saved
 * project.
 */
await scenario('inspector', async (machine) => {
  const imagePath = await makeImage(machine);
  async function sitDown(lumarek: Lumarek, what: Parameters<typeof openEditor>[1]): Promise<Desk> {
    const editor = await openEditor(lumarek, what);
    return { lumarek, editor, imagePath, timeline: workWithTimeline(lumarek, editor) };
  }
  const checkPresets = (desk: Desk, rows: Row[]) =>
    checkPanel(machine, desk, { name: 'presets', subject: (project) => project, rows });

  const desk = await sitDown(await machine.start(), await makeRecordingWithCamera(machine));
  const { lumarek, editor } = desk;
  // Comes before the first control, because the wallpaper's arrival would look like a change made
  // by that control.
  await untilWallpaperIsSet(editor);
  for (const panel of PANELS) await checkPanel(machine, desk, panel);
  await checkLayers(desk);
  await checkPresets(desk, MAKING_A_PRESET);
  machine.keep('edited.png', await editor.picture());

  const edits = await readEdits(editor);
  // Lies outside the home folder, so it outlasts the deletion below.
  const projectDir = path.join(machine.folder, 'Inspected.lumarek');
  await saveAs(lumarek, editor, projectDir);
  const { accounts } = machine.cloud.backend;
  const readSynced = () => accounts.list().flatMap(({ id }) => accounts.rowsOf(id, 'presets recording'));
  // Comes before quitting, because the second start has no other source for the preset than the
  // account.
  await until('the preset to reach the account', () => readSynced().find((row) => Object(row).name === PRESET_NAME));
  await lumarek.quit();

  // Simulates another machine with only the project's folder and the account.
  rmSync(machine.home, { recursive: true });
  mkdirSync(machine.home);
  const other = await sitDown(await machine.start({ environment: prepareSignIn(machine.cloud, machine.folder) }), {
    projectDir,
  });
  assert.deepEqual(pickSaved(await readEdits(other.editor)), pickSaved(edits));
  // Chooses "Default" first. The project already has the preset's look, so choosing the preset
  // right away might change nothing, and `checkRow` demands a change.
  await checkPresets(other, [
    inTurn(click(within('nav', 'Presets')), see(PRESET_NAME)),
    [
      click('Default'),
      {
        activePresetId: 'default',
        'settings.video.padding': 64,
        // Left out of the comparison, because the desktop's wallpaper arrives a moment after everything else.
        'settings.background.wallpaperUploadSource': 'desktop',
      },
    ],
    [click(PRESET_NAME), PRESET_LOOK],
    click('Preset settings', 'Delete preset'),
    [click('Delete'), { activePresetId: null }, 'unseen', 'no step'],
  ]);
  await other.editor.waitUntilGone({ text: PRESET_NAME });
  await until('the account to lose the preset', () => readSynced().length === 0 || undefined);
});
