import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getSegmentSourceTimelineRange } from '#render-model/timeline/timeline-time';
import { removeAudioTrack } from '../../document/audio-edits';
import { keepBlurStrength } from '../../document/blur-strength';
import { cropVideo } from '../../document/crop-edits';
import { getTimeMaps, segmentsKeepAudio } from '../../document/derived';
import { pickPieces } from '../../document/document-pieces';
import { changeOverlays, getOverlays } from '../../document/overlay-edits';
import { moveBlurs } from '../../document/overlay-places';
import { merge, shiftSpan } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { copyBlursOverGaps } from '../../document/recovered-blurs';
import { getTrimBaseline } from '../../document/segment-edits';
import { renameEntries, renameMarks, renameSettings, uniteEntries } from '../../document/segment-entries';

type IdMap = ReadonlyMap<string, string>;

const createIdMap = (items: readonly { id: string }[]): IdMap =>
  new Map(items.map(({ id }) => [id, crypto.randomUUID()]));

const shift = <Item extends { id: string; startTime: number; endTime: number }>(
  item: Item,
  seconds: number,
  id: string = crypto.randomUUID(),
): Item => ({ ...item, id, startTime: item.startTime + seconds, endTime: item.endTime + seconds });

const UNSPLIT = { splitBoundaryLeft: undefined, splitBoundaryRight: undefined };

/**
 * Adds the segment's position in its file and in the recording. With several files, `startTime` alone doesn't determine
 * them.
 */
const withSourceRange = (segment: VideoSegment) => ({
  ...segment,
  sourceIndex: segment.sourceIndex ?? 0,
  sourceStartTime: segment.sourceStartTime ?? Number(segment.startTime),
  sourceEndTime: segment.sourceEndTime ?? Number(segment.endTime),
  sourceTimelineStartTime: segment.sourceTimelineStartTime ?? Number(segment.startTime),
});

function mergeCursorData(current: CursorData | null, clip: CursorData | null, offsetMs: number): CursorData | null {
  if (!clip) return current;
  const positions = clip.positions.map((point) => ({ ...point, timestamp: point.timestamp + offsetMs }));
  const jumps = [...(offsetMs > 0 ? [0] : []), ...(clip.discontinuityTimestamps ?? [])].map((ms) => ms + offsetMs);
  return merge<CursorData>(
    {
      positions: [...(current?.positions ?? []), ...positions].sort((one, other) => one.timestamp - other.timestamp),
      discontinuityTimestamps: [...(current?.discontinuityTimestamps ?? []), ...jumps].sort(
        (one, other) => one - other,
      ),
    },
    {
      screenWidth: current?.screenWidth ?? clip.screenWidth,
      screenHeight: current?.screenHeight ?? clip.screenHeight,
      isInVideo: (!current?.positions.length || current.isInVideo) && clip.isInVideo,
    },
  );
}

function mergeAnnotations(current: AnnotationDocument | null, clip: AnnotationDocument | null, offsetMs: number) {
  if (!clip?.strokes.length) return current;
  const strokes = clip.strokes.map((stroke) => ({
    ...stroke,
    id: crypto.randomUUID(),
    startedAt: stroke.startedAt + offsetMs,
    completedAt: typeof stroke.completedAt === 'number' ? stroke.completedAt + offsetMs : null,
    ...(typeof stroke.forceFadeStartedAt === 'number' && { forceFadeStartedAt: stroke.forceFadeStartedAt + offsetMs }),
    points: stroke.points.map((point) => ({ ...point, timestamp: point.timestamp + offsetMs })),
  }));
  return { ...(current ?? clip), strokes: [...(current?.strokes ?? []), ...strokes] };
}

/** Returns the end of the footage of all segments, including trimmed footage that the user can still restore. */
const getVideoEnd = (project: RecordingProjectState) =>
  Math.max(0, ...project.videoSegments.map((segment) => getTrimBaseline(project, segment).endTime));

/**
 * Returns the recording time at which the clip's cursor track may begin. The project's own track also covers footage
 * that was trimmed from the end.
 */
const getRecordingEnd = (project: RecordingProjectState) =>
  Math.max(
    getVideoEnd(project),
    (project.cursorData?.positions.at(-1)?.timestamp ?? 0) / 1000,
    ...project.videoSegments.map(
      (segment) =>
        getSegmentSourceTimelineRange(segment).endTime + getTrimBaseline(project, segment).endTime - segment.endTime,
    ),
  );

const hasCursor = ({ cursorData }: RecordingProjectState) =>
  Boolean(cursorData?.positions.length && !cursorData.isInVideo);

/**
 * Returns the segments that must not show a cursor. If only one of the projects has a cursor track, the cursor would
 * rest on the other's footage, or appear twice.
 */
function hideForeignCursor(project: RecordingProjectState, clip: RecordingProjectState, clipIds: IdMap): string[] {
  if (hasCursor(project) === hasCursor(clip)) return [];
  const segmentIds = (hasCursor(project) ? clip : project).videoSegments.map(({ id }) => id);
  return hasCursor(project) ? renameMarks(segmentIds, clipIds) : segmentIds;
}

const isSoundKept = (project: RecordingProjectState) => project.hasRecordedAudio && segmentsKeepAudio(project);

/**
 * Returns the cursor settings of the joined project. These are the clip's if only one of the videos already contains a
 * cursor, and the project has none to draw.
 */
function mergeCursorSettings(project: RecordingProjectState, clip: RecordingProjectState) {
  const differs = Boolean(project.cursorData?.isInVideo) !== Boolean(clip.cursorData?.isInVideo);
  const takesOver = differs && !hasCursor(project) && clip.cursorData?.positions.length;
  return takesOver
    ? merge(project.cursorSettings, pickPieces(clip.cursorSettings, ['enabled', 'mode']))
    : project.cursorSettings;
}

/** Appends the clip's title cards. The first ones follow the project's last ones in the same gap between segments. */
function appendCards({ fillerBlocks, videoSegments }: RecordingProjectState, clip: RecordingProjectState) {
  const lastSlot = videoSegments.length;
  const closingCards = fillerBlocks.filter(({ sequenceIndex }) => sequenceIndex === lastSlot);
  const firstFreeOrder = Math.max(-1, ...closingCards.map(({ sequenceOrder }) => sequenceOrder ?? 0)) + 1;
  const inOrder = clip.fillerBlocks.toSorted(
    (one, other) => (one.sequenceOrder ?? 0) - (other.sequenceOrder ?? 0) || one.id.localeCompare(other.id),
  );
  const cards = clip.fillerBlocks.map((card) => ({
    ...card,
    id: crypto.randomUUID(),
    sequenceIndex: card.sequenceIndex + lastSlot,
    sequenceOrder:
      (card.sequenceIndex === 0 ? firstFreeOrder : 0) +
      inOrder.filter(({ sequenceIndex }) => sequenceIndex === card.sequenceIndex).indexOf(card),
  }));
  return [...fillerBlocks, ...cards];
}

/** End of the project on each time axis, where the clip is appended, and the new ids of the clip's items. */
interface ClipPlace {
  videoEnd: VideoTime;
  recordingEnd: RecordingTime;
  outputEnd: OutputTime;
  /** New ids of segments and voiceovers. */
  ids: IdMap;
  cameraIds: IdMap;
}

function joinSources(project: RecordingProjectState, clip: RecordingProjectState) {
  const padded = <Value>(values: readonly (Value | null)[]) =>
    project.videoSources.map((_, index) => values[index] ?? null);
  return {
    videoSources: [...project.videoSources, ...clip.videoSources],
    videoSourcePaths: [...project.videoSourcePaths, ...clip.videoSourcePaths],
    sourceDimensions: [...padded(project.sourceDimensions), ...clip.sourceDimensions],
    audioWaveformPaths: [...padded(project.audioWaveformPaths), ...clip.audioWaveformPaths],
  };
}

function joinSegments(project: RecordingProjectState, clip: RecordingProjectState, place: ClipPlace) {
  const { videoEnd, recordingEnd, ids } = place;
  const appended = clip.videoSegments.map(withSourceRange).map((segment) =>
    merge<VideoSegment>(shift(segment, videoEnd, ids.get(segment.id)), {
      ...UNSPLIT,
      sourceIndex: segment.sourceIndex + project.videoSources.length,
      sourceTimelineStartTime: segment.sourceTimelineStartTime + recordingEnd,
    }),
  );
  const extents = Object.entries(renameSettings(clip.segmentTrimBaselines, ids)).map(([id, extent]) => [
    id,
    shiftSpan(extent, videoEnd),
  ]);
  const entries = uniteEntries(project, renameEntries(clip, ids));
  return {
    ...entries,
    hiddenCursorSegmentIds: [...new Set([...entries.hiddenCursorSegmentIds, ...hideForeignCursor(project, clip, ids)])],
    videoSegments: [...project.videoSegments.map(withSourceRange), ...appended],
    segmentTrimBaselines: { ...project.segmentTrimBaselines, ...Object.fromEntries(extents) },
    duration: videoEnd + getVideoEnd(clip),
  };
}

const joinCursorAndStrokes = (
  project: RecordingProjectState,
  clip: RecordingProjectState,
  { recordingEnd }: ClipPlace,
) => ({
  cursorData: mergeCursorData(project.cursorData, clip.cursorData, recordingEnd * 1000),
  cursorSettings: mergeCursorSettings(project, clip),
  annotationData: mergeAnnotations(project.annotationData, clip.annotationData, recordingEnd * 1000),
});

function joinCameras(project: RecordingProjectState, clip: RecordingProjectState, place: ClipPlace) {
  const { videoEnd, ids, cameraIds } = place;
  const appended = clip.cameraSegments.map((segment) =>
    merge(shift(segment, videoEnd, cameraIds.get(segment.id)), {
      ...UNSPLIT,
      originalStartTime: (segment.originalStartTime ?? segment.startTime) + videoEnd,
      originalEndTime: (segment.originalEndTime ?? segment.endTime) + videoEnd,
      voiceoverSegmentId: ids.get(segment.voiceoverSegmentId ?? ''),
    }),
  );
  return {
    cameraSegments: [...project.cameraSegments, ...appended],
    cameraPathByUrl: { ...project.cameraPathByUrl, ...clip.cameraPathByUrl },
    cameraSettingsById: { ...project.cameraSettingsById, ...renameSettings(clip.cameraSettingsById, cameraIds) },
    hiddenCameraSegmentIds: [...project.hiddenCameraSegmentIds, ...renameMarks(clip.hiddenCameraSegmentIds, cameraIds)],
  };
}

function joinVoiceovers(project: RecordingProjectState, clip: RecordingProjectState, { outputEnd, ids }: ClipPlace) {
  const appended = clip.voiceoverSegments.map((voiceover) =>
    merge(shift(voiceover, outputEnd, ids.get(voiceover.id)), { placedAt: undefined }),
  );
  return {
    voiceoverSegments: [...project.voiceoverSegments, ...appended],
    voiceoverPathByUrl: { ...project.voiceoverPathByUrl, ...clip.voiceoverPathByUrl },
    voiceoverWaveformPathBySource: { ...project.voiceoverWaveformPathBySource, ...clip.voiceoverWaveformPathBySource },
  };
}

/** Joins the overlays and zooms. The overlays of `cropped` already fit the project's crop and have new ids. */
function joinOverlays(project: RecordingProjectState, cropped: RecordingProjectState, place: ClipPlace) {
  const { videoEnd, recordingEnd } = place;
  // Removes blurred areas that lie behind the end, where footage was deleted. They would cover the clip. Deleted
  // paragraphs keep copies of them.
  const blurOverlays = moveBlurs(project, [{ startTime: 0, endTime: videoEnd }], () => 0);
  const joined = changeOverlays({ ...project, blurOverlays }, (overlays, kind) => [
    ...overlays,
    ...getOverlays(cropped, kind).map((overlay) => shift(overlay, videoEnd, overlay.id)),
  ]);
  return {
    ...pickPieces(joined, ['blurOverlays', 'imageOverlays', 'textOverlays']),
    zoomPoints: [...project.zoomPoints, ...cropped.zoomPoints.map((zoom) => shift(zoom, recordingEnd))],
  };
}

/**
 * Appends another project after the last segment and gives its items new ids. The clip's look and transcript are
 * ignored.
 */
export function appendClip(project: RecordingProjectState, clip: RecordingProjectState): RecordingProjectState {
  const place: ClipPlace = {
    videoEnd: getVideoEnd(project),
    recordingEnd: getRecordingEnd(project),
    outputEnd: getTimeMaps(project).effectiveDuration,
    ids: createIdMap([...clip.videoSegments, ...clip.voiceoverSegments]),
    cameraIds: createIdMap(clip.cameraSegments),
  };
  const renamed = changeOverlays(clip, (overlays) =>
    overlays.map((overlay) => ({ ...overlay, id: crypto.randomUUID() })),
  );
  // Applies the project's crop to the clip, too.
  const cropped = cropVideo(renamed, project.cropRegion);
  const joined = {
    ...project,
    ...joinSources(project, clip),
    ...joinSegments(project, clip, place),
    ...joinCursorAndStrokes(project, clip, place),
    ...joinCameras(project, clip, place),
    ...joinVoiceovers(project, clip, place),
    ...joinOverlays(project, cropped, place),
    deletedTranscriptMarkers: copyBlursOverGaps(project, project.deletedTranscriptMarkers),
    fillerBlocks: appendCards(project, clip),
    hasRecordedAudio: project.hasRecordedAudio || clip.hasRecordedAudio,
    audioTrackEnabled: project.audioTrackEnabled || clip.audioTrackEnabled,
  };
  // Whether the audio row was removed by the user. A clip without sound must not bring the row back.
  const isSilenced = joined.hasRecordedAudio && !isSoundKept(project) && !isSoundKept(clip);
  // Adapts the clip's blurred areas, which would hide less if the clip is now displayed larger.
  return keepBlurStrength(cropped, isSilenced ? removeAudioTrack(joined) : joined);
}
