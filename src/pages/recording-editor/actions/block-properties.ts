/* Commands that copy, paste and reset the properties of a timeline block, for keys and context menu. */
import { getOwn } from '#contracts/base/get-own';
import { audioSettingsEqual, setAudioMuted, setAudioSettings } from '../document/audio-edits';
import { cameraSettingsEqual, setCameraHidden, setCameraSettings } from '../document/camera-edits';
import { getCameraSettings, getSegmentAudioSettings } from '../document/derived';
import { findById, merge, setMember } from '../document/pieces';
import { DEFAULT_AUDIO_SETTINGS } from '../document/project-defaults';
import type { RecordingProjectState as Project } from '../document/recording-project';
import { setSegmentCursorHidden, setSegmentPadding, updateSegment } from '../document/segment-edits';
import { updateZoom } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import type { EditorViewState } from '../editor/view-state';

/**
 * Names the four fields of the view state that hold copied properties. Each kind of block has its
 * own, so copying a zoom leaves copied camera properties in place.
 */
type PropertiesSlot = `copied${'Segment' | 'Audio' | 'Camera' | 'Zoom'}Properties`;

/**
 * Tells bindRules how to handle one kind of block. Slot ties what read returns to what write
 * accepts, so the compiler rejects rules that would write one kind's properties to another. If
 * read returns null, nothing counts as copied, and write gets only values that aren't null.
 */
interface PropertyRules<Slot extends PropertiesSlot> {
  slot: Slot;
  read(document: Project, id: string): EditorViewState[Slot];
  write(document: Project, id: string, properties: NonNullable<EditorViewState[Slot]>): Project;
  reset(document: Project, id: string): Project;
  hasChanges(document: Project, id: string): boolean;
}

/**
 * Largest distance from 0.5, on either axis, at which a zoom still counts as centered. A center at
 * 0.5004 is unchanged, one at 0.502 is changed.
 */
const SAME_CENTER = 0.001;

const segment: PropertyRules<'copiedSegmentProperties'> = {
  slot: 'copiedSegmentProperties',
  // Returns an object even if the segment has no speed or padding of its own. These are then
  // undefined, and write passes that on to the target.
  read: (document, id) => ({
    speed: findById(document.videoSegments, id)?.speed,
    padding: getOwn(document.segmentPaddingById, id),
    cursorHidden: document.hiddenCursorSegmentIds.includes(id),
  }),
  // Works from the inside out: speed, then padding, then cursor. Each edit takes the project that
  // the previous one returned, because starting again from `document` would lose the earlier
  // changes.
  write: (document, id, { speed, padding, cursorHidden }) =>
    setSegmentCursorHidden(setSegmentPadding(updateSegment(document, id, { speed }), id, padding), id, cursorHidden),
  reset: (document, id) =>
    merge(setSegmentPadding(updateSegment(document, id, { speed: 1 }), id, undefined), {
      hiddenCursorSegmentIds: setMember(document.hiddenCursorSegmentIds, id, false),
    }),
  // A missing speed counts as 1. Padding counts as changed as soon as the id has its own entry,
  // whatever its value.
  hasChanges: (document, id) =>
    (findById(document.videoSegments, id)?.speed || 1) !== 1 ||
    Object.hasOwn(document.segmentPaddingById, id) ||
    document.hiddenCursorSegmentIds.includes(id),
};

const audio: PropertyRules<'copiedAudioProperties'> = {
  slot: 'copiedAudioProperties',
  read: getSegmentAudioSettings,
  write: setAudioSettings,
  // Muting is stored apart from the settings, in a list of ids, so it takes a second edit to end
  // it.
  reset: (document, id) => setAudioMuted(setAudioSettings(document, id, undefined), id, false),
  // Is false for an id that isn't a video segment, such as a voiceover's, even if its settings
  // differ from the defaults.
  hasChanges: (document, id) =>
    findById(document.videoSegments, id) !== null &&
    (document.removedVideoAudioSegmentIds.includes(id) ||
      !audioSettingsEqual(getSegmentAudioSettings(document, id), DEFAULT_AUDIO_SETTINGS)),
};

const camera: PropertyRules<'copiedCameraProperties'> = {
  slot: 'copiedCameraProperties',
  read: getCameraSettings,
  // Lays the copied settings over the block's current ones, so a field that the copy lacks keeps
  // its value.
  write: (document, id, settings) => setCameraSettings(document, id, merge(getCameraSettings(document, id), settings)),
  // Stores the default settings instead of removing the camera segment's entry, because preview and export need an
  // entry for each segment.
  reset: (document, id) => setCameraHidden(setCameraSettings(document, id, document.cameraPresetSettings), id, false),
  // Compares with the project's preset, which reset also writes, and not with fixed defaults.
  hasChanges: (document, id) =>
    document.hiddenCameraSegmentIds.includes(id) ||
    !cameraSettingsEqual(getCameraSettings(document, id), document.cameraPresetSettings),
};

const zoom: PropertyRules<'copiedZoomProperties'> = {
  slot: 'copiedZoomProperties',
  // Leaves out the zoom's id and times, so that a paste changes how the target zooms but not when.
  read(document, id) {
    const point = findById(document.zoomPoints, id);
    if (!point) return null;
    const { zoomLevel, centerX, centerY, animationDuration } = point;
    return { zoomLevel, centerX, centerY, animationDuration };
  },
  write: updateZoom,
  reset(document, id) {
    const { zoomLevel, animationDuration } = document.zoomPresetSettings;
    return updateZoom(document, id, { zoomLevel, animationDuration, centerX: 0.5, centerY: 0.5 });
  },
  // Takes the larger of the two distances from the middle: a center of (0.5, 0.52) gives 0.02,
  // which is a change. A zoom without a duration counts as having the preset's.
  hasChanges({ zoomPoints, zoomPresetSettings: preset }, id) {
    const point = findById(zoomPoints, id);
    return (
      point !== null &&
      (point.zoomLevel !== preset.zoomLevel ||
        Math.max(Math.abs(point.centerX - 0.5), Math.abs(point.centerY - 0.5)) > SAME_CENTER ||
        (point.animationDuration ?? preset.animationDuration) !== preset.animationDuration)
    );
  },
};

/**
 * Fetches the document and view at each call, so the returned commands can be kept while the
 * project changes.
 */
function bindRules<Slot extends PropertiesSlot>(editor: Editor, rules: PropertyRules<Slot>) {
  return {
    hasCopied: () => editor.getView()[rules.slot] !== null,
    hasChanges: (id: string) => rules.hasChanges(editor.getDocument(), id),
    reset: (id: string) => editor.edit((document) => rules.reset(document, id)),
    /**
     * Copies the block's properties. The next Paste then applies them, and doesn't insert an item that was cut earlier.
     */
    copy: (id: string) =>
      editor.setView({ [rules.slot]: rules.read(editor.getDocument(), id), copiedTimelineItem: null }),
    /** Applies the copied properties to a block. Returns false if no properties of this kind were copied. */
    paste(id: string): boolean {
      // The result tells whether there was something to paste, not whether the block changed. On
      // false, the paste key goes on to the copied title card.
      const properties = editor.getView()[rules.slot];
      if (properties) editor.edit((document) => rules.write(document, id, properties));
      return properties !== null;
    },
  };
}

export const createBlockProperties = (editor: Editor) => ({
  segment: bindRules(editor, segment),
  audio: bindRules(editor, audio),
  camera: bindRules(editor, camera),
  zoom: bindRules(editor, zoom),
});
