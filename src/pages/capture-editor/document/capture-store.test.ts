/*
 * Runs the capture store on a sample document and checks its undo steps, selection, marker
 * numbers, colours and picture path through its public methods. Fake timers drive the pause that
 * splits steps. Edits are passed to `store.edit` as functions, and the assertions read the
 * resulting document or history lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sampleLaunch } from '../testing/sample-launch';
import { createCaptureStore } from './capture-store';
import { flattenCaptureManifest } from './flatten';
import { buildInitialDocument } from './initial-document';
import { applyGlobalColorToAll, deleteLayers, insertLayers, updateLayers } from './layer-edits';
import { listLayers } from './layers';
import { addBlurOverlay, addImageOverlay, addShapeOverlay, addTextOverlay } from './new-layers';
import { addSavedColor } from './saved-colors';

const box = { x: 0.1, y: 0.1, width: 0.2, height: 0.2 };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openWithTwoBlurs() {
  const store = createCaptureStore(buildInitialDocument(sampleLaunch()));
  store.edit(addBlurOverlay(box));
  store.edit(addBlurOverlay(box));
  // Raises the pixel size by one so that the document really differs, as an edit without a change
  // adds no step. The layer's id is the group, so edits of one blur can join.
  const edit = (index: number) => {
    const { id, pixelSize } = store.getDocument().blurOverlays[index]!;
    const partial = { pixelSize: pixelSize! + 1 };
    store.edit((document) => updateLayers(document, [{ kind: 'blur', id, partial }]), id);
  };
  return { store, edit };
}

// Numbers in a script are milliseconds, and the store's pause is 350. Two gaps of 300 still give
// one step although they total 600, so the pause counts from the latest edit.
test.each([
  ['edits in quick succession', 'first 300 first 300 first', 1],
  ['a pause', 'first 400 first', 2],
  ['two layers in turn', 'first second first', 3],
  ['a selection between two edits', 'first select first', 2],
  ['the end of a gesture', 'first commit first', 2],
])('undo steps of %s', (_, script, steps) => {
  const { store, edit } = openWithTwoBlurs();
  for (const step of script.split(' ')) {
    if (step === 'select') store.selectLayers([]);
    else if (step === 'commit') store.endStep();
    else if (Number(step)) vi.advanceTimersByTime(Number(step));
    else edit(step === 'first' ? 0 : 1);
  }
  // The 2 stands for the blurs added at the start, which pass no group and so make a step each.
  expect(store.getState().historyPast).toHaveLength(2 + steps);
});

test('history keeps 50 steps, which share their pictures, and an edit after an undo ends the redos', () => {
  const store = createCaptureStore(buildInitialDocument(sampleLaunch()));
  store.edit(addImageOverlay('data:image/png;base64,AAAA', box));
  const { imageOverlays } = store.getDocument();
  for (let count = 0; count < 60; count++) store.edit(addShapeOverlay('rectangle', box));
  // With the image there are 61 steps, of which 50 are kept. The 60 undos therefore go back 50 and
  // leave 10 shapes.
  for (let count = 0; count < 60; count++) store.undo();
  const { data, selectedLayers } = store.getState();
  expect(data.shapeOverlays).toHaveLength(10);
  expect(data.imageOverlays).toBe(imageOverlays);
  expect(selectedLayers).toEqual([{ kind: 'shape', id: data.shapeOverlays[9]!.id }]);

  store.redo();
  expect(store.getDocument().shapeOverlays).toHaveLength(11);
  store.edit(addTextOverlay);
  expect(store.getState().historyFuture).toEqual([]);
});

test('markers count on from the highest that is left, and a pasted one keeps its number', () => {
  const store = createCaptureStore(buildInitialDocument(sampleLaunch()));
  for (let count = 0; count < 3; count++) store.edit(addShapeOverlay('numbered', box));
  // The marker added last is selected, so this removes 3 and leaves 1 and 2. The pasted copy keeps
  // 1, and the next new marker gets 3.
  store.edit((document) => deleteLayers(document, store.getState().selectedLayers));
  store.edit((document) => insertLayers(document, listLayers(document).slice(0, 1)));
  store.edit(addShapeOverlay('numbered', box));
  const { shapeOverlays, nextShapeNumber } = store.getDocument();
  expect([shapeOverlays.map(({ number }) => number), nextShapeNumber]).toEqual([[1, 2, 1, 3], 4]);
  expect(new Set(shapeOverlays.map(({ id }) => id)).size).toBe(4);
});

test('the global colour recolours fills only where there are any, and known colours are not saved', () => {
  const store = createCaptureStore(buildInitialDocument(sampleLaunch()));
  store.edit(addShapeOverlay('rectangle', box));
  store.edit(addShapeOverlay('numbered', box));
  store.edit((document) => ({ ...document, globalColor: '#123456' }));
  store.edit(applyGlobalColorToAll);
  // The first is a built-in swatch in lower case, and the third repeats the second.
  for (const color of ['#ff0000', '#ABCDEF', '#abcdef']) {
    store.edit((document) => addSavedColor(document, color));
  }
  expect(store.getDocument()).toMatchObject({
    shapeOverlays: [
      { color: '#123456', fillColor: null },
      { color: '#123456', fillColor: '#123456' },
    ],
    savedColors: ['#ABCDEF'],
  });
});

test('nothing from before a Save can be undone onto the rewritten picture', () => {
  const { store } = openWithTwoBlurs();
  // Leaves entries on both the undo and the redo side for `restart` to clear.
  store.undo();
  store.restart(flattenCaptureManifest(store.getDocument(), { width: 10, height: 10 }));
  store.undo();
  store.redo();
  expect(store.getState()).toMatchObject({ data: { blurOverlays: [], sourceRevision: 1 }, selectedLayers: [] });
});

test('Undo and a cancelled gesture keep the picture where a save has taken it', () => {
  const { store, edit } = openWithTwoBlurs();
  const cancel = store.markEdits();
  edit(0);
  const edited = store.getDocument();
  // `edited` still has the old path. Its moved version is remembered, so the returned function
  // yields the very object that the store now holds.
  const saved = store.movePicture('/Two.lumarek/screenshot.png')(edited);
  expect(store.getDocument()).toBe(saved);
  store.undo();
  store.redo();
  expect(store.getDocument()).toEqual(saved);
  // Drops the pixel size edit but keeps the new path. The next undo then removes the second blur.
  cancel();
  store.undo();
  expect(store.getDocument()).toMatchObject({ pngPath: '/Two.lumarek/screenshot.png', blurOverlays: [{}] });
});
