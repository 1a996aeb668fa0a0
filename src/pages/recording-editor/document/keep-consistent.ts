import { getOwn } from '#contracts/base/get-own';
import { clamp } from '#render-model/base/numbers';
import { keepBlurStrength } from './blur-strength';
import { changeCardSlots } from './card-edits';
import { getCameraSettings, getClipDimensions, getReferenceVideoDimensions } from './derived';
import { fitOverlays } from './overlay-frames';
import { keepOverlaysInSpans } from './overlay-places';
import { idsOf, keepEntries, keepMembers, merge, uniteSpans } from './pieces';
import type { Edit, RecordingProjectState } from './recording-project';
import { getTrimBaseline } from './segment-edits';
import { pickEntries } from './segment-entries';
import { keepCamerasWithVoiceovers } from './voiceover-camera';
import { keepVoiceoversInPlace } from './voiceover-places';
import { keepZoomsInFootage } from './zoom-edits';

/** Drops what was kept for segments that are gone. A trim baseline always covers its segment. */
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
  return merge(document, {
    segmentTrimBaselines: merge(keepEntries(segmentTrimBaselines, ids), Object.fromEntries(newBaselines)),
    // Voiceovers can be muted, too.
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

/**
 * A canvas that fits its largest clip changes when that one comes or goes. The areas on a clip that is only now measured
 * were fitted to it in the project that it comes from.
 */
const keepBlursOnNewCanvas: Rule = (document, previous) => {
  if (getReferenceVideoDimensions(previous) === getReferenceVideoDimensions(document)) return document;
  const blurOverlays = previous.blurOverlays.filter(({ startTime }) => getClipDimensions(previous, startTime));
  return keepBlurStrength({ ...previous, blurOverlays }, document);
};

/** Each rule runs when an edit has replaced one of the pieces that it watches. */
const rules: [watched: (keyof RecordingProjectState)[], rule: Rule][] = [
  [['videoSegments', 'segmentTrimBaselines', 'voiceoverSegments'], keepSegmentEntries],
  [['videoSegments', 'fillerBlocks', 'voiceoverSegments'], keepVoiceoversInPlace],
  [['videoSegments', 'fillerBlocks', 'voiceoverSegments'], keepCamerasWithVoiceovers],
  [['cameraSegments', 'cameraSettingsById'], keepCameraEntries],
  [['videoSegments', 'fillerBlocks', 'zoomPoints'], keepZoomsInFootage],
  [['videoSegments', 'fillerBlocks'], keepOverlaysInSpans],
  // The size of the video on the screen, which is known sooner than those of the clips, would move texts on the others.
  [['textOverlays', 'imageOverlays', 'videoSegments', 'cropRegion', 'sourceDimensions'], fitOverlays],
  [['videoSegments', 'sourceDimensions'], keepBlursOnNewCanvas],
];

/** The step that follows every edit, so that no edit has to know about all that depends on what it changes. */
export const keepConsistent = (previous: RecordingProjectState, next: RecordingProjectState): RecordingProjectState =>
  rules.reduce(
    (document, [watched, rule]) =>
      watched.some((key) => document[key] !== previous[key]) ? rule(document, previous) : document,
    next,
  );
