import { getOwn } from '#contracts/base/get-own';
import { clamp } from '#render-model/base/numbers';
import { keepBlurStrength } from './blur-strength';
import { changeCardSlots } from './card-edits';
import { getCameraSettings, getClipDimensions, getReferenceVideoDimensions } from './derived';
import { fitOverlays } from './overlay-frames';
import { keepOverlaysInFootage } from './overlay-places';
import { idsOf, keepEntries, keepMembers, merge, uniteSpans } from './pieces';
import type { Edit, RecordingProjectState } from './recording-project';
import { keepBlursOverGaps } from './recovered-blurs';
import { getTrimBaseline } from './segment-edits';
import { pickEntries } from './segment-entries';
import { keepCamerasWithVoiceovers } from './voiceover-camera';
import { keepVoiceoversInPlace } from './voiceover-places';
import { keepZoomsInFootage } from './zoom-edits';

/**
 * Removes the settings of deleted segments, and extends each trim baseline (the longest range of a segment) to cover
 * its segment. The playhead can't go beyond `duration`, so that covers all baselines: a paragraph may be recovered
 * behind what was the end when the project was opened.
 */
const keepSegmentEntries: Edit = (document) => {
  const { videoSegments, segmentTrimBaselines } = document;
  const ids = idsOf(videoSegments);
  const newBaselines = videoSegments.flatMap((segment) => {
    const { startTime, endTime } = getTrimBaseline(document, segment);
    const isCovered = startTime <= segment.startTime && endTime >= segment.endTime;
    return isCovered && getOwn(segmentTrimBaselines, segment.id)
      ? []
      : [[segment.id, uniteSpans({ startTime, endTime }, segment)]];
  });
  const baselines = merge(keepEntries(segmentTrimBaselines, ids), Object.fromEntries(newBaselines));
  return merge(document, {
    segmentTrimBaselines: baselines,
    duration: Object.values(baselines).reduce((end, { endTime }) => Math.max(end, endTime), document.duration),
    // Voiceovers can be muted too, so their settings are kept.
    ...pickEntries(document, idsOf([...videoSegments, ...document.voiceoverSegments])),
    fillerBlocks: changeCardSlots(document.fillerBlocks, (card) => clamp(card.sequenceIndex, 0, videoSegments.length)),
  });
};

const keepCameraEntries: Edit = (document) => {
  const ids = idsOf(document.cameraSegments);
  return merge(document, {
    cameraSettingsById: merge(
      keepEntries(document.cameraSettingsById, ids),
      Object.fromEntries([...ids].map((id) => [id, getCameraSettings(document, id)])),
    ),
    hiddenCameraSegmentIds: keepMembers(document.hiddenCameraSegmentIds, ids),
  });
};

type Rule = (document: RecordingProjectState, previous: RecordingProjectState) => RecordingProjectState;

/** Keeps the strength of blurs when a larger or smaller clip changes the size of the canvas. */
const keepBlursOnNewCanvas: Rule = (document, previous) => {
  if (getReferenceVideoDimensions(previous) === getReferenceVideoDimensions(document)) return document;
  const blurOverlays = previous.blurOverlays.filter(({ startTime }) => getClipDimensions(previous, startTime));
  return keepBlurStrength({ ...previous, blurOverlays }, document);
};

/** Rules that each run only if an edit has replaced one of the watched fields. */
const rules: [watched: (keyof RecordingProjectState)[], rule: Rule][] = [
  [['videoSegments', 'segmentTrimBaselines', 'voiceoverSegments'], keepSegmentEntries],
  [['videoSegments', 'fillerBlocks', 'voiceoverSegments'], keepVoiceoversInPlace],
  [['videoSegments', 'fillerBlocks', 'voiceoverSegments'], keepCamerasWithVoiceovers],
  [['cameraSegments', 'cameraSettingsById'], keepCameraEntries],
  [['videoSegments', 'fillerBlocks', 'zoomPoints'], keepZoomsInFootage],
  [['videoSegments', 'fillerBlocks'], keepOverlaysInFootage],
  [['videoSegments'], keepBlursOverGaps],
  // Runs only once the clips are measured. `sourceVideoDimensions`, the size of the displayed video, is known earlier
  // and would move texts on other clips.
  [['textOverlays', 'imageOverlays', 'videoSegments', 'cropRegion', 'sourceDimensions'], fitOverlays],
  [['videoSegments', 'sourceDimensions'], keepBlursOnNewCanvas],
];

/**
 * Updates everything that depends on the changed fields. Runs after every edit, so that no edit has to know all of its
 * consequences.
 */
export const keepConsistent = (previous: RecordingProjectState, next: RecordingProjectState): RecordingProjectState =>
  rules.reduce(
    (document, [watched, rule]) =>
      watched.some((key) => document[key] !== previous[key]) ? rule(document, previous) : document,
    next,
  );
