/*
 * Dispatches key events to a sample editor and checks which ones it takes and what they change.
 * Each test gets its own editor, with mocked undo, redo and save. Each press replaces the page's
 * content, while the editor's document, selection and clipboard carry over to the next press. The
 * order of presses within a test therefore matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { createSampleEditor, rangesOf } from '../testing/sample-editor';
import { listenForEditorKeys } from './editor-keys';

/**
 * Creates two segments of ten seconds, which the tests address as 'a' and 'b'.
 */
function listen() {
  const sample = createSampleEditor(
    [
      [0, 10],
      [10, 20],
    ],
    { cameraOffset: 0 },
  );
  const session = { undo: vi.fn(), redo: vi.fn(), save: vi.fn() };
  // listenForEditorKeys returns the function that stops it. Passing that on removes the window's
  // listeners after the test, so that they don't react to the next test's keys.
  onTestFinished(listenForEditorKeys(sample.editor, session));
  return { ...sample, session, playback: sample.editor.store.getSnapshot };
}

/** Presses a key and returns whether the editor has handled it. */
function press(keys: string, inside = '<p id="target">', init: KeyboardEventInit = {}): boolean {
  document.body.innerHTML = inside;
  // 'Meta+Shift+Z' becomes the modifiers Meta and Shift and the key 'Z'. `init` is spread last, so
  // it can add to or replace these options.
  const parts = keys.split('+');
  const [metaKey, ctrlKey, shiftKey] = ['Meta', 'Control', 'Shift'].map((name) => parts.includes(name));
  const options = { key: parts.at(-1), metaKey, ctrlKey, shiftKey, bubbles: true, cancelable: true, ...init };
  // dispatchEvent returns false once preventDefault was called, which the listener does only for
  // handled keys. The event must bubble to reach the window, and be cancelable for this result.
  return !document.getElementById('target')!.dispatchEvent(new KeyboardEvent('keydown', options as KeyboardEventInit));
}

test.each([
  ['<p id="target">', true],
  ['<button id="target">', true],
  ['<input readonly id="target">', true],
  ['<input id="target">', false],
  ['<p contenteditable id="target">', false],
  ['<div role="alertdialog"><button id="target">', false],
])('Space in %s plays: %s', (inside, plays) => {
  const { playback } = listen();
  expect(press(' ', inside)).toBe(plays);
  // A held Space must not toggle again, which would stop the playback that the first press
  // started.
  press(' ', inside, { repeat: true });
  expect(playback().isPlaying).toBe(plays);
});

test('Undo and Redo have their keys', () => {
  const { session } = listen();
  for (const keys of ['Meta+z', 'Meta+Shift+Z', 'Control+y']) press(keys);
  expect([session.undo.mock.calls.length, session.redo.mock.calls.length]).toEqual([1, 2]);
});

test.each([
  ['a field', '<input id="target">', false],
  ['a slider that was dragged', '<input readonly id="target">', true],
  ['a list', '<select id="target">', true],
  ['a new text', '<textarea id="target">', true],
  ['a sheet of a panel', '<div role="dialog" data-side-sheet><button id="target">', true],
  ["a picker of a preset's dialog", '<p role="dialog"></p><div role="dialog" data-side-sheet><b id="target">', false],
])('Undo in %s', (_where, inside, isTaken) => {
  listen();
  expect(press('Meta+z', inside)).toBe(isTaken);
});

test.each([
  ['a field', '<input id="target">', 1],
  ["a field of a panel's sheet", '<div role="dialog" data-side-sheet><input id="target">', 1],
  ['a dialog', '<div role="dialog"><input id="target">', 0],
])('Command+S in %s', (_where, inside, saves) => {
  const { session } = listen();
  expect(press('Meta+s', inside)).toBe(saves === 1);
  // The repeated event of a held key must not save again, so the count stays at 1, or at 0 in the
  // dialog.
  press('Meta+s', inside, { repeat: true });
  expect(session.save).toHaveBeenCalledTimes(saves);
});

test.each([
  ['input', ['blur', 'focus']],
  ['textarea', []],
  // A slider that was dragged. It must not be focused again, because it would take the next Space, which starts
  // playback.
  ['input readonly', []],
])('a save takes over what is typed into an %s, which can be typed on', async (tag, expected) => {
  const { session, editor } = listen();
  // Makes the mocked save finish pending work, which is the step that may take the focus from the
  // field.
  session.save.mockImplementation(editor.finishPendingWork);
  document.body.innerHTML = `<${tag} id="field">`;
  const field = document.getElementById('field')!;
  field.focus();
  const events: string[] = [];
  for (const type of ['blur', 'focus']) field.addEventListener(type, () => events.push(type));
  // Dispatches directly, because press would replace the page and with it the focused field.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 's', metaKey: true, bubbles: true }));
  // Lets queued microtasks run, so that a focus that is given back in one is counted.
  await Promise.resolve();
  expect([events, document.activeElement]).toEqual([expected, field]);
});

test('Backspace weakens sound and camera before it deletes them, and Delete takes only those', () => {
  const { audio, camera, segments, overlays, project } = listen();
  audio.select('a');
  // The first Backspace only mutes the sound, so 'a' is in the removed list but not yet in the
  // deleted one.
  press('Backspace');
  expect(project()).toMatchObject({ removedVideoAudioSegmentIds: ['a'], deletedVideoAudioSegmentIds: [] });
  press('Backspace');
  audio.select('b');
  // Delete skips the muting step for 'b'.
  press('Delete');
  expect(project().deletedVideoAudioSegmentIds).toEqual(['a', 'b']);
  camera.select(project().cameraSegments[0]!.id);
  press('Backspace');
  expect(project().hiddenCameraSegmentIds).toHaveLength(1);
  press('Backspace');
  expect(project().cameraSegments).toHaveLength(1);

  overlays.blur.addAtPlayhead();
  press('Backspace');
  segments.select('a');
  // The array is evaluated from left to right, so both counts are taken after Delete. It is
  // refused for the selected segment, and both segments remain.
  expect([press('Delete'), project().blurOverlays.length, project().videoSegments.length]).toEqual([false, 0, 2]);
});

test('Backspace that is held, or pressed again, deletes a picture and not the clip under it', () => {
  const { overlays, segments, project } = listen();
  overlays.image.addAtPlayhead();
  press('Backspace');
  // Only the first press may delete. The held key is ignored, and the next fresh press must not
  // find the clip selected.
  press('Backspace', undefined, { repeat: true });
  press('Backspace');
  segments.select('a');
  press('Backspace', undefined, { repeat: true });
  expect([project().imageOverlays.length, project().videoSegments.length]).toEqual([0, 2]);
});

test('Paste takes what was cut or copied last', () => {
  const { segments, zooms, project } = listen();
  // With nothing selected, the key is left to the browser.
  expect(press('Meta+r')).toBe(false);
  segments.update('a', { speed: 2 });
  segments.select('a');
  press('Meta+c');
  zooms.add({ startTime: 4, endTime: 6 });
  press('Meta+x');
  segments.select('b');
  press('Meta+v');
  // The zoom was cut after the copy, so it is what gets pasted. Its range of 4 to 6 starts at the
  // playhead, at 0, and 'b' keeps speed 1.
  expect([rangesOf(project().zoomPoints), project().videoSegments[1]!.speed]).toEqual([[[0, 2]], 1]);
  // Copying again clears the cut zoom, so the next paste applies properties.
  segments.select('a');
  press('Meta+c');
  // Key event of a Russian keyboard.
  press('Meta+к', undefined, { code: 'KeyR' });
  segments.select('b');
  press('Meta+v');
  // The reset came after the copy: 'a' is back at speed 1, while 'b' gets the copied 2.
  expect(project().videoSegments.map(({ speed }) => speed)).toEqual([1, 2]);
});

test('Escape goes from a layer to its card, and then to nothing', () => {
  const { addCard, cards, project, editor } = listen();
  const id = addCard(0);
  cards.selectLayer(id, getFillerLayers(project().fillerBlocks[0]!)[0]!.id);
  press('Escape');
  expect(editor.getSelection()).toMatchObject({ selectedFillerBlockId: id, selectedFillerLayer: 'block' });
  // The second Escape clears the card's selection. The third finds nothing to leave and isn't
  // handled.
  expect([press('Escape'), editor.getSelection().selectedFillerBlockId, press('Escape')]).toEqual([true, null, false]);
});

test('Escape gives up a trim that waits', () => {
  const { segments, project, editor } = listen();
  const times = { draftStartTime: 0, draftEndTime: 5, baselineStartTime: 0, baselineEndTime: 10 };
  segments.requestTrim({ segmentId: 'a', side: 'end', ...times });
  press('Escape');
  // The draft would end the segment at 5. An end of 10 shows that it wasn't applied.
  expect([project().videoSegments[0]!.endTime, editor.getView().pendingSegmentTrim]).toEqual([10, null]);
});

test('Escape in a field leaves an overlay that was opened from the layers selected', () => {
  const { overlays, project } = listen();
  overlays.text.addAtPlayhead();
  overlays.text.openFromLayers(project().textOverlays[0]!.id);
  // The second press is handled only because the first, in the text field, left the overlay
  // selected.
  expect([press('Escape', '<textarea id="target">'), press('Escape')]).toEqual([false, true]);
});

test('the arrows move the playhead, the selected zoom where it fits, or the crop by pixels', () => {
  const { zooms, segments, crop, project, playback, editor } = listen();
  press('Shift+ArrowRight');
  press('ArrowLeft');
  zooms.add({ startTime: 0.4, endTime: 2.4 });
  expect([press('ArrowLeft'), press('ArrowRight')]).toEqual([false, true]);
  // The playhead went 5 seconds forward and 1 back, to 4. Moving the zoom left would start it at
  // -0.6, so only the move to the right counts.
  expect([playback().currentTime, rangesOf(project().zoomPoints)]).toEqual([4, [[1.4, 3.4]]]);

  segments.split(4);
  segments.split(8);
  segments.remove(editor.getTimeMaps().sortedSegments[1]!.id);
  zooms.select(project().zoomPoints[0]!.id);
  press('ArrowRight');
  // The footage from 4 to 8 is gone. Moved by one second, the end goes from 3.4 to 4.4 seconds of
  // remaining footage, which is 0.4 after the cut, at 8.4.
  expect(rangesOf(project().zoomPoints)).toEqual([[2.4, 8.4]]);
  press('ArrowLeft');
  expect(rangesOf(project().zoomPoints)).toEqual([[1.4, 3.4]]);

  crop.toggle();
  press('ArrowRight');
  // A full-width crop has no room to move, so the nudge changes nothing and stores no region.
  expect(project().cropRegion).toBeNull();
  // The first two keys shrink the width by 1 and 10 pixels, to 1909. The other two move the crop
  // by 10 pixels each, but it stops at 1920 - 1909 = 11.
  for (const keys of ['Meta+ArrowLeft', 'Meta+Shift+ArrowLeft', 'Shift+ArrowRight', 'Shift+ArrowRight']) press(keys);
  expect(project().cropRegion).toMatchObject({
    x: expect.closeTo(11 / 1920, 9),
    width: expect.closeTo(1909 / 1920, 9),
  });
  press('Enter');
  expect(editor.getView().isCropMode).toBe(false);
});
