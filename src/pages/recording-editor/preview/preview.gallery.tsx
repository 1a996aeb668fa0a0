/*
 * Defines the preview's gallery pictures. Each has a function that builds an editor in one state
 * and returns the element that shows it. Most go through `picture`, which lays pieces of project
 * state over the sample project, seeks to two seconds and then lets the entry arrange selection,
 * view or playback. That order matters, because an arrangement such as `showCard` replaces the
 * time set by the seek. `empty` and `opening` start from a bare editor instead, so no sample video
 * is encoded for them.
 */
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { DEFAULT_TEXT_OVERLAY } from '#render-model/text/text-overlay-style';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { getActions } from '../actions/editor-actions';
import {
  DEFAULT_FILLER_BLOCK,
  DEFAULT_FILLER_IMAGE_LAYER,
  DEFAULT_FILLER_TEXT_LAYER,
  DEFAULT_PROJECT_SETTINGS,
} from '../document/project-defaults';
import type { RecordingProjectState } from '../document/recording-project';
import { createEditor, type Editor } from '../editor/editor';
import { say, transcriptOf } from '../transcript/testing/transcripts';
import { createSampleEditor, makeStillVideo, SamplePreview } from './testing/sample-preview';

/**
 * The same width and height that `SamplePreview` gives its outer box. Change both together.
 */
const SIZE = { width: 1040, height: 620 };
const PHOTO = '/wallpapers/library/blue-ridge.webp';
/**
 * Covers the first of the sample's two segments. `picture` seeks to two seconds, halfway through
 * it, so whatever has this span is present in the picture.
 */
const span = { startTime: 0, endTime: 4 };
const { video, background } = DEFAULT_PROJECT_SETTINGS;

/**
 * Spreads the defaults at each level, because a nested object such as `shadow` replaces the
 * default one whole and would otherwise lose its other fields.
 */
const settings = {
  video: { ...video, padding: 96, shadow: { ...video.shadow, enabled: true } },
  background: { ...background, wallpaperId: 'mac-1' },
};

/**
 * Positions and sizes are fractions of the video's area: the text runs from 0.35 to 0.65 across
 * and from 0.75 to 0.85 down. The entries below open settings by the ids 'blur' and 'text', so
 * rename them in both places.
 */
const overlays: Partial<RecordingProjectState> = {
  blurOverlays: [{ id: 'blur', ...span, x: 0.17, y: 0.17, width: 0.25, height: 0.14, pixelSize: 14, cornerRadius: 16 }],
  imageOverlays: [
    { id: 'photo', ...span, x: 0.76, y: 0.12, width: 0.2, height: 0.2, src: PHOTO },
    { id: 'empty', ...span, x: 0.04, y: 0.7, width: 0.11, height: 0.2, src: '' },
  ],
  textOverlays: [
    {
      ...DEFAULT_TEXT_OVERLAY,
      ...{ id: 'text', ...span, x: 0.35, y: 0.75, width: 0.3, height: 0.1 },
      text: 'Revenue is up again\nin every region',
      backgroundEnabled: true,
    },
  ],
};

const titleCard: Partial<RecordingProjectState> = {
  fillerBlocks: [
    {
      ...DEFAULT_FILLER_BLOCK,
      id: 'card',
      sequenceIndex: 1,
      duration: 5,
      backgroundColor: '#1B2A6B',
      backgroundSecondaryColor: '#6B1B5A',
      layers: [
        { ...DEFAULT_FILLER_TEXT_LAYER, id: 'title', text: 'Quarterly review', fontSize: 120, fontWeight: 700 },
        { ...DEFAULT_FILLER_TEXT_LAYER, id: 'line', text: 'What changed, and why', opacity: 70, positionY: 0.62 },
        {
          ...DEFAULT_FILLER_IMAGE_LAYER,
          id: 'logo',
          src: PHOTO,
          width: 320,
          height: 180,
          positionX: 0.5,
          positionY: 0.28,
        },
      ],
    },
  ],
};

function drawPortrait(): OffscreenCanvas {
  const context = new OffscreenCanvas(640, 360).getContext('2d')!;
  context.fillStyle = '#39475E';
  context.fillRect(0, 0, 640, 360);
  context.fillStyle = '#E8C4A0';
  // `fillRect` leaves the current path alone, so the path is still empty here without `beginPath`.
  // The circle and the rounded rectangle become separate subpaths, and one `fill` paints both.
  context.arc(320, 150, 70, 0, 2 * Math.PI);
  // Reaches down to 240 + 240 = 480, beyond the canvas height of 360. The lower corners start to
  // curve at 370, so only the upper ones show.
  context.roundRect(190, 240, 260, 240, 110);
  context.fill();
  return context.canvas;
}

const picture = (
  pieces: Partial<RecordingProjectState>,
  arrange: (editor: Editor) => void | Promise<void>,
  more: Partial<Picture> = {},
): Picture => ({
  ...SIZE,
  waitMs: 2000,
  async show() {
    // `pieces` comes last, so an entry with its own `settings` would replace these entirely. Each
    // call creates a new editor, but the encoded screen video is shared.
    const editor = await createSampleEditor({ settings, ...pieces });
    editor.store.seekCurrentTime(2);
    await arrange(editor);
    return <SamplePreview editor={editor} />;
  },
  ...more,
});

/**
 * Puts the editor inside the title card. The video's time rests at 4, where the two segments meet,
 * while the timeline position runs on through the card: 6.5 is 2.5 seconds into it, and 4.5 only
 * half a second.
 */
const showCard = (editor: Editor, seekTimelinePos = 6.5) => {
  editor.store.patch({ currentTime: 4, isInFillerPeriod: true, seekTimelinePos });
  editor.selection.selectFillerLayer('card', 'title');
};

export default {
  empty: {
    ...SIZE,
    show() {
      const editor = createEditor();
      // Apart from the wait, clearing this flag is all that separates this entry from `opening`.
      editor.setView({ isOpeningMedia: false });
      return <SamplePreview editor={editor} />;
    },
  },
  opening: { ...SIZE, show: () => <SamplePreview editor={createEditor()} />, waitMs: 800 },
  selection: picture(overlays, (editor) => getActions(editor).overlays.blur.openSettings('blur')),
  'text selected': picture(overlays, (editor) => getActions(editor).overlays.text.openSettings('text')),
  'text typed': picture(overlays, () => {}, { doublePress: 'role=button[name="Text overlay"]' }),
  'zoom centre': picture(
    {
      zoomPoints: [
        {
          id: 'zoom',
          startTime: 0,
          endTime: 4,
          centerX: 0.35,
          centerY: 0.4,
          zoomLevel: 1.5,
          mode: 'manual',
          zoomPositionMode: 'video-based',
        },
      ],
    },
    (editor) => editor.selection.selectZoom('zoom'),
  ),
  'crop begun': picture({}, (editor) => editor.setView({ isCropMode: true })),
  crop: picture({ cropRegion: { x: 0.14, y: 0.08, width: 0.6, height: 0.7 } }, (editor) =>
    editor.setView({ isCropMode: true }),
  ),
  'cropped canvas': picture({ ...overlays, canvasCropRegion: { x: 0, y: 0, width: 0.6, height: 0.8 } }, (editor) =>
    getActions(editor).overlays.blur.openSettings('blur'),
  ),
  'title card': picture(titleCard, showCard),
  'title card typed': picture(titleCard, showCard, { doublePress: 'role=button[name="Title card text"]' }),
  'title card entering': picture(titleCard, (editor) => showCard(editor, 4.5)),
  'camera and captions': picture(
    { showSubtitles: true, transcriptData: transcriptOf(say('This is our new dashboard', 1)) },
    async (editor) => {
      const videoUrl = await makeStillVideo(drawPortrait());
      // Added as a later edit, because the URL exists only after the encoding.
      // `cameraSettingsById` is keyed by the segment's id, so 'camera' must match in both.
      editor.edit((document) => ({
        ...document,
        cameraSegments: [
          { id: 'camera', ...span, videoUrl, recordingStartTime: 0, originalStartTime: 0, originalEndTime: 4 },
        ],
        cameraSettingsById: { camera: { ...DEFAULT_CAMERA_SETTINGS, radius: 48 } },
      }));
      editor.setView({ captionSettingsOpen: true });
    },
    { press: 'role=button[name="Caption block"]' },
  ),
} satisfies Pictures;
