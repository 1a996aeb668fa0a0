/*
 * Drives the desktop application through a recording and a long editing session with pointer and
 * keyboard. The first half records from the dock and checks that the automatic zooms are saved and
 * survive Undo. The second half edits a generated recording whose frame numbers can be read from
 * the preview, and keeps a snapshot of the document after each edit. Undo and Redo are compared
 * with these snapshots. The order of the edits matters, because each expected time builds on the
 * clips that earlier edits left behind.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { EDITOR_ROOT } from '../support/editor-handle';
import { chooseFromMenu, choosingPath, makeRecording, readProjectFile, save, saveAs } from '../support/editor-projects';
import { readDocument, workWithTimeline } from '../support/editor-timeline';
import type { Lumarek, Machine } from '../support/machine';
import { expectEditor, openEditor } from '../support/open-editor';
import { DEFAULT_VIDEO_PLACE, previewPicture, shownFrame, untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';

const FPS = 30;
const SECONDS = 20;
const button = (name: string) => ({ role: 'button', name });

/** Records while the pointer crosses the screen once a second, which causes automatic zooms. */
async function recordFromDock(machine: Machine, lumarek: Lumarek): Promise<void> {
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.request('updateAppPreferences', { autoGenerateZooms: true });
  await dock.click(button('Record'));
  await dock.click(button('Record'));
  await dock.waitFor(button('Stop recording'));
  // Compares the timer as text, which works while the minutes have one digit. The check yields
  // undefined instead of false, which makes `until` ask again.
  await until('the recording to run', async () => (await dock.text({ role: 'timer' })) >= '0:01' || undefined);
  // Moves the pointer for six seconds, because a shorter recording would get no zoom. The recording's timer isn't used,
  // since the first movement is late on a busy machine.
  for (let second = 1; second <= 6; second++) {
    await lumarek.desktop.movePointer({ x: second % 2 ? 300 : 1200, y: 300 });
    await wait(1000);
  }
  const editor = await expectEditor(lumarek, () => dock.click(button('Stop recording')));
  await editor.waitFor(button('Zoom 1'));
  machine.keep('recorded.png', await editor.picture());

  const projectDir = path.join(machine.home, 'Recorded.lumarek');
  const { zoomPoints, cursorSettings } = await saveAs(lumarek, editor, projectDir);
  assert.deepEqual([zoomPoints[0].mode, cursorSettings.mode], ['auto', 'smooth']);
  assert.ok(readProjectFile(projectDir).cursorDataFilename);
  // Presses Undo, which must not remove the automatic zooms, because they aren't an edit.
  await editor.press('Meta+z');
  assert.deepEqual((await save(editor, projectDir)).zoomPoints, zoomPoints);
  await editor.close();
  await editor.waitUntilClosed();
}

/**
 * Reads one pixel of the preview as red, green and blue. The coordinates are fractions from 0 to
 * below 1; an x of 1 would land in the next row. In a picture of 1280 by 720 with 4 channels,
 * (0.5, 0.5) starts at byte (360 * 1280 + 640) * 4 = 1845760.
 */
async function colorAt(editor: RemoteWindow, x: number, y: number): Promise<[number, number, number]> {
  const { data, info } = await sharp(await previewPicture(editor))
    .raw()
    .toBuffer({ resolveWithObject: true });
  const at = (Math.floor(y * info.height) * info.width + Math.floor(x * info.width)) * info.channels;
  return [data[at]!, data[at + 1]!, data[at + 2]!];
}

/**
 * The number given to `untilSourceShows` is the source time minus the timeline time. So 0 means
 * unedited footage, and 12 at timeline second 2 means second 14 of the source.
 */
async function editAndUndo(machine: Machine, lumarek: Lumarek): Promise<void> {
  const { desktop } = lumarek;
  const editor = await openEditor(lumarek, await makeRecording(machine, SECONDS));
  const timeline = workWithTimeline(lumarek, editor);
  await untilFrameShows(editor, { frame: 0 });

  await editor.press(' ');
  await until('half a second to play', async () => ((await shownFrame(editor))?.frame ?? 0) > FPS / 2 || undefined);
  await editor.click(button('Pause'));
  await editor.waitFor(button('Play'));
  await timeline.untilSourceShows(0);
  const grip = await editor.place({ css: '[data-part=grip]' });
  await desktop.drag(grip, { x: await timeline.getX(14), y: grip.y });
  await timeline.untilPlayheadIsAt(14);
  await timeline.untilSourceShows(0);

  // Comes before the first snapshot, because a wallpaper that arrived later would make the
  // document differ from it after the last Undo.
  await until(
    "the desktop's wallpaper",
    async () => (await readDocument(editor)).settings.background.wallpaperUploadUrl,
  );
  const documents = [await readDocument(editor)];
  /** Makes an edit, which must be a single undo step. */
  async function step(name: string, edit: () => Promise<unknown>) {
    await edit();
    // The history has one entry more than there are steps, for the starting state. `documents`
    // begins with that state, too, so after the first edit 2 - 1 entries match 1 document. An edit
    // that made two entries would never match.
    const countSteps = () => editor.evaluate(`${EDITOR_ROOT}.session.history.getEntries().length - 1`);
    await until(`"${name}" as one step`, async () => (await countSteps()) === documents.length || undefined);
    documents.push(await readDocument(editor));
    return documents.at(-1);
  }

  await editor.click(button('Skip back'));
  await editor.press('Shift+ArrowRight');
  await step('split', () => editor.click(button('Split')));
  await untilFrameShows(editor, { frame: 5 * FPS });
  for (const keys of ['Shift+ArrowRight', 'ArrowRight', 'ArrowRight']) await editor.press(keys);
  await step('split from the menu', () => chooseFromMenu(editor, 'Edit', 'Split Clip'));
  await untilFrameShows(editor, { frame: 12 * FPS });

  // Subtracts two positions, so that the timeline's left edge cancels out and the width of two
  // seconds in pixels remains.
  const twoSeconds = (await timeline.getX(2)) - (await timeline.getX(0));
  const trimmed = await step('trim', () =>
    editor.drag({ css: '[aria-label="Video segment 1"] ~ [data-handle=end]' }, { x: -twoSeconds, y: 0 }),
  );
  const kept: number = trimmed.videoSegments[0].endTime;
  assert.ok(Math.abs(kept - 3) < 0.1, `The first segment ends at ${kept} s.`);
  // The second clip now starts at about 3 but still shows the source from 5, so second 6 shows
  // source second 8.
  await timeline.clickRuler(6);
  await timeline.untilSourceShows(5 - kept);

  // Sends press, move and release separately, because the clip must be marked as dragged before
  // the pointer moves. Dropped at 0.3, the third clip goes first, and the order becomes source 12
  // to 20, 0 to 3, 5 to 12.
  await step('move', async () => {
    const from = await editor.place(button('Video segment 3'));
    const to = { x: await timeline.getX(0.3), y: from.y };
    await desktop.movePointer(from);
    await desktop.call('sendPointer', { ...from, type: 'down', button: 'left', buttons: 1, clickCount: 1 });
    await editor.waitFor({ css: '[data-dragged]' });
    await desktop.call('sendPointer', { ...to, type: 'move', buttons: 1 });
    await desktop.call('sendPointer', { ...to, type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  });
  await timeline.clickRuler(2);
  await timeline.untilSourceShows(12);

  // Deletes the second clip. Seconds 12 to 20 of the source remain, followed by 5 to 12.
  await step('delete', async () => {
    await editor.click(button('Video segment 2'));
    await editor.press('Backspace');
  });
  await untilFrameShows(editor, { frame: 5 * FPS });
  // The length is exact although the trim wasn't, because the trimmed clip is the deleted one: 8 +
  // 7 = 15.
  assert.ok(Math.abs((await timeline.getLength()) - 15) < 0.001);

  async function stepThatShows(name: string, edit: () => Promise<unknown>) {
    // Taken before the edit, because any later difference counts as its effect.
    const before = await previewPicture(editor);
    await step(name, edit);
    await until(`the ${name} to show`, async () => !(await previewPicture(editor)).equals(before) || undefined);
  }

  await timeline.clickRuler(11);
  await timeline.untilSourceShows(-3);
  const { zoomPoints } = await step('zoom', () => editor.click(button('Add Zoom')));
  assert.ok(zoomPoints[0].startTime >= 5 && zoomPoints[0].endTime <= 12, 'The zoom lies on the footage that showed.');
  // Zoom times count in source seconds. Adding 3 turns them into timeline time: a zoom from 8 to
  // 10 has its middle at 9 + 3 = 12.
  await timeline.clickRuler((zoomPoints[0].startTime + zoomPoints[0].endTime) / 2 + 3);
  await until('the zoom to push the background out of the picture', async () => {
    const [red, , blue] = await colorAt(editor, 0, 0);
    return blue - red > 100 || undefined;
  });

  // The card splits the clip at 5 and lasts 5 seconds, which lowers the offset behind it from 12
  // to 7. Second 12 then shows source second 19.
  await timeline.clickRuler(5);
  await step('title card', () => timeline.addAsset('Transition'));
  await timeline.clickRuler(7.5);
  await until('the title card to show', async () => (await shownFrame(editor)) === null || undefined);
  await timeline.clickRuler(12);
  await timeline.untilSourceShows(7);

  for (const [name, time] of [
    ['Text Overlay', 1],
    ['Blur Overlay', 11],
  ] as const) {
    await timeline.clickRuler(time);
    await timeline.untilSourceShows(time < 5 ? 12 : 7);
    await stepThatShows(name, () => timeline.addAsset(name));
  }
  await timeline.clickRuler(3.5);
  await step('image', () => timeline.addAsset('Image Overlay'));
  const imagePath = path.join(machine.home, 'Green.png');
  await sharp({ create: { width: 200, height: 200, channels: 3, background: '#00FF00' } }).toFile(imagePath);
  await step('its file', () => choosingPath(lumarek, imagePath, () => editor.click({ text: 'Upload Image...' })));
  await until('the image in the middle', async () => {
    const [red, green, blue] = await colorAt(editor, 0.5, 0.5);
    return (green > 240 && red + blue < 30) || undefined;
  });

  await timeline.clickRuler(2.5);
  const { cropRegion } = await step('crop', async () => {
    await editor.click(button('Crop'));
    await editor.drag({ css: '[data-crop-region] [data-overlay-handle=s]' }, { x: 0, y: -60 });
    await editor.press('Enter');
  });
  assert.ok(cropRegion.height < 0.9 && cropRegion.width === 1, JSON.stringify(cropRegion));
  // The part that remains fills the default place, so the whole frame would be taller than that
  // place: with 0.75 of the height kept, 1 / 0.75 = 1.33 times as tall.
  await timeline.untilSourceShows(12, {
    ...DEFAULT_VIDEO_PLACE,
    height: DEFAULT_VIDEO_PLACE.height / cropRegion.height,
  });
  machine.keep('edited.png', await editor.picture());

  // Compares after each key press, so a skipped or doubled step fails where it happens. Undo
  // expects the snapshots backwards without the newest, Redo forwards without the oldest.
  async function replay(keys: string, expected: unknown[]): Promise<void> {
    // Presses Redo once more than there are steps, which must change nothing.
    for (const document of [...expected, expected.at(-1)]) {
      await editor.press(keys);
      assert.deepEqual(await readDocument(editor), document);
    }
  }
  await replay('Meta+z', documents.slice(0, -1).reverse());
  // Moving the playhead here must not count as an edit, since that would drop the steps that Redo
  // needs next.
  await timeline.clickRuler(9);
  await timeline.untilSourceShows(0);
  await replay('Meta+Shift+z', documents.slice(1));
}

/** A person records, edits with mouse and keyboard, and undoes and redoes every step. */
await scenario('edit-recording', async (machine) => {
  const lumarek = await machine.start();
  await recordFromDock(machine, lumarek);
  await editAndUndo(machine, lumarek);
});
