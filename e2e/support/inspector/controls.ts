/**
 * The controls in the recording editor's sidebars, in the order in which a person uses them on a recording of 12
 * seconds. The cursor moves until 2 s, rests as a text cursor until 9 s, and then moves again.
 */
import type { RecordingProjectState } from '../../../src/pages/recording-editor/document/recording-project';
import {
  addAsset,
  choose,
  click,
  DIALOG,
  drag,
  enter,
  fill,
  type Gesture,
  inTurn,
  LEFT,
  openPicker,
  pickColor,
  press,
  RIGHT,
  see,
  seek,
  slide,
  upload,
  within,
} from './gestures';

/**
 * Expected values in the part of the project that the panel edits, by their path: a value, a pattern, or a test
 * function.
 */
export type Outcome = Record<
  string,
  string | number | boolean | null | undefined | RegExp | ((value: number) => boolean)
>;

/**
 * "unseen": only visible during playback, or away from the playhead. "quieter": audible instead of visible. "taken
 * back": undone at once, because later rows need the state before. "no step": without an undo step of its own; the next
 * row's Undo leads back to the state before it.
 */
type Remark = 'unseen' | 'quieter' | 'taken back' | 'no step';

/**
 * One or more actions on a control and the changes that they must make. Without an outcome, the project must not
 * change.
 */
export type Row = Gesture | [Gesture, Outcome, ...Remark[]];

/**
 * One sidebar panel and the steps that exercise it. The rows are meant to run from first to last,
 * as many of them need the selection, the playhead or the values that earlier rows have left.
 */
export interface Panel {
  name: string;
  /**
   * Picks the part of the project in which outcomes are looked up. It is a function because the
   * project changes from row to row.
   */
  subject: (project: RecordingProjectState) => unknown;
  rows: Row[];
}

/**
 * Accepts 4 percent on either side, for values that depend on where the pointer lands:
 * `about(160)` allows 153.6 to 166.4. The margin shrinks with the expected value, so use it for
 * positive numbers.
 */
const about = (expected: number) => (value: number) => Math.abs(value - expected) <= 0.04 * expected;
const category = (name: string) => click(within('nav', name));
/**
 * These three are limited to the right sidebar, so that a control of the same name elsewhere in
 * the window isn't clicked.
 */
const DELETE = click(within(RIGHT, 'Delete'));
const BACK = click(within(RIGHT, 'Back'));
const CLOSE = click(within(RIGHT, 'Close'));
/**
 * The content of an uploaded picture's URL can't be written down in advance, so the outcomes check
 * its scheme.
 */
const IMAGE_URL = /^(blob|data):/;

/**
 * Leaves the dialog open. A row that goes on outside the dialog must close it, as the image
 * panel's row does.
 */
const animationSetting = (name: string, value: number) =>
  inTurn(click('Open animation settings'), enter(DIALOG, name, value));

/** Selects an overlay only during the gesture, because a selected overlay is shown without its animation. */
const inOverlay = (row: string, gesture: Gesture) =>
  inTurn(click(row), gesture, click({ css: `${RIGHT} header` }), press('Escape'), see(row));

/** Controls of a text overlay and of a title card's text. */
/** Drags the start of the first clip by its lowest part, which the overlays leave free. */
const trimStart = (byPx: number) => drag('[aria-label="Video segment 1"] ~ [data-handle=start]', byPx, 0.85);

/**
 * The rows fit both panels because the overlay and the card's text use the same field names. The
 * size of 300 tests the upper limit: 240 is stored. Opacity is stored in percent, just as it is
 * typed.
 */
const TEXT_STYLE: Row[] = [
  [choose('Font family', 'Courier New'), { fontFamily: 'Courier New' }],
  [choose('Font weight', 'Thin'), { fontWeight: 100 }],
  [choose('Usual sizes', '96'), { fontSize: 96 }],
  [enter(RIGHT, 'Size', 300), { fontSize: 240 }],
  [pickColor('Text color', 'FFCC00'), { color: '#FFCC00' }],
  [enter(RIGHT, 'Text opacity', 70), { opacity: 70 }],
];

/**
 * The order of the panels matters as well. The clip panel splits the recording at 5 s, and the
 * later panels rely on the two resulting clips of 5 s and 7 s. The title card panel creates the
 * layers that the two panels after it edit. Changes that would disturb later rows are marked as
 * taken back.
 */
export const PANELS: Panel[] = [
  {
    name: 'background',
    // Merges video and background settings into one object, so that outcomes need no prefix. If
    // both have a key of the same name, the background's value is the one checked. Nested values
    // are reached by a dotted path such as `effects.pixelate.enabled`.
    subject: ({ settings }) => ({ ...settings.video, ...settings.background }),
    rows: [
      seek(1),
      [click('Mac', 'Wallpaper 2'), { wallpaperId: /./, wallpaperUploadUrl: undefined }],
      [click('Library', 'Wallpaper 1'), { wallpaperId: /./ }],
      [click('Add Effects', 'Pixelate'), { 'effects.pixelate.enabled': true }],
      [
        inTurn(click('Added Effect: Pixelate'), enter(DIALOG, 'Pixelate amount', 90)),
        { 'effects.pixelate.amount': 90 },
      ],
      [click('Added Effect: Pixelate', 'Pixelate'), { 'effects.pixelate.enabled': false }],
      [inTurn(click('Custom'), pickColor('Custom background', 'E0E0A0')), { color: '#E0E0A0', wallpaperId: undefined }],
      [inTurn(openPicker('Custom background'), click('Gradient')), { type: 'gradient', color: '#0090FF' }],
      [slide(LEFT, 'Padding'), { padding: about(160) }],
      [enter(LEFT, 'Padding', 80), { padding: 80 }],
      [enter(LEFT, 'Radius', 60), { borderRadius: 60 }],
      [click('Stroke'), { 'stroke.enabled': true }],
      [enter(LEFT, 'Stroke width', 12), { 'stroke.width': 12 }],
      [pickColor('Stroke Color', 'FF0000'), { 'stroke.color': '#FF0000' }],
      [click('Inside'), { 'stroke.position': 'inside' }],
      [click('Shadow'), { 'shadow.enabled': true }],
      [enter(LEFT, 'Shadow size', 20), { 'shadow.size': 20 }],
      [pickColor('Shadow Color', '800080'), { 'shadow.color': '#800080' }],
      [enter(LEFT, 'Shadow opacity', 90), { 'shadow.opacity': 90 }],
    ],
  },
  {
    name: 'mouse',
    // Percentages are stored as factors: 30 becomes 0.3, and 600 would be 6 but stops at the limit
    // of 4. Switching the cursor off and on must bring back its style and size. At 4.5 s, the
    // cursor has rested for 2.5 s, which is less than the 3 s and 8 s entered for hiding it. At 11
    // s, the playhead lies within both the last 2 s and the last 1.25 s of the recording, to which
    // the settings for its end are changed.
    subject: ({ cursorSettings }) => cursorSettings,
    rows: [
      inTurn(category('Mouse'), seek(1.2)),
      [click('Cursor style contrast'), { style: 'contrast' }],
      [enter(LEFT, 'Cursor Size', 600), { size: 4 }],
      [click('Disable'), { mode: 'disable', enabled: false }],
      [click('Smooth'), { mode: 'smooth', enabled: true, style: 'contrast', size: 4 }],
      [enter(LEFT, 'Cursor Smoothing', 30), { smoothing: 0.3 }],
      [click('Cursor Sway'), { swayEnabled: true }, 'unseen'],
      [enter(LEFT, 'Cursor Sway', 90), { swayStrength: 0.9 }, 'unseen'],
      seek(4.5),
      [click('Hide Cursor When Typing'), { hideWhenTyping: true }],
      [enter(LEFT, 'Hide Cursor When Typing', 3), { hideWhenTypingSeconds: 3 }],
      [click('Hide Cursor When Idle'), { hideWhenIdle: true }],
      [enter(LEFT, 'Hide Cursor When Idle', 8), { hideWhenIdleSeconds: 8 }],
      seek(11),
      [click('Freeze Cursor At End'), { freezeAtEnd: true }],
      [enter(LEFT, 'Freeze Cursor At End', 2), { freezeSeconds: 2 }],
      [click('Loop Cursor Position'), { loopCursorPosition: true }],
      [enter(LEFT, 'Loop Cursor Position', 1.25), { loopSeconds: 1.25 }],
    ],
  },
  {
    name: 'layout',
    // The stored value is the button's text in lower case, which makes a difference for `Fit`
    // alone. That choice comes last, so the following panels start with it.
    subject: ({ settings }) => settings.video,
    rows: [
      category('Layout'),
      ...['9:16', '1:1', '4:5', '16:10', 'Fit'].map(
        (text): Row => [click({ text }), { aspectRatio: text.toLowerCase() }],
      ),
    ],
  },
  {
    name: 'clip',
    // Looks at the first clip, which must exist. Its padding is undefined as long as the clip
    // follows the project's padding, so resetting it must lead back to undefined and not to the
    // project's number. The speed of 2 and the deletion are undone, because later panels count on
    // two clips with their original lengths.
    subject: ({ videoSegments: [first], videoSegments, segmentPaddingById, hiddenCursorSegmentIds }) => ({
      count: videoSegments.length,
      speed: first!.speed,
      padding: segmentPaddingById[first!.id],
      hidesCursor: hiddenCursorSegmentIds.includes(first!.id),
    }),
    rows: [
      inTurn(click('Skip back'), press('Shift+ArrowRight')),
      [click('Split'), { count: 2 }, 'unseen'],
      inTurn(seek(1), click('Video 00:05'), see({ text: 'Clip Settings' })),
      // Presses Tab in the project's padding, which must not store it as the clip's own padding.
      inTurn(click(within(RIGHT, 'Padding')), press('Tab')),
      [enter(RIGHT, 'Padding', 200), { padding: 200 }],
      [click('Reset to global'), { padding: undefined }, 'taken back'],
      [click({ role: 'switch', name: 'Hide Cursor' }), { hidesCursor: true }],
      [click('2x'), { speed: 2 }, 'unseen', 'taken back'],
      [DELETE, { count: 1 }, 'taken back'],
    ],
  },
  {
    name: 'camera',
    // Reads the last camera clip, the one of 7 s that the first row selects at 8 s. The size of 20
    // is below the minimum, so 50 is stored. Changing the position to `Screen` sets the radius to
    // 0, and `Video` must restore the 40 entered before. Each change of mode or transition style
    // also sets an animation time of its own: 0.65, 0.4 and 1.4.
    subject: ({ cameraSegments, cameraSettingsById, hiddenCameraSegmentIds }) => ({
      ...cameraSettingsById[cameraSegments.at(-1)!.id],
      count: cameraSegments.length,
      hiddenCount: hiddenCameraSegmentIds.length,
    }),
    rows: [
      inTurn(seek(8), click('Camera Clips 2 clips', 'Camera 00:07'), see({ text: 'Camera Settings' })),
      [click('top'), { verticalAlignment: 'top' }],
      [click('left'), { horizontalAlignment: 'left' }],
      [click('No'), { hiddenCount: 1 }, 'taken back'],
      [enter(RIGHT, 'Camera Size', 20), { scale: 50 }],
      [click('16:9'), { shape: '16:9' }],
      [enter(RIGHT, 'Padding', 10), { padding: 10 }],
      [enter(RIGHT, 'Radius', 40), { radius: 40 }],
      [click('Screen'), { positionMode: 'screen', radius: 0, animationDuration: 0.65 }],
      [click('Video'), { positionMode: 'video', radius: 40, animationDuration: 0.4 }],
      [click('Mirrored'), { mirrored: true }],
      [click('Slide'), { positionTransitionStyle: 'slide', animationDuration: 1.4 }, 'unseen'],
      [enter(RIGHT, 'Animation Time', 0.3), { animationDuration: 0.3 }, 'unseen'],
      [DELETE, { count: 1 }, 'taken back'],
    ],
  },
  {
    name: 'audio',
    // A clip without audio settings adds nothing to this object, since spreading undefined is
    // allowed. Deleting the audio leaves the video clip in place and lists its id as removed,
    // which is why `isMuted` can still be read afterwards. The plus button raises the volume by 5,
    // from 40 to 45. Switching the delay on stores 0.01, until the next row enters 0.25.
    subject: ({ videoSegments: [first], videoAudioSegmentSettingsById, removedVideoAudioSegmentIds }) => ({
      ...videoAudioSegmentSettingsById[first!.id],
      isMuted: removedVideoAudioSegmentIds.includes(first!.id),
    }),
    rows: [
      inTurn(click('Audio Clips 2 clips', 'Audio 00:05'), see('Generate subtitles')),
      [enter(RIGHT, 'Audio volume', 40), { volume: 40 }, 'quieter'],
      [click('+'), { volume: 45 }, 'unseen'],
      [click('Fade out audio at the end'), { fadeOutEnabled: true }, 'unseen'],
      [enter(RIGHT, 'End volume', 20), { endVolume: 20 }, 'unseen'],
      [enter(RIGHT, 'Fade duration', 1.5), { fadeDuration: 1.5 }, 'unseen'],
      [click('Audio Delay'), { audioDelay: 0.01 }, 'unseen'],
      [enter(RIGHT, 'Delay', 0.25), { audioDelay: 0.25 }, 'unseen'],
      [DELETE, { isMuted: true }, 'unseen', 'taken back'],
      CLOSE,
    ],
  },
  {
    name: 'text',
    // The copy is an empty object when there is no overlay, so the last row can expect an
    // undefined text instead of failing on a missing overlay. Positions are shares of the picture,
    // and aligning to the left must keep the y of 0.04 from the row before. The padding of 130
    // stops at 120. Before the animation is switched off, the playhead moves to 0.6, shortly after
    // the 0.5 at which the overlay was added, because later the picture would look the same with
    // and without it.
    subject: ({ textOverlays: [text] }) => ({ ...text }),
    rows: [
      seek(0.5),
      [addAsset('Text Overlay'), { text: 'Type your text...' }, 'unseen'],
      inTurn(seek(2), click('Text overlay 00:02'), see({ text: 'Text Settings' })),
      [fill(RIGHT, 'Text overlay content', 'A'), { text: 'A' }],
      ...TEXT_STYLE,
      [click('Align top'), { y: 0.04 }],
      [click('Align left'), { x: 0.04, y: 0.04 }],
      [click({ css: `${RIGHT} [aria-expanded]` }), { backgroundEnabled: true }],
      [pickColor('Background color', '004400'), { backgroundColor: '#004400' }],
      [enter(RIGHT, 'Background opacity', 60), { backgroundOpacity: 60 }],
      [enter(RIGHT, 'Radius', 50), { backgroundRadius: 50 }],
      [enter(RIGHT, 'Padding', 130), { backgroundPadding: 120 }],
      [drag('[data-overlay-handle=e]', 120), { textWidth: (width) => width > 240 }],
      [click('right'), { textAlign: 'right' }],
      [choose('Width mode', 'Fit'), { textWidth: undefined }, 'taken back'],
      seek(0.6),
      [inOverlay('Text overlay 00:02', click('None')), { animationStyle: 'none' }],
      click('Text overlay 00:02'),
      [DELETE, { text: undefined }, 'taken back'],
    ],
  },
  {
    name: 'blur',
    // As with the text overlay, the copy keeps the check after the deletion from failing. The
    // first pixel size has just a lower bound here; the exact number is tested by typing 40.
    subject: ({ blurOverlays: [blur] }) => ({ ...blur }),
    rows: [
      seek(1),
      [addAsset('Blur Overlay'), { pixelSize: (size) => size > 14 }, 'unseen'],
      inTurn(seek(2.5), click('Blur overlay 00:02'), see({ text: 'Blur Settings' })),
      [enter(RIGHT, 'Pixel Size', 40), { pixelSize: 40 }],
      [enter(RIGHT, 'Radius', 64), { cornerRadius: 64 }],
      seek(0.9),
      [inOverlay('Blur overlay 00:02', click('None')), { animationStyle: 'none' }],
      inTurn(seek(2.5), click('Blur overlay 00:02')),
      [DELETE, { pixelSize: undefined }, 'taken back'],
    ],
  },
  {
    name: 'image',
    // A new image overlay has an empty source until the upload. Sizes are typed in pixels of a 640
    // x 360 picture and stored as shares: 160 / 640 is 0.25, and 72 / 360 is 0.2. Both shares
    // change together, because the overlay keeps the proportions of the image. The animation rows
    // run at 6.2, shortly after the 6 at which the overlay was added.
    subject: ({ imageOverlays: [image] }) => ({ ...image }),
    rows: [
      seek(6),
      [addAsset('Image Overlay'), { src: '' }, 'unseen'],
      inTurn(seek(7), click('Image overlay 00:02')),
      [upload('Upload Image...'), { src: IMAGE_URL, sourceWidth: 1600 }],
      [enter(RIGHT, 'W', 160), { width: 0.25, height: 0.25 }],
      [enter(RIGHT, 'H', 72), { width: 0.2, height: 0.2 }],
      seek(6.2),
      [inOverlay('Image overlay 00:02', choose('Animation type', 'Scale')), { animation: 'scale' }],
      [
        inOverlay('Image overlay 00:02', inTurn(animationSetting('Animation Time', 2), click(within(DIALOG, 'Close')))),
        { 'animationSettings.duration': 2 },
      ],
      [inOverlay('Image overlay 00:02', click('Animation')), { animation: 'none' }],
      click('Image overlay 00:02'),
      [DELETE, { src: undefined }, 'taken back'],
    ],
  },
  {
    name: 'zoom',
    // The zoom is added at 9 s and reaches the recording's end at 12 s. The playhead then waits at
    // 11.6 s, still inside the zoom but close to its end, where holding the zoom and its animation
    // time matter. Levels are typed in percent and stored as factors, so 175 becomes 1.75. The
    // edge padding may be negative. Clicking the zoom frame hits its middle, hence the centre of
    // about 0.5 in both directions.
    subject: ({ zoomPoints: [zoom] }) => ({ ...zoom }),
    rows: [
      seek(9),
      [click('Add Zoom'), { mode: 'auto', endTime: 12 }, 'unseen'],
      inTurn(seek(11.6), click({ css: `${RIGHT} button:has([src$="inline-zoom.svg"])` })),
      [click('250'), { zoomLevel: 2.5 }],
      [enter(RIGHT, 'Zoom Scale', 175), { zoomLevel: 1.75 }],
      [click('Snap to Video Edge'), { snapToVideoEdge: true }],
      [enter(RIGHT, 'Edge padding', -40), { snapToVideoEdgePadding: -40 }],
      [click('Manual'), { mode: 'manual', zoomPositionMode: 'video-based' }],
      [click('Grid'), { zoomPositionMode: 'precise', centerX: 0.5 }, 'unseen'],
      [click('Point 1'), { centerX: about(0.286), centerY: about(0.286) }],
      [click('Precise'), { zoomPositionMode: 'video-based' }, 'unseen'],
      [click('Zoom frame'), { centerX: about(0.5), centerY: about(0.5) }],
      [click({ role: 'switch', name: 'Hold Zoom (no zoom out)' }), { holdZoom: false }],
      [inTurn(click('Animation Time'), enter(RIGHT, 'Animation Time', 0.2)), { animationDuration: 0.2 }],
      [DELETE, { mode: undefined }, 'taken back'],
    ],
  },
  {
    name: 'title card',
    // The card goes between the two clips, so its index is 1. At first it keeps its text in its
    // own fields, and `layers` must stay undefined while the text is edited. Adding the first
    // layer converts the card: the old text `B` becomes layer 0 and the new text layer 1. The
    // image then becomes layer 2. The next two panels depend on these indexes. The fade time of 7
    // stops at 5.
    subject: ({ fillerBlocks: [card] }) => ({ ...card }),
    rows: [
      inTurn(click('Skip back'), press('Shift+ArrowRight')),
      [addAsset('Transition'), { sequenceIndex: 1 }, 'unseen'],
      inTurn(seek(5.6), click('Transition 00:05'), see({ text: 'Transition Settings' })),
      [pickColor('Background', '203060'), { backgroundColor: '#203060' }],
      [inTurn(openPicker('Background'), click('Gradient')), { backgroundSecondaryColor: '#FFFFFF' }],
      [inTurn(openPicker('Background'), click('Rotate gradient')), { backgroundGradientAngle: 135 }],
      [inTurn(openPicker('Background'), click('Image'), upload('Upload Image')), { backgroundUploadUrl: IMAGE_URL }],
      [enter(RIGHT, 'Fade Time', 7), { animationDuration: 5 }],
      [click('Slide'), { animationStyle: 'slide' }],
      [click('None'), { animationStyle: 'none' }],
      click('Type your text...'),
      [fill(RIGHT, 'Text layer content', 'B'), { text: 'B', layers: undefined }],
      [click('Align bottom'), { textVerticalAlignment: 'bottom', layers: undefined }],
      BACK,
      [click('Add Block Layer', 'Text'), { 'layers.0.text': 'B', 'layers.1.type': 'text' }],
      [click('Add Block Layer', 'Image'), { 'layers.2.type': 'image' }, 'unseen'],
    ],
  },
  {
    name: "title card's text",
    // Layer 1 must exist already, as this panel doesn't create it. The duration of 2 is entered
    // for the fade and must survive the change to `Stagger`, where it is found in
    // `animationSettings`. The final step back leaves the layer's settings, so that the next panel
    // can choose the image.
    subject: ({ fillerBlocks: [card] }) => card!.layers![1],
    rows: [
      click('Type your text...'),
      ...TEXT_STYLE,
      [click('Align top'), { verticalAlignment: 'top' }],
      [click('Animation'), { animation: 'fade' }, 'unseen'],
      [animationSetting('Animation Time', 2), { animationDuration: 2 }],
      [choose('Animation type', 'Stagger'), { animation: 'stagger', 'animationSettings.duration': 2 }],
      see({ text: 'This setting can slow down export speed.' }),
      [
        inTurn(click('Open animation settings'), choose('Animate Per', 'Character')),
        { 'animationSettings.unit': 'character' },
      ],
      [choose('Animation type', 'Shake'), { animation: 'shake' }],
      BACK,
    ],
  },
  {
    name: "title card's image",
    // `hasCard` tells the two deletions apart: the first removes the layer and must keep the card,
    // the second removes the card itself. The optional chaining keeps this readable when either is
    // gone. Sizes are in pixels here and keep the image's 16:9 shape, so a width of 400 gives a
    // height of 225, and a height of 90 gives a width of 160.
    subject: ({ fillerBlocks: [card] }) => ({ ...card?.layers?.[2], hasCard: card !== undefined }),
    rows: [
      click('Image'),
      [upload('Upload Image...'), { src: IMAGE_URL, width: 800, height: 450, sourceWidth: 1600 }],
      [enter(RIGHT, 'W', 400), { width: 400, height: 225 }],
      [enter(RIGHT, 'H', 90), { width: 160, height: 90 }],
      [click('Align right'), { horizontalAlignment: 'right' }],
      [click('Animation'), { animation: 'fade' }, 'unseen'],
      [animationSetting('Animation Time', 2), { animationDuration: 2 }],
      [choose('Animation type', 'Scale'), { animation: 'scale', 'animationSettings.duration': 2 }],
      [DELETE, { type: undefined, hasCard: true }, 'taken back'],
      [DELETE, { hasCard: false }, 'taken back'],
    ],
  },
  {
    name: 'trim',
    // Finds the clip by its end, because trimming moves the start and leaves the end at 5. A typed
    // length is therefore subtracted from the end: 4.6 gives a start of 5 - 4.6 = 0.4. The rows
    // without an outcome show that a drag or a typed length can remain a draft, which reaches the
    // project with Enter or `Apply`.
    subject: ({ videoSegments }) => videoSegments.find(({ endTime }) => endTime <= 5),
    rows: [
      [trimStart(40), { startTime: (time) => time > 0 }, 'unseen'],
      // Trims the start of a clip until there is no room for dragging, and then changes it by typing a length.
      inTurn(trimStart(30), see({ text: 'Full Video Time: 0:05.0' })),
      inTurn(
        fill(RIGHT, 'Trimmed Video Time', '3x.25\n'),
        click(within(RIGHT, 'Trimmed Video Time')),
        press('ArrowUp'),
      ),
      [inTurn(press('Enter'), press('Enter')), { startTime: about(0.8) }, 'unseen'],
      trimStart(30),
      [click('Reset'), { startTime: 0 }, 'unseen', 'taken back'],
      inTurn(trimStart(30), enter(RIGHT, 'Trimmed Video Time', 4.6)),
      [click('Apply'), { startTime: about(0.4) }, 'unseen'],
    ],
  },
  {
    name: 'crop',
    // Takes the whole project, since the recording's crop and the canvas crop are separate fields
    // at its top level. The width of 320 is half of 640, hence 0.5, and a reset stores null
    // instead of a full-size region. The last `Apply` has no outcome, because the edits have
    // reached the project before it.
    subject: (project) => project,
    rows: [
      inTurn(seek(2), click('Crop')),
      [enter(RIGHT, 'W', 320), { 'cropRegion.width': 0.5 }, 'unseen'],
      [click('Reset'), { cropRegion: null }, 'unseen', 'taken back'],
      [inTurn(click('Canvas'), enter(RIGHT, 'H', 540)), { 'canvasCropRegion.height': (share) => share < 1 }, 'unseen'],
      click('Apply'),
    ],
  },
];
