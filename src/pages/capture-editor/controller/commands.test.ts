/*
 * Tests the editor's commands through its handle and its shortcuts, mostly by comparing the
 * document before and after. Each test gets a new editor with a measured stage. Unless a test
 * opens another one, the screenshot is 1000 by 500 pixels and starts without padding, so 0.1 is
 * 100 pixels across but 50 down. Edits replace the document, so a comparison by identity shows
 * that nothing was stored or that an undo went back exactly one step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Rectangle } from '#contracts/base/geometry';
import type { FrameAspectRatio } from '#contracts/project/project-settings';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { layoutMosaic } from '#render-model/overlays/blur-overlay-render';
import { layoutCaptureFrame, resolveVisibleSource } from '#render-model/screenshot/capture-frame-layout';
import { listShownTexts } from '../document/framing';
import { listLayers, refOf } from '../document/layers';
import { addBlurOverlay } from '../document/new-layers';
import { stackPictures } from '../document/picture-levels';
import { computeBalancedCrop } from '../source/source-analysis';
import { createMeasuredEditor, sampleLaunch } from '../testing/sample-launch';
import { beginFreehandStroke } from '../tools/freehand-stroke';
import type { CaptureEditorHandle } from './capture-editor-handle';
import { findShortcut } from './shortcuts';

// Without a factory, Vitest replaces the module's functions with empty mocks. The tests of balance
// set the result of the analysis themselves.
vi.mock('../source/source-analysis');
vi.mock('#page-services/diagnostics/analytics');

/**
 * Covers the pixels 100 to 300 across and 100 to 200 down on the sample screenshot.
 */
const box = { x: 0.1, y: 0.2, width: 0.2, height: 0.2 };
/**
 * Compares numbers to six decimals, because moving layers between canvases of different sizes
 * leaves rounding errors.
 */
const near = (record: object) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, expect.closeTo(value, 6)]));

/**
 * Replaced before each test. The functions in the tables below read it when they are called, not
 * when the table is built.
 */
let editor: CaptureEditorHandle;
const getDocument = () => editor.store.getDocument();

beforeEach(() => {
  // Comes before the editor is created, so timers that it starts are fake too. They fire only when
  // a test runs them.
  vi.useFakeTimers();
  editor = createMeasuredEditor();
});
afterEach(() => void vi.useRealTimers());

/** Presses keys, such as "Cmd+z", and returns whether the editor has handled them. */
function press(keys: string): boolean {
  const held = keys.split('+');
  const [metaKey, shiftKey, altKey] = ['Cmd', 'Shift', 'Alt'].map((name) => held.includes(name)) as [
    boolean,
    boolean,
    boolean,
  ];
  // Finds the command first and runs it after, so the result tells whether the keys have a command
  // now, not whether the document changed.
  const command = findShortcut(editor, { key: held.at(-1)!, code: '', metaKey, ctrlKey: false, shiftKey, altKey });
  command?.();
  return command !== null;
}

test.each([
  ['r', 'rectangle'],
  ['Shift+O', 'circle'],
  ['Shift+L', 'arrow'],
  ['Cmd+l', 'pointer'],
  ['Alt+l', 'pointer'],
  ['t', 'pointer'],
])('%s leaves the tool "%s" active', (keys, tool) => {
  press(keys);
  expect(editor.store.getState().activeTool).toBe(tool);
});

// The crop mode, the tool and the selection are set together, so that each Escape has to pick one
// of them. The blur also gives Delete and undo something to act on, which shows that it is the
// saving state that stops them.
test('Escape leaves the crop mode, then the tool, then the selection, and no key acts while saving', () => {
  editor.enterCropMode();
  editor.store.edit(addBlurOverlay(box));
  press('r');
  editor.view.update({ isSaving: true });
  expect([press('Escape'), press('Delete'), press('Cmd+z')]).toEqual([false, false, false]);
  editor.view.update({ isSaving: false });

  const stepBack = () => {
    const isTaken = press('Escape');
    const { activeTool, selectedLayers } = editor.store.getState();
    return [isTaken, editor.view.getState().cropMode, activeTool, selectedLayers.length];
  };
  // Each row holds whether Escape was handled, the crop mode, the tool and the number of selected
  // layers. The fourth Escape finds nothing left to leave and isn't handled.
  expect([stepBack(), stepBack(), stepBack(), stepBack()]).toEqual([
    [true, null, 'rectangle', 1],
    [true, null, 'pointer', 1],
    [true, null, 'pointer', 0],
    [false, null, 'pointer', 0],
  ]);
});

test('what was cut is pasted in its place as often as wanted', () => {
  // With nothing selected and nothing copied yet, neither key has a command.
  expect([press('Cmd+x'), press('Cmd+v')]).toEqual([false, false]);
  editor.addBlur(box);
  for (const keys of ['Cmd+x', 'Cmd+v', 'Cmd+v']) press(keys);
  expect(getDocument().blurOverlays).toMatchObject([box, box]);
  expect(editor.store.getState().selectedLayers).toEqual([{ kind: 'blur', id: getDocument().blurOverlays[1]!.id }]);
});

test('copies are pasted on the pixels that they came from after a crop, a new frame and a save', () => {
  const readLayers = () =>
    listLayers(getDocument()).map(({ data }) =>
      JSON.stringify(data, (name, value) => {
        // A copy gets its own id, so ids are left out to compare a copy with its original.
        if (name === 'id') return undefined;
        return typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value;
      }),
    );
  editor.addBlur(box);
  editor.addShape('arrow', box, { start: { x: 0.3, y: 0.2 }, end: { x: 0.1, y: 0.4 } });
  editor.selectTool('text');
  editor.addStroke(beginFreehandStroke(box, '#FF0000', editor.view.getState().metrics!).toDocument(0));
  editor.store.selectLayers(listLayers(getDocument()).map(refOf));
  press('Cmd+c');
  // Leaves 500 by 400 pixels of the screenshot. With 250 pixels of padding on each side, the
  // canvas becomes 1000 by 900, the size that is passed on for the first save.
  editor.setCropRegion({ x: 0.1, y: 0.1, width: 0.5, height: 0.8 });
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 250 } });
  const followed = readLayers();
  press('Cmd+v');
  // Each layer is followed by its copy in the list, and both have the same values.
  expect(readLayers()).toEqual(followed.flatMap((layer) => [layer, layer]));

  editor.flatten(getDocument(), { width: 1000, height: 900 });
  press('Cmd+v');
  // Flattening has removed the layers from the document, so only the pasted copies are listed.
  // They must lie where the layers were before the save.
  expect(readLayers()).toEqual(followed);

  const [blur] = getDocument().blurOverlays;
  editor.setCanvasCropRegion({ x: 0.2, y: 0, width: 0.5, height: 1 });
  editor.flatten(getDocument(), { width: 500, height: 900 });
  press('Cmd+v');
  // The blur was at 0.25 with a width of 0.2. On the canvas that was cut to its columns 0.2 to
  // 0.7, this gives x = 0.05 / 0.5 = 0.1 and a width of 0.4.
  expect(getDocument().blurOverlays[0]).toMatchObject(near({ x: (blur!.x - 0.2) / 0.5, width: blur!.width / 0.5 }));
});

test('copies lie over each other as the copied layers do', () => {
  editor.addBlur(box);
  editor.addPicture({ src: 'data:,', width: 100, height: 100 }, box);
  editor.store.selectLayers(listLayers(getDocument()).map(refOf));
  press('Cmd+c');
  press('Cmd+v');
  // Counts pictures and blurs on each level from the bottom. The copied blur shares a level with
  // the first picture, and the copied picture lies above both.
  expect(stackPictures(getDocument()).map(({ images, blurs }) => [images.length, blurs.length])).toEqual([
    [0, 1],
    [1, 1],
    [1, 0],
  ]);
});

test('copies whose pixels were all cropped away are pasted where they show, in one undo step', () => {
  editor.addBlur(box);
  editor.addShape('line', box, { start: { x: 0.1, y: 0.2 }, end: { x: 0.2, y: 0.4 } });
  editor.selectTool('text');
  editor.store.selectLayers(listLayers(getDocument()).map(refOf));
  press('Cmd+x');
  // Keeps the columns from 600 on, while the cut layers came from 100 to 300. The copies move to
  // the left edge and keep their size in pixels: the blur's 200 of now 400 pixels are 0.5, the
  // line's 100 are 0.25.
  editor.setCropRegion({ x: 0.6, y: 0, width: 0.4, height: 1 });
  const before = getDocument();
  press('Cmd+v');
  expect(getDocument()).toMatchObject({
    blurOverlays: [near({ x: 0, y: 0.2, width: 0.5, height: 0.2 })],
    shapeOverlays: [near({ startX: 0, endX: 0.25 })],
  });
  expect(listShownTexts(getDocument())).toHaveLength(1);
  press('Cmd+z');
  expect(getDocument()).toBe(before);
});

test('copies that the canvas crop would hide are pasted inside it, as far from each other as they were', () => {
  editor.addBlur(box);
  editor.addBlur({ ...box, x: 0.25 });
  editor.store.selectLayers(listLayers(getDocument()).map(refOf));
  press('Cmd+c');
  editor.setCanvasCropRegion({ x: 0.5, y: 0.1, width: 0.5, height: 0.9 });
  press('Cmd+v');
  // The originals stay outside the crop. Both copies move right by 0.4, just enough for the left
  // one to reach the crop's edge, so they remain 0.15 apart.
  expect(getDocument().blurOverlays.map(({ x, y }) => [x, y])).toEqual([
    [box.x, box.y],
    [0.25, box.y],
    [0.5, box.y],
    [0.65, box.y],
  ]);
});

// Plain arrow keys move, Cmd resizes a rectangle or moves an arrow's end, and Alt does nothing.
// Steps are pixels of the screenshot: ten down are 10 / 500 = 0.02, ten across are 10 / 1000 =
// 0.01.
test.each([
  ['rectangle', 'Shift+ArrowDown', { y: 0.22 }],
  ['rectangle', 'Cmd+Shift+ArrowRight', { x: 0.1, width: 0.21 }],
  ['rectangle', 'Alt+ArrowRight', { x: 0.1 }],
  ['arrow', 'ArrowRight', { startX: 0.301, endX: 0.101 }],
  ['arrow', 'Cmd+ArrowRight', { startX: 0.3, endX: 0.101 }],
  ['arrow', 'Cmd+ArrowUp', { endX: 0.1, endY: 0.2 }],
] as const)('a %s follows %s', (kind, keys, result) => {
  // The arrow points to the left, so its end is not its right edge. A resize that moved the right
  // edge would change the start instead and fail here.
  editor.addShape(kind, box, kind === 'arrow' ? { start: { x: 0.3, y: 0.2 }, end: { x: 0.1, y: 0.2 } } : {});
  press(keys);
  expect(getDocument().shapeOverlays[0]).toMatchObject(near(result));
});

// Both ways ask for 0.2, by keys as 20 times 10 pixels. The line ends at 0.9, so the whole group
// may move by only 0.1. If each layer stopped by itself, the blur would go on to 0.3.
test.each([
  ['dragged', () => editor.dragLayerGroupBy({ x: 0.2, y: 0 })],
  ['moved by keys', () => Array.from({ length: 20 }, () => press('Shift+ArrowRight'))],
])('a group that is %s stops as a whole at the edge, in one undo step', (_, move) => {
  editor.addBlur(box);
  editor.addShape('line', box, { start: { x: 0.5, y: 0.2 }, end: { x: 0.9, y: 0.4 } });
  editor.selectTool('text');
  editor.store.selectLayers(listLayers(getDocument()).map(refOf));
  const before = getDocument();
  move();
  expect(getDocument()).toMatchObject({
    blurOverlays: [near({ x: 0.2 })],
    shapeOverlays: [near({ startX: 0.6, endX: 1 })],
    textOverlays: [near({ positionX: 0.6 })],
  });
  press('Cmd+z');
  expect(getDocument()).toBe(before);
});

test('what changes nothing is nothing to undo or to save', () => {
  editor.addBlur(box);
  editor.addShape('arrow', box, { start: { x: 0.37, y: 0.2 }, end: { x: 0.1, y: 0.4 } });
  editor.selectTool('text');
  for (const layer of listLayers(getDocument())) {
    editor.store.selectLayers([refOf(layer)]);
    for (const position of ['start', 'end'] as const) {
      editor.alignSelectedLayers('horizontal', position);
      const { data, historyPast } = editor.store.getState();
      // Closes the undo step of the first alignment. Otherwise a needless second edit could join
      // that step and leave the history as it was.
      editor.store.endStep();
      editor.alignSelectedLayers('horizontal', position);
      if (layer.kind !== 'text') press(position === 'start' ? 'ArrowLeft' : 'ArrowRight');
      editor.changeGlobalColor(data.globalColor);
      // A new object with equal values must count as no change, so settings have to be compared by
      // value.
      editor.changeSettings({ video: { ...data.settings.video } });
      expect(getDocument()).toBe(data);
      expect(editor.store.getState().historyPast).toEqual(historyPast);
    }
  }
});

test('layers move with the screenshot when the padding changes', () => {
  editor.addBlur(box);
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 250 } });
  // The blur's left edge at pixel 100 is now behind 250 pixels of padding on a canvas of 1500 by
  // 1000. Its size in pixels stays the same.
  expect(getDocument().blurOverlays[0]).toMatchObject(near({ x: 350 / 1500, y: 0.35, width: 200 / 1500, height: 0.1 }));
});

// An aligned direction has no position of its own, hence the undefined values. The other direction
// follows the screenshot's pixels once the text was dragged. In the last row it never was, so it
// stays at 0.5; following the pixels would have given 750 / 1300.
test.each<[string, () => void, object]>([
  [
    'put by hand and centred across goes with its row',
    () => {
      editor.dragLayerGroupBy({ x: 0.1, y: -0.3 });
      editor.alignSelectedLayers('horizontal', 'center');
    },
    // After crop and padding, the text is still 100 pixels below the screenshot's top edge.
    { positionX: undefined, positionY: expect.closeTo(350 / 750) },
  ],
  [
    'put by hand and aligned at the top goes with its column',
    () => {
      editor.dragLayerGroupBy({ x: 0.1, y: -0.3 });
      editor.alignSelectedLayers('vertical', 'start');
    },
    { positionX: expect.closeTo(850 / 1300), positionY: undefined },
  ],
  [
    'centred across and then moved down goes with its row',
    () => {
      editor.alignSelectedLayers('horizontal', 'center');
      editor.dragLayerGroupBy({ x: 0, y: -0.3 });
    },
    { positionX: undefined, positionY: expect.closeTo(350 / 750) },
  ],
  [
    'aligned at the top since it was added stays in the middle',
    () => editor.alignSelectedLayers('vertical', 'start'),
    { positionX: 0.5, positionY: undefined },
  ],
])('a text that was %s when the screenshot is cropped and framed', (_, place, expected) => {
  editor.selectTool('text');
  place();
  editor.setCropRegion({ x: 0, y: 0, width: 0.8, height: 0.5 });
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 250 } });
  const { positionX, positionY } = getDocument().textOverlays[0]!;
  // Also fails if an aligned direction has got a number, since undefined only equals a missing or
  // undefined value.
  expect({ positionX, positionY }).toEqual(expected);
  expect(listShownTexts(getDocument())).toHaveLength(1);
});

test('a text that is centred across goes with its row when that is cropped away', () => {
  editor.selectTool('text');
  // Puts the text at 0.8 of the height, which is pixel 400. The crop keeps the upper 250 pixels.
  editor.dragLayerGroupBy({ x: 0, y: 0.3 });
  editor.alignSelectedLayers('horizontal', 'center');
  editor.setCropRegion({ x: 0, y: 0, width: 1, height: 0.5 });
  expect(listShownTexts(getDocument())).toEqual([]);
});

// Edges of the canvas crop within the screenshot are kept by pixel, edges in the margin by their
// share of it. With a padding of 250, the left edge is at (250 + 200) / 1500 = 0.3, and the upper
// one at half the margin, 125 / 1000.
test('a crop of the canvas cuts off the same pixels and as much of the margin after a change of padding and crop', () => {
  const setPadding = (padding: number) =>
    editor.changeSettings({ video: { ...getDocument().settings.video, padding } });
  const cropOfCanvas = () => getDocument().canvasCropRegion;
  setPadding(100);
  // Crops the canvas to the screenshot's columns 200 to 800 and half of the upper margin.
  editor.setCanvasCropRegion({ x: 0.25, y: 50 / 700, width: 0.5, height: 650 / 700 });
  const drawn = cropOfCanvas();
  setPadding(250);
  expect(cropOfCanvas()).toMatchObject(near({ x: 0.3, y: 0.125, width: 0.4, height: 0.875 }));
  editor.setCropRegion({ x: 0.1, y: 0, width: 0.9, height: 1 });
  expect(cropOfCanvas()).toMatchObject(near({ x: 350 / 1400, y: 0.125, width: 600 / 1400, height: 0.875 }));
  // Crops away everything that the canvas crop keeps. The whole canvas must then be shown.
  editor.setCropRegion({ x: 0.9, y: 0, width: 0.1, height: 1 });
  expect(cropOfCanvas()).toMatchObject(FULL_CROP_REGION);
  setPadding(0);
  editor.setCropRegion(null);
  setPadding(100);
  // The crop that was drawn comes back exactly, although the canvas crop was the full canvas in
  // between. So what was drawn must outlive the changes that hide it.
  expect(cropOfCanvas()).toEqual(drawn);
});

// The screenshot is cropped to its columns 200 to 700 when the canvas crop is drawn. Edges on or
// within a pixel of the screenshot's sides stay with those sides when it grows. In the last row,
// canvas pixel 200 is screenshot pixel 300, which later lies at 400 of 1200.
test.each([
  ['along the screenshot', { x: 100 / 700, width: 500 / 700 }, { x: 100 / 1200, width: 1000 / 1200 }],
  ['a hair inside it', { x: 101 / 700, width: 498 / 700 }, { x: 101 / 1200, width: 998 / 1200 }],
  ['through it', { x: 200 / 700, width: 300 / 700 }, { x: 400 / 1200, width: 300 / 1200 }],
])('a crop of the canvas that was drawn %s goes with the crop of the screenshot', (_, drawn, moved) => {
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 100 } });
  editor.setCropRegion({ x: 0.2, y: 0, width: 0.5, height: 1 });
  editor.setCanvasCropRegion({ y: 0, height: 1, ...drawn });
  editor.setCropRegion(null);
  expect(getDocument().canvasCropRegion).toMatchObject(near(moved));
});

test('looking at a crop of the canvas is no edit, also where other padding has put it between pixels', () => {
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 100 } });
  editor.setCanvasCropRegion({ x: 0, y: 0.03, width: 1, height: 0.9 });
  // The crop's upper edge was 21 pixels into a margin of 100. In a margin of 65 that is 13.65
  // pixels, which entering and leaving the crop mode must not round in the document.
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 65 } });
  const before = getDocument();
  editor.enterCropMode('canvas');
  editor.exitCropMode();
  expect(getDocument()).toBe(before);
});

test('another ratio removes the crop of the canvas in the same undo step, one of the same shape does not', () => {
  const setRatio = (aspectRatio: FrameAspectRatio) => {
    // Twice as wide as high, like the sample screenshot, so switching to "custom" changes the
    // canvas size but not its shape.
    const size = { customCanvasWidth: 2000, customCanvasHeight: 1000 };
    editor.changeSettings({ video: { ...getDocument().settings.video, ...size, aspectRatio } });
  };
  const crop = { x: 0.25, y: 0, width: 0.5, height: 1 };
  editor.setCanvasCropRegion(crop);
  setRatio('custom');
  expect(getDocument().canvasCropRegion).toEqual(crop);
  // Separates the two changes of ratio, so that the undo below takes back only the second one.
  editor.store.endStep();
  const before = getDocument();
  setRatio('9:16');
  expect(getDocument().canvasCropRegion).toBeNull();
  press('Cmd+z');
  expect(getDocument()).toBe(before);
});

test('a crop leaves the layers on the pixels that they hide, also when it is undone or taken back', () => {
  editor.addBlur(box);
  const before = getDocument();
  editor.setCropRegion({ x: 0.1, y: 0, width: 0.5, height: 0.8 });
  // The crop starts at pixel 100 and is 500 by 400 pixels large. The blur's 200 by 100 pixels thus
  // begin at its left edge and make up 0.4 by 0.25 of it.
  expect(getDocument().blurOverlays[0]).toMatchObject(near({ x: 0, y: 0.25, width: 0.4, height: 0.25 }));
  press('Cmd+z');
  expect(getDocument()).toBe(before);
  press('Cmd+y');
  editor.setCropRegion(null);
  expect(getDocument().blurOverlays[0]).toMatchObject(near(box));
});

test('a blur on a small screenshot, which the stage enlarges, has no smaller cells in the file', () => {
  editor = createMeasuredEditor(sampleLaunch({ pngDimensions: { width: 320, height: 200 } }));
  editor.addBlur({ x: 0, y: 0, width: 1, height: 1 });
  const cells = layoutMosaic(getDocument().blurOverlays[0]!, { width: 320, height: 200 }, true);
  // The blur covers the whole screenshot, so 40 columns on 320 pixels and 25 rows on 200 mean
  // cells of 8 by 8 pixels in the file.
  expect(cells).toMatchObject({ columns: 40, rows: 25 });
});

test('a pen stroke stays as thick as it was against the screenshot when crop and padding change', () => {
  // The stroke is stored with the size that it was drawn for. The ratio of the canvas to that size
  // is its scale, so the stored size must change along with the canvas to keep the thickness.
  const thicknessOf = () => {
    const canvas = layoutCaptureFrame(getDocument().settings, resolveVisibleSource(getDocument()));
    const { sourceWidth, sourceHeight } = getDocument().annotations[0]!.data;
    return Math.min(canvas.width / sourceWidth!, canvas.height / sourceHeight!);
  };
  const { metrics } = editor.view.getState();
  editor.addStroke(beginFreehandStroke({ x: 0.2, y: 0.2 }, '#FF0000', metrics!).toDocument(0));
  const before = thicknessOf();
  editor.setCropRegion({ x: 0.1, y: 0, width: 0.5, height: 0.8 });
  expect(thicknessOf()).toBeCloseTo(before);
  editor.changeSettings({ video: { ...getDocument().settings.video, padding: 250 } });
  expect(thicknessOf()).toBeCloseTo(before);
});

test('a text goes with the part of the screenshot that is cropped away, but not with the padding', () => {
  const setPadding = (padding: number) =>
    editor.changeSettings({ video: { ...getDocument().settings.video, padding } });
  setPadding(250);
  editor.selectTool('text');
  // Asks for more than there is room for, so the text stops at the canvas edge, in the padding.
  // The second text stays in the middle, at pixel 500 of the screenshot.
  editor.dragLayerGroupBy({ x: -1, y: 0 });
  editor.selectTool('text');
  setPadding(0);
  editor.setCropRegion({ x: 0.6, y: 0, width: 0.4, height: 1 });
  const [inPadding, onScreenshot] = getDocument().textOverlays;
  expect(listShownTexts(getDocument())).toEqual([inPadding]);
  editor.setCropRegion({ x: 0, y: 0, width: 0.6, height: 1 });
  // Compared by id, because the new crop may change the positions of the texts. The columns 0 to
  // 600 include pixel 500 again, so the second text comes back.
  expect(listShownTexts(getDocument()).map(({ id }) => id)).toEqual([inPadding!.id, onScreenshot!.id]);
});

test('a picture is fitted into the drawn box without distortion', () => {
  editor.addPicture({ src: 'data:,', width: 100, height: 100 }, box);
  // The box is 200 by 100 pixels, so the square picture gets 100 by 100 and is centred across,
  // from pixel 150 on.
  expect(getDocument().imageOverlays[0]).toMatchObject(near({ x: 0.15, y: 0.2, width: 0.1, height: 0.2 }));
});

/**
 * In pixels of the PNG, as the analysis returns it. The document stores the same crop as
 * fractions.
 */
const balanced = { x: 100, y: 50, width: 500, height: 250 };

test.each([
  ['takes the crop', balanced, () => {}, true, { x: 0.1, y: 0.1, width: 0.5, height: 0.5 }],
  ['goes off when there is none', null, () => {}, false, null],
  ['yields to a crop made meanwhile', balanced, () => editor.setCropRegion(box), false, box],
  ['is ignored when it was undone meanwhile', balanced, () => editor.store.undo(), false, null],
])('balance %s', async (_, found, meanwhile, isOn, crop) => {
  vi.mocked(computeBalancedCrop).mockResolvedValue(found as Rectangle | null);
  // Not awaited yet, so that the next call happens while the analysis is still pending. A result
  // that arrives after a crop by hand or an undo must not overwrite it.
  const analysis = editor.setBalance(true);
  meanwhile();
  await analysis;
  vi.runAllTimers();
  expect([getDocument().settings.video.balance?.enabled, getDocument().cropRegion ?? null]).toEqual([isOn, crop]);
});

test('balance and its crop come and go together, with the layers on their pixels', async () => {
  vi.mocked(computeBalancedCrop).mockResolvedValue(balanced);
  editor.addBlur(box);
  const before = getDocument();
  await editor.setBalance(true);
  // The balanced crop starts at pixel 100 across and 50 down. The blur is therefore 50 of 250
  // pixels below its top, which is 0.2.
  expect(getDocument().blurOverlays[0]).toMatchObject(near({ x: 0, y: 0.2, width: 0.4, height: 0.4 }));
  await editor.setBalance(false);
  expect(getDocument()).toMatchObject({ cropRegion: null, blurOverlays: [near(box)] });
  // The first undo brings back the balanced crop, the second the document before it. Switching on,
  // with the crop and the moved layers, is thus a single step.
  press('Cmd+z');
  expect(getDocument().cropRegionSource).toBe('balance');
  press('Cmd+z');
  expect(getDocument()).toBe(before);
});

test('arrow keys move the open crop by pixels of the PNG, and a move that changes nothing is not stored', () => {
  editor.enterCropMode();
  press('ArrowRight');
  expect(editor.store.getState().historyPast).toEqual([]);
  press('Cmd+Shift+ArrowLeft');
  press('ArrowRight');
  // The full crop has no room to move right. Cmd with Shift first narrows it by ten pixels to
  // 0.99, and then it can move by one pixel, to 0.001.
  expect(getDocument().cropRegion).toEqual(near({ x: 0.001, y: 0, width: 0.99, height: 1 }));
});
