/*
 * Describes pictures of the screenshot editor in named states, each with a window size and a
 * function that returns the page to render. Except for the picture without a screenshot, they
 * share one path: a sample is opened, framed, given layers and then put into the wanted state
 * through the editor's own commands, before the page is rendered. Some pictures also name elements
 * to hover over or press. The steps build on each other, as the layers are placed on the framed
 * canvas and the last step selects among them.
 */
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { CaptureEditorPage } from './capture-editor-root';
import type { CaptureEditorHandle } from './controller/capture-editor-handle';
import { type CaptureLayerKind, listLayers, refOf } from './document/layers';
import { addAnnotation, addBlurOverlay, addShapeOverlay, addTextOverlay } from './document/new-layers';
import { buildLineShapeRecord } from './geometry/line-geometry';
import type { CaptureSession } from './session/capture-session';
import { openSample } from './testing/open-sample';
import { beginFreehandStroke } from './tools/freehand-stroke';

const WINDOW = { width: 1600, height: 1000 };
/**
 * The page isn't rendered yet when the layers are added, so the line and the pen stroke get this
 * fixed size instead of a measured one.
 */
const SHOWN = { width: 888, height: 600 };

/**
 * Must run before the layers are added. Their coordinates are fractions of the canvas with its
 * padding, and a later change of padding would move them along with the screenshot.
 */
function frame({ store, changeSettings }: CaptureEditorHandle): void {
  const { video, background } = store.getDocument().settings;
  changeSettings({
    video: { ...video, padding: 120, borderRadius: 24, shadow: { ...video.shadow, enabled: true } },
    background: { ...background, wallpaperId: 'custom-1' },
  });
}

function annotate({ store, updateLayer }: CaptureEditorHandle): void {
  store.edit(addBlurOverlay({ x: 0.355, y: 0.545, width: 0.2, height: 0.042 }));
  store.edit(addShapeOverlay('rectangle', { x: 0.705, y: 0.735, width: 0.2, height: 0.095 }));
  store.edit(addShapeOverlay('circle', { x: 0.075, y: 0.3, width: 0.13, height: 0.07 }));
  const curve = { start: { x: 0.52, y: 0.7 }, end: { x: 0.69, y: 0.79 }, control: { x: 0.56, y: 0.82 } };
  // The bend is split off because the arrow is added without it. Adding a layer selects it, so the
  // next update finds the new arrow as the first selected layer and gives it the bend.
  const { curveX, curveY, ...arrow } = buildLineShapeRecord({ ...curve, mode: 'smooth' }, SHOWN);
  store.edit(addShapeOverlay('arrow', arrow));
  updateLayer({ kind: 'shape', id: store.getState().selectedLayers[0]!.id, partial: { curveX, curveY } });
  for (const y of [0.383, 0.463]) store.edit(addShapeOverlay('numbered', { x: 0.84, y, width: 0.029, height: 0.043 }));

  const stroke = beginFreehandStroke({ x: 0.29, y: 0.305 }, '#0090FF', SHOWN);
  // Draws a wavy line to the right: x runs from 0.29 to 0.578 in 60 steps, while y swings by at
  // most 0.005 around 0.305.
  for (let step = 1; step <= 60; step++) {
    stroke.setTarget({ x: 0.29 + step * 0.0048, y: 0.305 + 0.005 * Math.sin(step / 3) });
    stroke.advance(step * 16);
  }
  store.edit(addAnnotation(stroke.toDocument(1000)));

  // Passed without a call, unlike the other additions: it takes no box and is itself the edit.
  store.edit(addTextOverlay);
  const text = { text: 'Then press this', positionX: 0.46, positionY: 0.66, color: '#FFFFFF', backgroundEnabled: true };
  updateLayer({ kind: 'text', id: store.getState().selectedLayers[0]!.id, partial: text });
  // The text is still selected here. Pictures that need a selection make their own afterwards.
  store.selectLayers([]);
}

/**
 * Matches a layer's kind or, for shapes, the kind in its data. So "arrow" selects the arrow but
 * not the rectangle, circle or numbered shapes.
 */
const select = ({ store }: CaptureEditorHandle, wanted: CaptureLayerKind | 'arrow' | 'rectangle') =>
  store.selectLayers(
    listLayers(store.getDocument())
      .filter(({ kind, data }) => kind === wanted || (kind === 'shape' && data.kind === wanted))
      .map(refOf),
  );

const editorPicture = (
  prepare: (editor: CaptureEditorHandle, session: CaptureSession) => void,
  actions: Partial<Picture> = {},
): Picture => ({
  ...WINDOW,
  waitMs: 700,
  ...actions,
  async show() {
    const { session } = await openSample();
    frame(session.editor);
    annotate(session.editor);
    prepare(session.editor, session);
    return <CaptureEditorPage launching={Promise.resolve(session)} />;
  },
});

export default {
  annotated: editorPicture(() => {}, { hover: '[aria-label="Select text"]' }),
  'arrow-selected': editorPicture((editor) => select(editor, 'arrow'), { press: '[aria-label="Choose Line tool"]' }),
  'blur-selected': editorPicture((editor) => select(editor, 'blur')),
  'all-selected': editorPicture(({ store }) => store.selectLayers(listLayers(store.getDocument()).map(refOf))),
  'text-editing': editorPicture(() => {}, { doublePress: '[aria-label="Text layer"][data-layer-id]' }),
  'global-color': editorPicture((editor) => editor.toggleColorPanel()),
  'panel-text': editorPicture((editor) => {
    // The selection has to come first, since the width is set on the selected layers.
    select(editor, 'text');
    editor.updateSelectedLayers('text', { width: 520 });
    editor.store.setActiveCategory('layout');
  }),
  'panel-shape': editorPicture((editor) => select(editor, 'rectangle'), { press: '[aria-label^="Stroke color"]' }),
  'panel-annotation': editorPicture((editor) => select(editor, 'annotation'), { press: '[aria-label^="Ink color"]' }),
  'panel-export': editorPicture(() => {}, { press: ['[aria-label="Presets"]', '[aria-label="Export settings"]'] }),
  'panel-preset': editorPicture(() => {}, {
    press: ['[aria-label="Presets"]', 'text="Register Current Preset"', '[aria-label="Preset settings"]'],
  }),
  'panel-menu': editorPicture(() => {}, { press: ['header [aria-haspopup="menu"]', 'text="File"'] }),
  'crop-screenshot': editorPicture((editor) => {
    editor.setCropRegion({ x: 0.22, y: 0.08, width: 0.76, height: 0.84 });
    editor.enterCropMode('screenshot');
  }),
  'crop-canvas': editorPicture((editor) => {
    editor.setCanvasCropRegion({ x: 0, y: 0, width: 0.7, height: 0.68 });
    editor.enterCropMode('canvas');
  }),
  'canvas-cropped': editorPicture((editor) => editor.setCanvasCropRegion({ x: 0, y: 0, width: 0.7, height: 0.68 })),
  'select-text': editorPicture(() => {}, { press: ['[aria-label="Select text"]', 'text="Tide"'] }),
  'save-failed': editorPicture((_, { dialogs }) => dialogs.update({ dialog: { kind: 'save-failed' } })),
  'no-screenshot': {
    ...WINDOW,
    show() {
      const launching = Promise.reject(new Error('No pending screenshot to edit.'));
      // Marks the rejection as handled, so that it isn't reported before the page listens to it.
      // The page still gets the rejected promise itself.
      launching.catch(() => {});
      return <CaptureEditorPage launching={launching} />;
    },
  },
} satisfies Pictures;
