/*
 * Defines the gallery pictures of the inspector. `sidebars` creates a separate editor for each
 * stage, prepares it with `everyBlock`, applies the stage and draws the resulting sidebars next to
 * each other. The pictures made with `page` show the whole editor instead and reach their state by
 * pressing controls. The small stage builders pick an item that `everyBlock` or the sample
 * provides, change it and select it, so they depend on that preparation.
 */
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { type EditorActions, getActions } from '../actions/editor-actions';
import { createEditor, type Editor } from '../editor/editor';
import { ContextualSidebar } from '../inspector/contextual-sidebar';
import { afterEveryBlock, everyBlock, firstCardText, page, segmentId } from './editor-page';
import { createSampleRecording } from './sample-recording';

/**
 * Has no session parameter, because the sidebars are drawn from an editor alone.
 */
type Stage = (editor: Editor, actions: EditorActions) => void;

const SIDEBAR_PX = 300;
/**
 * Stands in for the subtitle presets: the list is empty, and saving or removing does nothing.
 */
const NO_PRESETS = { presets: [], save() {}, remove() {} };

/** Picture of several right sidebars side by side, one for each state. */
const sidebars = (stages: Stage[], picture: Partial<Picture> = {}): Picture => ({
  width: stages.length * (SIDEBAR_PX + 1),
  height: 900,
  waitMs: 500,
  ...picture,
  // The width allows 301 pixels for each stage. Five stages give 1505, which holds five columns of
  // 300 and the four gaps of 1 between them.
  async show() {
    installFakePageBridge({ getAppPreferences: () => DEFAULT_APP_PREFERENCES, transcriptInstalled: () => false });
    // Created once and shared by all columns. The camera is included because the camera stages
    // need camera segments.
    const recording = await createSampleRecording(true);
    const columns = stages.map((stage, key) => {
      const editor = createEditor();
      // Copies the recording into a new object with a source path, so the shared one isn't
      // changed.
      editor.edit(() => ({ ...recording, videoSourcePaths: ['/screen.mp4'] }));
      // Runs before the stage, since it ends by clearing the selection that decides what the
      // sidebar shows.
      everyBlock(editor, getActions(editor));
      stage(editor, getActions(editor));
      return { editor, key };
    });
    return (
      <div style={{ display: 'flex', gap: 1, height: '100vh', background: '#333333' }}>
        {columns.map(({ editor, key }) => (
          <div key={key} style={{ width: SIDEBAR_PX, paddingTop: 12, background: 'var(--surface-sidebar)' }}>
            <ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />
          </div>
        ))}
      </div>
    );
  },
});

const zoom =
  (patch: Parameters<EditorActions['zooms']['update']>[1]): Stage =>
  (editor, { zooms }) => {
    // Takes the first zoom, so the sample must have at least one after the suggestions were
    // applied.
    const { id } = editor.getDocument().zoomPoints[0]!;
    zooms.update(id, patch);
    zooms.select(id);
  };

const camera =
  (patch: Parameters<EditorActions['camera']['updateSettings']>[1]): Stage =>
  (editor, { camera }) => {
    // Takes the second camera segment, so the sample needs at least two.
    const { id } = editor.getDocument().cameraSegments[1]!;
    camera.updateSettings(id, patch);
    camera.select(id);
  };

/**
 * The kind also forms the name of the list: "blur" reads `blurOverlays`. Its first item exists
 * because `everyBlock` adds one overlay of each kind.
 */
const overlay =
  (kind: 'text' | 'image' | 'blur'): Stage =>
  (editor, { overlays }) =>
    overlays[kind].openSettings(editor.getDocument()[`${kind}Overlays`][0]!.id);

const cardId = (editor: Editor) => editor.getDocument().fillerBlocks[0]!.id;
const card: Stage = (editor, { cards }) => cards.select(cardId(editor));
const cardText: Stage = (editor, { cards }) => {
  // The spread passes the card's id and the layer's id as the first two arguments, here and in the
  // update below.
  cards.selectLayer(...firstCardText(editor));
  cards.updateLayer(...firstCardText(editor), { animation: 'stagger', width: 640 });
};

/**
 * For "Mouse" this gives `nav button[aria-label="Mouse"]`, which matches only buttons inside the
 * navigation.
 */
const category = (name: string) => `nav button[aria-label="${name}"]`;
/**
 * The steps build on each other: the category, the button for registering, the settings button,
 * then the tab. The last selector is limited to the dialog, so a button with the same name
 * elsewhere on the page doesn't match. The wait of 500 replaces the default of 3000 in `page`.
 */
const presetTab = (name: string) =>
  page(everyBlock, {
    waitMs: 500,
    press: [
      category('Presets'),
      'text="Register Current Preset"',
      'role=button[name="Preset settings"]',
      `role=dialog >> role=button[name="${name}"]`,
    ],
  });

/**
 * Each key names one picture. In the side-by-side pictures, the order of the stages is the order
 * of the columns from left to right.
 */
export default {
  tracks: sidebars([
    () => {},
    (editor, { segments }) => {
      segments.setPadding(segmentId(editor, 0), 120);
      segments.select(segmentId(editor, 0));
    },
    (editor, { segments }) =>
      segments.requestTrim({
        segmentId: segmentId(editor, 0),
        side: 'end',
        baselineStartTime: 0,
        baselineEndTime: 18,
        draftStartTime: 0,
        draftEndTime: 12.4,
      }),
    (editor, { audio }) => {
      // Passes the id of a video segment, which the audio row uses while it shows the video's own
      // sound. The settings update below takes no id, so the selection is made first.
      audio.select(segmentId(editor, 0));
      audio.updateSettings({ fadeOutEnabled: true, audioDelay: 0.12 });
    },
    (_editor, { crop }) => crop.toggle(),
  ]),
  'zoom-and-camera': sidebars([
    (editor, { zooms }) => {
      // Takes the last zoom, unlike the `zoom` helper, which takes the first.
      const { id } = editor.getDocument().zoomPoints.at(-1)!;
      zooms.update(id, { snapToVideoEdge: true, animationDuration: 0.6, endTime: 45 });
      zooms.select(id);
    },
    zoom({ mode: 'manual', zoomPositionMode: 'video-based', centerX: 0.7, centerY: 0.4 }),
    zoom({ mode: 'manual', zoomPositionMode: 'precise', zoomLevel: 2 }),
    camera({ horizontalAlignment: 'left' }),
    camera({ positionMode: 'screen' }),
  ]),
  'overlays-and-cards': sidebars([
    overlay('text'),
    overlay('image'),
    overlay('blur'),
    card,
    cardText,
    (editor, { cards }) => cards.addLayer(cardId(editor), 'image'),
  ]),
  'card-background': page(afterEveryBlock(card), { press: ['role=button[name=/^Background:/]', 'text="Gradient"'] }),
  'card-add-layer': page(afterEveryBlock(card), { press: 'role=button[name="Add Block Layer"]' }),
  'card-animation': page(afterEveryBlock(cardText), { press: 'role=button[name="Open animation settings"]' }),
  mouse: page(everyBlock, { press: [category('Mouse'), 'text="Cursor Sway"', 'text="Hide Cursor When Idle"'] }),
  layout: page(everyBlock, { press: category('Layout') }),
  presets: page(everyBlock, { press: [category('Presets'), 'text="Register Current Preset"'] }),
  'preset-background': presetTab('Background'),
  'preset-camera': presetTab('Camera'),
  'preset-zoom': presetTab('Zoom'),
} satisfies Pictures;
