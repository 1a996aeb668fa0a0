/*
 * Operates the capture canvas in a browser with a pointer and keys, and checks the document, the
 * selection and the drawn pixels. `openStage` opens a sample, renders it in a viewport of fixed
 * size and returns `drag` and `click`. Their places are fractions of the capture frame: [1, 1] is
 * its lower right corner, and values below 0 or above 1 lie beside it. Tests add layers through
 * the store and read them back from its document. Where a test compares documents with `toBe`, it
 * checks that no edit has replaced the object.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { ShapeKind } from '#contracts/project/capture-manifest';
import { nextFrame } from '#page-services/testing/next-frame';
import { findBrokenRows } from '#render-model/testing/canvas';
import { createPointer, type Modifier } from '#ui-kit/testing/pointer.ts';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { useCaptureKeyboard } from '../controller/use-capture-keyboard';
import { findLayers, listLayers, refOf } from '../document/layers';
import {
  addAnnotation,
  addBlurOverlay,
  addImageOverlay,
  addShapeOverlay,
  addTextOverlay,
} from '../document/new-layers';
import { drawTextLayout } from '../drawing/text-drawing';
import { resolveTextLayout } from '../geometry/text-geometry';
import { openSample } from '../testing/open-sample';
import { CaptureCanvas } from './capture-canvas';

type Place = [x: number, y: number];

const box = { x: 0.1, y: 0.1, width: 0.2, height: 0.2 };
/**
 * Accepts numbers that differ by less than 0.005, since a pointer can't hit a fraction exactly:
 * 0.4 matches 0.397 but not 0.406.
 */
const near = (record: object) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, expect.closeTo(value, 2)]));
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** Creates a diagonal stroke. */
function strokeFrom(x: number, y: number): AnnotationDocument {
  const points = [0, 0.05, 0.1].map((by) => ({ x: x + by, y: y + by, timestamp: 0 }));
  const strokes = [{ id: 'stroke', color: '#FF0000', points, startedAt: 0, completedAt: 0 }];
  return { version: 1, coordinateSpace: 'video-normalized', strokes };
}

/**
 * Connects the shortcuts as well as the canvas. The extra input is a place outside the canvas that
 * can take the focus, and the padding leaves room for presses beside the frame.
 */
function Stage({ editor }: { editor: CaptureEditorHandle }) {
  useCaptureKeyboard(editor);
  return (
    <div style={{ height: 640, padding: 40 }}>
      <input aria-label="Elsewhere" style={{ position: 'absolute', top: 0 }} />
      <CaptureCanvas editor={editor} />
    </div>
  );
}

/** Takes a picture of an element without its outer pixels, which blend with the surroundings. */
async function photograph(element: Element): Promise<ImageData> {
  const base64 = await page.screenshot({ save: false, element: page.elementLocator(element) });
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob());
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  context.drawImage(picture, 0, 0);
  return context.getImageData(4, 4, picture.width - 8, picture.height - 8);
}

/**
 * `prepare` runs before the render, so what it changes is already there in the first drawing.
 * `launch` is passed on to the sample.
 */
async function openStage(prepare?: (editor: CaptureEditorHandle) => void, launch?: Parameters<typeof openSample>[0]) {
  await page.viewport(900, 700);
  const { bridge, session } = await openSample(launch);
  const { editor } = session;
  prepare?.(editor);
  await render(<Stage editor={editor} />);
  const pointer = createPointer();

  function moveTo([x, y]: Place, steps = 1) {
    // Measured for each move, because a crop or a new padding can change the frame between two
    // gestures.
    const frame = document.querySelector('[data-capture-frame]')!.getBoundingClientRect();
    return pointer.moveTo({ x: frame.x + x * frame.width, y: frame.y + y * frame.height }, { steps, durationMs: 0 });
  }

  async function drag(from: Place, to: Place, keys: Modifier[] = [], beforeRelease?: () => unknown) {
    await nextFrame();
    // Lets animations finish, so that the frame doesn't move between being measured and being
    // pressed. `allSettled` is needed because the promise of a cancelled animation rejects.
    await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
    pointer.hold(...keys);
    await moveTo(from);
    await pointer.press();
    // Compares the arrays by identity. `click` passes the same one twice and so never moves, while
    // a drag between two equal arrays would.
    if (from !== to) await moveTo(to, 4);
    await nextFrame();
    // Runs while the button is still down, which lets a test look at an unfinished drag or press
    // Escape in the middle of it.
    await beforeRelease?.();
    await pointer.release();
  }

  const click = (at: Place, keys: Modifier[] = []) => drag(at, at, keys);
  return { bridge, editor, store: editor.store, drag, click };
}

test('a drag snaps, shows its guide, and changes the document once, at the release', async () => {
  const { store, drag } = await openStage();
  // The rectangle reaches from 0.005 to 0.205 horizontally, so its centre lies at 0.105.
  store.edit(addShapeOverlay('rectangle', { ...box, x: 0.005 }, { renderScale: 1 }));
  const before = store.getDocument();
  // The hand moves by two pixels during a click.
  await drag([0.1, 0.2], [0.1025, 0.2]);
  expect(store.getDocument()).toBe(before);

  // A move by 0.39 would take the centre from 0.105 to 0.495. The snap brings it to 0.5, which
  // puts the left edge at 0.4. Vertically, the move by 0.06 is kept as it is, from 0.1 to 0.16.
  await drag([0.1, 0.2], [0.49, 0.26], ['Alt'], async () => {
    await expect.poll(() => document.querySelectorAll('[data-snap-guide]').length).toBe(1);
    // During the drag the guide is visible, but the document is still the old object.
    expect(store.getDocument()).toBe(before);
  });
  expect(store.getDocument().shapeOverlays[0]).toMatchObject({ x: expect.closeTo(0.4, 6), y: expect.closeTo(0.16) });
  await expect.poll(() => document.querySelector('[data-snap-guide]')).toBeNull();
  // A single undo must bring back the very same document, which shows that the drag has made one
  // history entry.
  store.undo();
  expect(store.getDocument()).toBe(before);
});

test('what lies inside a frame can be pressed, and so can its empty middle', async () => {
  const { store, click } = await openStage();
  store.edit(addBlurOverlay({ x: 0.2, y: 0.2, width: 0.1, height: 0.1 }, 1));
  const line = { start: { x: 0.5, y: 0.2 }, end: { x: 0.5, y: 0.6 } };
  store.edit(addShapeOverlay('arrow', { x: 0.5, y: 0.2, width: 0.001, height: 0.4 }, { renderScale: 1, ...line }));
  store.edit(addShapeOverlay('rectangle', { x: 0.1, y: 0.1, width: 0.6, height: 0.6 }, { renderScale: 1 }));
  store.edit(addShapeOverlay('circle', { x: 0.05, y: 0.05, width: 0.9, height: 0.9 }, { renderScale: 1 }));
  const pressed: string[] = [];
  // The places are the blur, the line of the arrow, the left edge of the rectangle, and the empty
  // middle of the circle outside the rectangle. The blur and the arrow were added before the
  // frames around them and must still be reached.
  for (const at of [
    [0.25, 0.25],
    [0.5, 0.4],
    [0.1, 0.4],
    [0.85, 0.5],
  ] as const) {
    await click([...at]);
    const [layer] = findLayers(store.getDocument(), store.getState().selectedLayers);
    pressed.push(layer?.kind === 'shape' ? layer.data.kind : layer!.kind);
  }
  expect(pressed).toEqual(['blur', 'arrow', 'rectangle', 'circle']);
});

test('a selected drawing inside a frame is moved by its middle', async () => {
  const { store, drag, click } = await openStage();
  store.edit(addShapeOverlay('rectangle', { x: 0.1, y: 0.1, width: 0.6, height: 0.6 }, { renderScale: 1 }));
  store.edit(addAnnotation(strokeFrom(0.3, 0.3)));
  const { shapeOverlays } = store.getDocument();
  await click([0.3, 0.3]);
  // The stroke runs from (0.3, 0.3) to (0.4, 0.4), so this press is beside its line but inside its
  // box. Since the stroke is selected, it moves by 0.1, and the rectangle around it stays.
  await drag([0.38, 0.32], [0.48, 0.32]);
  expect(store.getDocument().shapeOverlays).toBe(shapeOverlays);
  expect(store.getDocument().annotations[0]!.data.strokes[0]!.points[0]).toMatchObject(near({ x: 0.4, y: 0.3 }));
});

test('a blur over one line of text can be pressed inside its frame', async () => {
  const { editor, store, click } = await openStage();
  const { height } = editor.view.getState().metrics!;
  // Converts a height in pixels to a fraction of the stage and centres the layer on 0.5, so the
  // distances hold for any stage size.
  const lineOf = (heightPx: number) => ({
    x: 0.3,
    y: 0.5 - heightPx / 2 / height,
    width: 0.2,
    height: heightPx / height,
  });
  store.edit(addBlurOverlay(lineOf(10), 1));
  store.edit(addShapeOverlay('rectangle', lineOf(14), { renderScale: 1 }));
  const { blurOverlays, shapeOverlays } = store.getDocument();
  // The rectangle is 14 pixels high and the blur 10. A press 7 pixels above the middle meets the
  // edge of the rectangle, and one 2 pixels from the middle meets the blur.
  for (const [offPx, layer] of [
    [-7, shapeOverlays[0]],
    [-2, blurOverlays[0]],
    [2, blurOverlays[0]],
  ] as const) {
    await click([0.4, 0.5 + offPx / height]);
    expect(store.getState().selectedLayers, `${offPx} px below the middle`).toMatchObject([{ id: layer!.id }]);
  }
});

test('a press reaches what is drawn on top, or a handle of what is selected', async () => {
  const { store, click, drag } = await openStage();
  // An arrow also needs its two ends, which are placed at opposite corners of the box. For other
  // kinds, `ends` is false and adds nothing when spread.
  const shape = (kind: ShapeKind, x: number, y: number, width = 0.1, height = 0.1) => {
    const ends = kind === 'arrow' && { start: { x, y }, end: { x: x + width, y: y + height } };
    store.edit(addShapeOverlay(kind, { x, y, width, height }, { renderScale: 1, ...ends }));
  };
  const stroke = (x: number, y: number) => store.edit(addAnnotation(strokeFrom(x, y)));
  // Frames the picture, but lies a pixel inside its edges.
  shape('rectangle', 0.101, 0.102, 0.398, 0.596);
  shape('arrow', 0.15, 0.15);
  shape('rectangle', 0.3, 0.15);
  shape('numbered', 0.15, 0.35);
  stroke(0.3, 0.35);
  store.edit(addBlurOverlay({ x: 0.6, y: 0.1, width: 0.3, height: 0.6 }, 1));
  stroke(0.7, 0.35);
  // Added last, but the shapes and the first stroke in the same area must still be reachable by a
  // press.
  store.edit(addImageOverlay(store.getDocument().pngPath, { x: 0.1, y: 0.1, width: 0.4, height: 0.6 }));

  const { shapeOverlays, annotations, blurOverlays, imageOverlays } = store.getDocument();
  const [frame, arrow, rectangle, marker] = shapeOverlays;
  // The places test both sides of a limit. (0.35, 0.4) is on the line of the first stroke, whereas
  // (0.38, 0.37) is inside its box but off the line, so the image is taken. The same holds for the
  // second stroke and the blur. (0.099, 0.3) lies just outside both the image and the frame, and
  // the frame wins.
  const expected: [Place, { id: string } | undefined][] = [
    [[0.2, 0.2], arrow],
    [[0.35, 0.2], rectangle],
    [[0.2, 0.4], marker],
    [[0.099, 0.3], frame],
    [[0.35, 0.4], annotations[0]],
    [[0.38, 0.37], imageOverlays[0]],
    [[0.75, 0.4], annotations[1]],
    [[0.78, 0.37], blurOverlays[0]],
  ];
  for (const [place, layer] of expected) {
    await click(place);
    expect(store.getState().selectedLayers, `at ${place}`).toMatchObject([{ id: layer!.id }]);
  }

  await click([0.2, 0.2]);
  // The arrow is selected again, so a press on its end at (0.25, 0.25) takes the handle: the end
  // moves and the start stays.
  await drag([0.25, 0.25], [0.27, 0.3]);
  expect(store.getDocument().shapeOverlays[1]).toMatchObject(near({ startX: 0.15, endX: 0.27, endY: 0.3 }));
  await click([0.45, 0.6]);
  // This is the middle of the image's right edge, where the edge of the rectangle also runs, at
  // 0.499. The handle of the selected image comes first, and its width grows from 0.4 to 0.45.
  await drag([0.5, 0.4], [0.55, 0.4]);
  expect(store.getDocument().imageOverlays[0]).toMatchObject(near({ x: 0.1, width: 0.45 }));
});

test('a short arrow is moved by its middle, and a longer one is bent', async () => {
  const { editor, store, click, drag } = await openStage();
  const { width } = editor.view.getState().metrics!;
  const moves = [];
  // At 24 and 40 pixels both ends follow the pointer to 0.42. At 80 pixels the ends stay at 0.3
  // and the arrow gets a curve.
  for (const lengthPx of [24, 40, 80]) {
    const end = 0.3 + lengthPx / width;
    const ends = { start: { x: 0.3, y: 0.3 }, end: { x: end, y: 0.3 } };
    store.edit(addShapeOverlay('arrow', { x: 0.3, y: 0.3, width: end - 0.3, height: 0.001 }, ends));
    const middle: Place = [(0.3 + end) / 2, 0.3];
    await click(middle);
    await drag(middle, [middle[0], 0.42]);
    const { startY, endY, curveY } = store.getDocument().shapeOverlays[0]!;
    moves.push([startY, endY, curveY !== undefined]);
    // Takes back the drag and then the arrow itself, so that the next arrow is again the first
    // shape in the document.
    store.undo();
    store.undo();
  }
  const moved = [expect.closeTo(0.42, 2), expect.closeTo(0.42, 2), false];
  expect(moves).toEqual([moved, moved, [0.3, 0.3, true]]);
});

test('a text on the stage is drawn as in an exported picture', async () => {
  const { editor, store } = await openStage();
  store.edit(addTextOverlay);
  editor.updateSelectedLayers('text', { text: 'Settings -> Export' });
  const [text] = store.getDocument().textOverlays;
  const findCanvas = () => document.querySelector<HTMLCanvasElement>('canvas[data-layer-kind=text]');
  await expect.poll(findCanvas).not.toBeNull();
  const shown = findCanvas()!.getContext('2d')!;
  const { width, height } = shown.canvas;
  const exported = new OffscreenCanvas(width, height).getContext('2d')!;
  // Uses the same scale and offset as the canvas on the stage. Without them the pixels could not
  // be compared one by one.
  exported.setTransform(shown.getTransform());
  drawTextLayout(exported, resolveTextLayout(text!, editor.view.getState().metrics!));
  const [pixels, expected] = [shown, exported].map((context) => context.getImageData(0, 0, width, height).data);
  // Two empty canvases would also be equal, so this makes sure that something was drawn.
  expect(expected!.some((value) => value > 0)).toBe(true);
  expect(pixels!.filter((value, index) => value !== expected![index])).toHaveLength(0);
});

test('a quick stroke ends where the pen was lifted', async () => {
  const { store, drag } = await openStage();
  await userEvent.keyboard('d');
  await drag([0.2, 0.3], [0.8, 0.6]);
  const { points } = store.getDocument().annotations[0]!.data.strokes[0]!;
  // The drag reports few positions in between, so the place of the release itself must be part of
  // the stroke.
  expect(points.at(-1)).toMatchObject(near({ x: 0.8, y: 0.6 }));
});

test('a marquee from beside the frame selects, a press on one of the selected drags all, and Shift takes one out', async () => {
  const { store, drag, click } = await openStage();
  store.edit(addBlurOverlay(box, 1));
  store.edit(addShapeOverlay('circle', { ...box, x: 0.4 }, { renderScale: 1 }));
  store.edit(addShapeOverlay('rectangle', { ...box, y: 0.7 }, { renderScale: 1 }));
  // Starts to the left of the frame and ends inside the circle, which reaches from 0.4 to 0.6.
  // Being touched is therefore enough to be selected. The rectangle at 0.7 lies below the marquee.
  await drag([-0.03, 0.02], [0.45, 0.2]);
  // Presses the blur and moves by (0.1, 0.2). The circle goes along, from (0.4, 0.1) to (0.5,
  // 0.3), while the rectangle, which is not selected, stays.
  await drag([0.2, 0.2], [0.3, 0.4]);
  expect(store.getDocument()).toMatchObject({
    blurOverlays: [near({ x: 0.2, y: 0.3 })],
    shapeOverlays: [near({ x: 0.5, y: 0.3 }), near({ x: 0.1, y: 0.7 })],
  });
  await click([0.6, 0.4], ['Shift']);
  expect(store.getState().selectedLayers.map(({ kind }) => kind)).toEqual(['blur']);
  await click([0.9, 0.9]);
  expect(store.getState().selectedLayers).toEqual([]);
});

test('a marquee from beside a cropped canvas selects no layer that the crop hides', async () => {
  const { editor, store, drag } = await openStage();
  store.edit(addBlurOverlay(box, 1));
  store.edit(addBlurOverlay({ ...box, x: 0.72, width: 0.06 }, 1));
  editor.setCanvasCropRegion({ x: 0, y: 0, width: 0.7, height: 1 });
  // The marquee spans 0.05 to 0.8 and would also cover the second blur at 0.72 to 0.78, but the
  // crop ends at 0.7.
  await drag([0.8, 0.02], [0.05, 0.4]);
  expect(store.getState().selectedLayers.map(({ id }) => id)).toEqual([store.getDocument().blurOverlays[0]!.id]);
});

test('Escape drops a draft, and a kept tool draws over the layers that it has made', async () => {
  const { editor, store, drag } = await openStage();
  for (const key of ['r', 'd']) {
    await userEvent.keyboard(key);
    await drag([0.1, 0.1], [0.3, 0.3], [], () => userEvent.keyboard('{Escape}'));
  }
  // Neither the rectangle nor the stroke has left a history entry, and the tool has gone back to
  // the pointer.
  expect(store.getState()).toMatchObject({ historyPast: [], activeTool: 'pointer' });

  editor.view.update({ keepDrawingToolActive: true });
  await button('Choose Rectangle tool').click();
  await page.getByRole('menuitem', { name: 'Circle' }).click();
  await drag([0.1, 0.1], [0.3, 0.3]);
  // Begins inside the circle just drawn, which must not be moved by it. The end at 1.03 is limited
  // to the edge of the frame, so the width is 1 - 0.2 = 0.8.
  await drag([0.2, 0.2], [1.03, 0.5]);
  expect(store.getDocument().shapeOverlays).toMatchObject([
    { kind: 'circle', ...near(box) },
    { kind: 'circle', ...near({ x: 0.2, width: 0.8 }) },
  ]);
});

test('Escape takes a drag back and does nothing else', async () => {
  const { editor, store, drag } = await openStage();
  store.edit(addBlurOverlay(box, 1));
  store.edit(addShapeOverlay('rectangle', { ...box, x: 0.5 }, { renderScale: 1 }));
  const selectAll = () => store.selectLayers(listLayers(store.getDocument()).map(refOf));
  const expectNoTraceOf = async (from: Place, to: Place, prepare = () => {}) => {
    // Runs before the state is recorded, so that the changes it makes don't count as traces of the
    // drag.
    prepare();
    const { data, selectedLayers, activeTool, historyPast } = store.getState();
    const { cropMode } = editor.view.getState();
    await drag(from, to, [], () => userEvent.keyboard('{Escape}'));
    expect(store.getState()).toMatchObject({ selectedLayers, activeTool });
    expect([store.getDocument(), store.getState().historyPast]).toEqual([data, historyPast]);
    expect(editor.view.getState()).toMatchObject({ cropMode, draggedCrop: null });
  };
  // The four gestures are a move of the rectangle by its middle, a resize by its corner at (0.7,
  // 0.3), a move of all layers together, and a pull at the corner of the crop.
  await expectNoTraceOf([0.6, 0.2], [0.7, 0.6]);
  await expectNoTraceOf([0.7, 0.3], [0.9, 0.6]);
  await expectNoTraceOf([0.6, 0.2], [0.7, 0.6], selectAll);
  await expectNoTraceOf([1, 1], [0.6, 0.6], () => editor.enterCropMode('screenshot'));
});

test('keys typed into a field or a text layer are no shortcuts, until the canvas is pressed', async () => {
  const { store, click } = await openStage();
  await userEvent.keyboard('t');
  await page.getByLabelText('Elsewhere').click();
  // The keys go to the input. As shortcuts they would choose a tool and delete the text layer,
  // which the checks below rule out.
  await userEvent.keyboard('r{Backspace}{Backspace}');
  await button('Text layer').dblClick();
  // Backspace removes the last letter, Enter starts a new line, and Escape ends the editing
  // without dropping the text.
  await userEvent.keyboard('{Backspace}{Enter}bird{Escape}');
  expect(store.getState()).toMatchObject({
    activeTool: 'pointer',
    data: { textOverlays: [{ text: 'Type your tex\nbird' }] },
  });

  await page.getByLabelText('Elsewhere').click();
  // The press takes the focus away from the input, so Delete works as a shortcut again and removes
  // the text layer.
  await click([0.5, 0.5]);
  await userEvent.keyboard('{Delete}');
  expect(store.getDocument().textOverlays).toEqual([]);
});

test('a crop is stored in whole pixels of the PNG, and the stage shows only that part once it is closed', async () => {
  const { editor, store, drag } = await openStage();
  editor.setCanvasCropRegion({ x: 0, y: 0, width: 0.4, height: 0.4 });
  editor.enterCropMode('screenshot');
  await drag([1, 1], [0.5031, 0.6017]);
  const { width, height } = store.getDocument().cropRegion!;
  expect([width, height]).toEqual([expect.closeTo(0.5), expect.closeTo(0.6)]);
  // The width must stand for a whole number of the 1600 pixels. A width of 0.5031 would be 804.96
  // pixels, so a value such as 805 / 1600 has to be stored.
  expect(width * 1600).toBeCloseTo(Math.round(width * 1600), 6);
  // While the crop is being edited, the stage shows the full width, so that the crop can also be
  // made larger again.
  expect(editor.view.getState().metrics!.naturalWidth).toBe(1600);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => editor.view.getState().metrics!.naturalWidth).toBe(Math.round(width * 1600));
});

test('beside the canvas, only a selected layer that a crop has cut can be grabbed', async () => {
  const { editor, store, drag } = await openStage();
  store.edit(addBlurOverlay({ x: 0.2, y: 0.4, width: 0.6, height: 0.2 }, 1));
  store.selectLayers([]);
  // With half the width left, horizontal fractions double: the blur now begins at 0.4 and is 1.2
  // wide. It reaches to 1.6, beyond the edge of the canvas at 1.
  editor.setCropRegion({ x: 0, y: 0, width: 0.5, height: 1 });
  const cropped = store.getDocument();
  // The blur isn't selected yet, so this drag over its hidden part draws a marquee, which selects
  // it and leaves the document alone.
  await drag([1.1, 0.5], [0.9, 0.45]);
  expect(store.getDocument()).toBe(cropped);
  expect(store.getState().selectedLayers).toHaveLength(1);
  // The same place now grabs the selected blur and moves it down by 0.2.
  await drag([1.1, 0.5], [1.1, 0.7]);
  expect(store.getDocument().blurOverlays[0]).toMatchObject(near({ x: 0.4, y: 0.6, width: 1.2 }));
});

test('copying selected words by key comes before copying layers, and a failed copy is not told as done', async () => {
  const { bridge, editor, store, click } = await openStage();
  store.edit(addBlurOverlay({ ...box, y: 0.7 }, 1));
  await button('Select text').click();
  await click([0.3, 0.48]);
  // Extends the selection backwards, up and to the left. The copied text must still be in reading
  // order.
  await click([0.06, 0.228], ['Shift']);
  await userEvent.keyboard('{Meta>}c{/Meta}');
  expect(bridge.callsOf('copyTextToClipboard')).toEqual([['Overview\nTide tables for the year']]);
  // The blur has not been copied as a layer, because the selected words took the shortcut.
  expect(editor.canPaste()).toBe(false);

  bridge.answers.copyTextToClipboard = () => Promise.reject(new Error('The clipboard is busy.'));
  await button('Copy selected').click();
  // Waits for the second call and then for another frame, so that a wrong "Copied" label would
  // have had time to appear.
  await vi.waitFor(() => expect(bridge.callsOf('copyTextToClipboard')).toHaveLength(2));
  await nextFrame();
  expect(button('Copied').query()).toBeNull();
});

test('"Copy all texts" leaves out what layers hide or a crop cuts off, also after the frame has changed', async () => {
  const { bridge, editor, store } = await openStage();
  store.edit(addBlurOverlay({ x: 0.333, y: 0.55, width: 0.25, height: 0.06 }, 1));
  store.edit(addShapeOverlay('numbered', { x: 0.28, y: 0.46, width: 0.02, height: 0.03 }, { renderScale: 1 }));
  store.edit(addShapeOverlay('rectangle', { x: 0.28, y: 0.36, width: 0.3, height: 0.04 }, { renderScale: 1 }));
  // Fills the rectangle, so that it covers the words below it and not just frames them.
  editor.updateLayer({
    kind: 'shape',
    id: store.getDocument().shapeOverlays[1]!.id,
    partial: { fillColor: '#000000' },
  });
  store.edit(addTextOverlay);
  const label = { text: 'High water at noon', fontSize: 32, positionX: 0.4, positionY: 0.48, backgroundEnabled: true };
  editor.updateLayer({ kind: 'text', id: store.getDocument().textOverlays[0]!.id, partial: label });
  editor.setCanvasCropRegion({ x: 0.25, y: 0, width: 0.75, height: 1 });
  // Changes the padding after the layers were placed, so the hidden areas must be found from the
  // new position of the picture.
  editor.changeSettings({ video: { ...store.getDocument().settings.video, padding: 300 } });
  await button('Select text').click();
  await button('Copy all texts').click();
  const [[text]] = bridge.callsOf('copyTextToClipboard') as [[string]];
  // The words of the text layer itself, "High water at noon", are also missing: what is copied
  // comes from the picture.
  expect(text).toBe('Invoice 2041\nSent to ada@example.com on 3 March\nCard\nSend reminder');
});

test('what a blur hides is never seen, however long its first drawing takes', async () => {
  const drawing = Promise.withResolvers<void>();
  // Holds back every message to a worker until the test resolves `drawing`, which delays the first
  // drawing of the blur for as long as needed.
  class BusyWorker extends Worker {
    override postMessage(message: unknown) {
      void drawing.promise.then(() => super.postMessage(message));
    }
  }
  vi.stubGlobal('Worker', BusyWorker);
  onTestFinished(() => void vi.unstubAllGlobals());
  const cardNumber = { x: 0.28, y: 0.55, width: 0.3, height: 0.05 };
  // The blur is added before the render, so there is no earlier moment in which the stage could
  // rightly show the area.
  await openStage(({ store }) => store.edit(addBlurOverlay(cardNumber, 1)));
  await expect.poll(() => document.querySelector<HTMLImageElement>('img[alt=Screenshot]')?.naturalWidth).toBe(1600);

  async function countColors(): Promise<number> {
    await nextFrame();
    const { data } = await photograph(document.querySelector('[data-layer-kind=blur]')!);
    // Reads the four bytes of a pixel as one number, so the size of the set is the number of
    // different colours.
    return new Set(new Uint32Array(data.buffer)).size;
  }
  // One single colour means that a plain cover hides the area. The screenshot has loaded by now,
  // so its text would add more colours.
  expect(await countColors()).toBe(1);
  drawing.resolve();
  await expect.poll(countColors).toBeGreaterThan(1);
});

test('a blur hides a picture that was there before it, and takes its presses', async () => {
  const { store, click } = await openStage();
  const square = { x: 0.2, y: 0.2, width: 0.4, height: 0.4 };
  const pictureOf = (color: string) => {
    const context = Object.assign(document.createElement('canvas'), { width: 9, height: 9 }).getContext('2d')!;
    context.fillStyle = color;
    context.fillRect(0, 0, 9, 9);
    return context.canvas.toDataURL();
  };
  store.edit(addImageOverlay(pictureOf('#00FF00'), square));
  store.edit(addBlurOverlay(square, 1));
  // Covers the left half of the blur, from 0.2 to 0.4, and was added after it, so it stays sharp
  // and blue. At 0.5 the green image shows through the blur.
  store.edit(addImageOverlay(pictureOf('#0000FF'), { ...square, width: 0.2 }));
  const readColors = async () => {
    const { data, width, height } = await photograph(document.querySelector('[data-capture-frame]')!);
    return [0.3, 0.5].map((x) => {
      // Index of the red byte of the pixel: whole rows first, then the column, with four bytes for
      // each pixel.
      const at = 4 * (Math.round(height * 0.4) * width + Math.round(width * x));
      return [...data.slice(at, at + 3)];
    });
  };
  await click([0.9, 0.9]);
  await expect.poll(readColors).toEqual([
    [0, 0, 255],
    [0, 255, 0],
  ]);
  const readPressed = async (...places: [number, number][]) => {
    const pressed = [];
    for (const place of places) {
      await click(place);
      pressed.push(store.getState().selectedLayers[0]?.kind);
    }
    return pressed;
  };
  expect(await readPressed([0.3, 0.4], [0.5, 0.4])).toEqual(['image', 'blur']);
  // Draws a shape on a blurred area. The shape must be selectable, even where the blur also hides an image.
  store.edit(addShapeOverlay('numbered', { x: 0.5, y: 0.45, width: 0.08, height: 0.1 }));
  // A strip from 0.2 to 0.25 over the blue image. The press at 0.22 now gives the blur, and the
  // one at 0.3 still the image.
  store.edit(addBlurOverlay({ ...square, width: 0.05 }, 1));
  expect(await readPressed([0.54, 0.5], [0.3, 0.4], [0.22, 0.4], [0.45, 0.3])).toEqual([
    'shape',
    'image',
    'blur',
    'blur',
  ]);
  for (const x of [0.75, 0.65])
    store.edit(addImageOverlay(pictureOf('#FF0000'), { x, y: 0.7, width: 0.2, height: 0.2 }));
  // Blurs the left edge of the second red image. Where both images overlap, at (0.8, 0.8), that
  // second image must still be the one selected, although part of it is hidden.
  store.edit(addBlurOverlay({ x: 0.65, y: 0.7, width: 0.03, height: 0.2 }, 1));
  await click([0.8, 0.8]);
  expect(store.getState().selectedLayers[0]?.id).toBe(store.getDocument().imageOverlays.at(-1)!.id);
});

test('a wallpaper stays until the next one can be shown', async () => {
  const { editor } = await openStage((each) =>
    each.changeSettings({ video: { ...each.store.getDocument().settings.video, padding: 50 } }),
  );
  // The colour must be a name: the "#" of a hex value would end this unescaped data URL.
  const pictureOf = (color: string) =>
    `data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9' fill='${color}' />`;
  const choose = (wallpaperUploadUrl: string) =>
    editor.changeSettings({ background: { ...editor.store.getDocument().settings.background, wallpaperUploadUrl } });
  // Lists the wallpapers that are really seen, meaning loaded and not hidden. One that is still
  // loading has a natural width of 0.
  const listShown = () =>
    [...document.querySelectorAll<HTMLImageElement>('[data-capture-frame] img:not([alt=Screenshot])')]
      .filter((image) => image.naturalWidth > 0 && image.checkVisibility({ visibilityProperty: true }))
      .map(({ src }) => src);
  const [first, next] = [pictureOf('red'), pictureOf('blue')];
  choose(first);
  await expect.poll(listShown).toEqual([first]);

  choose(next);
  // Looks at every frame until the change. In between, neither an empty background nor both
  // pictures at once is accepted.
  while (listShown()[0] !== next) {
    expect(listShown()).toEqual([first]);
    await nextFrame();
  }
});

test('a missing wallpaper with effects holds nothing up', async () => {
  const { editor } = await openStage();
  const { background } = editor.store.getDocument().settings;
  const effects = { blur: { enabled: true, amount: 50 } };
  // This wallpaper can't be loaded. The canvas must appear all the same, and nothing may stay
  // marked as busy.
  editor.changeSettings({ background: { ...background, wallpaperUploadUrl: '/gone.png', effects } });
  await expect.poll(() => document.querySelector('[data-capture-frame] canvas')).not.toBeNull();
  await expect.poll(() => document.querySelector('[aria-busy=true]')).toBeNull();
});

// Combines both positions of the stroke with the inset turned off (0) and an inset of 12.
test.each([
  ['outside', 0],
  ['outside', 12],
  ['inside', 0],
  ['inside', 12],
] as const)('no line runs between the frame and a stroke %s it, with a band of %d', async (position, band) => {
  // The picture, the inset and the ground are coloured so that a gap stands out. Outside, the
  // white picture and the white stroke form one area on black. Inside, the white stroke merges
  // with the white ground around a black picture.
  const [own, ground] = position === 'outside' ? ['white', '#000000'] : ['black', '#FFFFFF'];
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="500"><rect width="800" height="500" fill="${own}"/></svg>`;
  const pngPath = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  const frame = {
    ...{
      padding: 50.5,
      borderRadius: 60,
      inset: { enabled: band > 0, width: band, color: own === 'white' ? '#FFFFFF' : '#000000' },
    },
    stroke: { enabled: true, width: 20, color: '#FFFFFF', position },
  };
  await openStage(
    (editor) =>
      editor.changeSettings({
        video: { ...editor.store.getDocument().settings.video, ...frame, shadow: { enabled: false } },
        background: { ...editor.store.getDocument().settings.background, type: 'solid', color: ground! },
      }),
    { pngPath, pngDimensions: { width: 800, height: 500 } },
  );
  const findLines = async () => {
    const picture = await photograph(document.querySelector('[data-capture-frame]')!);
    // The comparison with 250 is evaluated first. The test therefore looks for light pixels if the
    // stroke is outside, and for dark ones if it is inside.
    return findBrokenRows(picture, (red) => red >= 250 === (position === 'outside'));
  };
  await expect.poll(() => document.querySelector<HTMLImageElement>('img[alt=Screenshot]')?.naturalWidth).toBe(800);
  await expect.poll(findLines).toEqual([]);
});
