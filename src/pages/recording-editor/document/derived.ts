/* Functions that calculate values from the project. Each returns the same object until its inputs change. */

import type { Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import { getLargestPadding } from '#render-model/compose/video-layout';
import { getCanvasReferenceDimensions } from '#render-model/frame/canvas-crop';
import {
  applyCropToCanvasReferenceDimensions,
  resolveCanvasReferenceDimensions,
} from '#render-model/frame/canvas-reference';
import { MAX_CAPTURE_FRAME_PADDING_PX } from '#render-model/screenshot/capture-framing';
import { createFootageMap, divideIntoStretches, type FootageMap } from '#render-model/timeline/footage-map';
import { getSegmentSourceIndex, sortByStartTime } from '#render-model/timeline/segment-sources';
import { createTimeMaps, type TimeMaps } from '#render-model/timeline/time-maps';
import { getSegmentSourceTimelineRange, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { isSameList, merge } from './pieces';
import { DEFAULT_AUDIO_SETTINGS } from './project-defaults';
import type { RecordingProjectState } from './recording-project';

/**
 * Creates a function that calculates a value from parts of the project, and caches it until one of them is replaced.
 */
export function derive<const Key extends keyof RecordingProjectState, Result>(
  keys: readonly Key[],
  compute: (pieces: Pick<RecordingProjectState, Key>) => Result,
  isSame: (a: Result, b: Result) => boolean = Object.is,
): (document: Pick<RecordingProjectState, Key>) => Result {
  let last: { pieces: unknown[]; result: Result } | null = null;
  return (document) => {
    if (last && keys.every((key, index) => document[key] === last?.pieces[index])) return last.result;
    const result = compute(document);
    last = {
      pieces: keys.map((key) => document[key]),
      result: last && isSame(last.result, result) ? last.result : result,
    };
    return last.result;
  };
}

export const getTimeMaps = (document: Pick<RecordingProjectState, 'videoSegments' | 'fillerBlocks'>): TimeMaps =>
  createTimeMaps(document.videoSegments, document.fillerBlocks);

/** Counts the footage that texts, images and blurs can cover. Title cards are its only borders. */
export const getVideoFootage = derive(['videoSegments', 'fillerBlocks'], (pieces): FootageMap<VideoTime> => {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
  return createFootageMap(divideIntoStretches(sortedSegments, validFillerBlocks, (segment) => segment));
});

/** Returns the time of the footage that plays next. At the end of a segment, that is the start of the next one. */
export function skipCut(document: Pick<RecordingProjectState, 'videoSegments' | 'fillerBlocks'>, time: VideoTime) {
  const next = getTimeMaps(document).sortedSegments.find(({ endTime }) => endTime > time + TIME_TOLERANCE_SECONDS);
  return next ? Math.max(time, next.startTime) : time;
}

export const getSegmentAudioSettings = (
  document: Pick<RecordingProjectState, 'videoAudioSegmentSettingsById'>,
  id: string,
): AudioSettings => getOwn(document.videoAudioSegmentSettingsById, id) ?? DEFAULT_AUDIO_SETTINGS;

export const getCameraSettings = (
  document: Pick<RecordingProjectState, 'cameraSettingsById' | 'cameraPresetSettings'>,
  id: string,
): CameraSettings => getOwn(document.cameraSettingsById, id) ?? document.cameraPresetSettings;

export const segmentsKeepAudio = derive(
  ['videoSegments', 'deletedVideoAudioSegmentIds'],
  ({ videoSegments, deletedVideoAudioSegmentIds }) => {
    const deleted = new Set(deletedVideoAudioSegmentIds);
    return videoSegments.some(({ id }) => !deleted.has(id));
  },
);

/** Whether the recording's own sound is played. Voiceovers replace it. */
export const isRecordingHeard = (
  document: Pick<RecordingProjectState, 'videoSegments' | 'deletedVideoAudioSegmentIds' | 'voiceoverSegments'>,
): boolean => document.voiceoverSegments.length === 0 && segmentsKeepAudio(document);

const isSameSize = (a: Size | null, b: Size | null) => a?.width === b?.width && a?.height === b?.height;

/** Returns the size of the largest video file in use, or that of the displayed video until the files are measured. */
export const getReferenceVideoDimensions = derive(
  ['sourceDimensions', 'videoSegments', 'sourceVideoDimensions'],
  ({ sourceDimensions, videoSegments, sourceVideoDimensions }) =>
    resolveCanvasReferenceDimensions(sourceDimensions, videoSegments) ?? sourceVideoDimensions,
  isSameSize,
);

/** Returns the size of the clip at a time, or null until it is measured. */
export function getClipDimensions(
  document: Pick<RecordingProjectState, 'videoSegments' | 'fillerBlocks' | 'sourceDimensions'>,
  time: VideoTime,
): Size | null {
  const { sortedSegments } = getTimeMaps(document);
  const next = firstIndexWhere(sortedSegments, ({ endTime }) => endTime > time + TIME_TOLERANCE_SECONDS);
  const segment = sortedSegments[next] ?? sortedSegments.at(-1);
  return (segment && document.sourceDimensions[getSegmentSourceIndex(segment)]) ?? null;
}

/** Returns the size of the composition before the canvas is cropped. */
export const getCanvasDimensions = derive(
  ['sourceDimensions', 'videoSegments', 'sourceVideoDimensions', 'settings', 'cropRegion'],
  (pieces) =>
    getCanvasReferenceDimensions(
      pieces.settings.video,
      applyCropToCanvasReferenceDimensions(getReferenceVideoDimensions(pieces), pieces.cropRegion),
    ),
  isSameSize,
);

/** Returns the maximum for the controls of the padding, in whole pixels. */
export const getPaddingLimit = (document: Parameters<typeof getCanvasDimensions>[0]): number =>
  Math.floor(
    Math.min(MAX_CAPTURE_FRAME_PADDING_PX, getLargestPadding(getCanvasDimensions(document), document.settings.video)),
  );

/**
 * Returns the project's settings and the paddings of its clips with the paddings that are drawn. On a low or narrow
 * canvas, they are smaller than those that the user has chosen.
 */
export const getDrawnPaddings = derive(
  ['sourceDimensions', 'videoSegments', 'sourceVideoDimensions', 'settings', 'cropRegion', 'segmentPaddingById'],
  (pieces): Pick<RecordingProjectState, 'settings' | 'segmentPaddingById'> => {
    const { settings, segmentPaddingById } = pieces;
    const largest = getLargestPadding(getCanvasDimensions(pieces), settings.video);
    const video = merge(settings.video, { padding: Math.min(settings.video.padding, largest) });
    const limited = Object.entries(segmentPaddingById).map(([id, padding]) => [id, Math.min(padding, largest)]);
    return {
      settings: merge(settings, { video }),
      segmentPaddingById: merge(segmentPaddingById, Object.fromEntries(limited)),
    };
  },
);

/**
 * Returns the times in the recording at which footage doesn't continue the segment before it. Moving a clip closes gaps
 * in the video, but not in the recording.
 */
const getFootageJumpsMs = rememberFor((segments: readonly VideoSegment[]) => {
  let recordingEnd: RecordingTime = 0;
  return sortByStartTime(segments)
    .map(getSegmentSourceTimelineRange)
    .flatMap(({ startTime, endTime }) => {
      const isJump = Math.abs(startTime - recordingEnd) > TIME_TOLERANCE_SECONDS && startTime > TIME_TOLERANCE_SECONDS;
      recordingEnd = endTime;
      return isJump ? [startTime * 1000] : [];
    });
});

/**
 * Returns the cursor track with a jump at every cut. Other edits return the same object, because smoothed tracks are
 * cached by it.
 */
export const getPlaybackCursorData = derive(
  ['cursorData', 'videoSegments'],
  ({ cursorData, videoSegments }): CursorData | null => {
    if (!cursorData) return null;
    const known = cursorData.discontinuityTimestamps ?? [];
    const marks = [
      ...new Set([...known.filter((mark) => Number.isFinite(mark) && mark >= 0), ...getFootageJumpsMs(videoSegments)]),
    ].sort((a, b) => a - b);
    return isSameList(marks, known) ? cursorData : { ...cursorData, discontinuityTimestamps: marks };
  },
  (a, b) => a?.positions === b?.positions && isSameList(a?.discontinuityTimestamps, b?.discontinuityTimestamps),
);
