/** Selects what a saved project needs. Videos of deleted clips and undone imports must not be saved with it. */
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { TranscriptResult } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import {
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
  getSegmentSourceTimelineStartTime,
  listPlayedSources,
} from '#render-model/timeline/segment-sources';
import { keepEntries } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { wordsOrWhole } from '../../transcript/text/transcript-view';

const ROUNDING_ERROR_MS = 0.01;

type Segments = Pick<RecordingProjectState, 'videoSegments' | 'deletedTranscriptMarkers'>;

const listNeededSegments = ({ videoSegments, deletedTranscriptMarkers }: Segments): VideoSegment[] => [
  ...videoSegments,
  ...deletedTranscriptMarkers.flatMap(({ recoverySnapshot }) => recoverySnapshot?.videoSegments ?? []),
];

/** Returns the indexes of the videos that are used by a segment or by a deleted paragraph that can be recovered. */
export const listNeededVideos = (document: Segments): Set<number> => listPlayedSources(listNeededSegments(document));

/**
 * Removes words that were spoken in other videos. Their transcript segments stay, because ids of paragraphs count them.
 */
export function keepWordsOf(
  videos: ReadonlySet<number>,
  { transcriptData, transcriptWordEdits }: Pick<RecordingProjectState, 'transcriptData' | 'transcriptWordEdits'>,
): { transcriptData: TranscriptResult | null; transcriptWordEdits: RecordingProjectState['transcriptWordEdits'] } {
  if (!transcriptData) return { transcriptData, transcriptWordEdits };
  const isKept = ({ anchor }: TranscriptResult['segments'][number]) => videos.has(anchor.sourceIndex);
  const keptIds = transcriptData.segments
    .filter(isKept)
    .flatMap((segment) => wordsOrWhole(segment).map(({ id }) => id));
  return {
    transcriptData: {
      ...transcriptData,
      segments: transcriptData.segments.map((segment) =>
        isKept(segment) ? segment : { ...segment, text: '', words: [] },
      ),
    },
    transcriptWordEdits: keepEntries(transcriptWordEdits, new Set(keptIds)),
  };
}

/**
 * Removes the parts of the cursor track and of the freehand strokes that belong to other videos. Keeps those of trimmed
 * footage, which can be restored.
 */
export function keepTracksOf(
  videos: ReadonlySet<number>,
  document: RecordingProjectState,
): Pick<RecordingProjectState, 'cursorData' | 'annotationData'> {
  const { videoSourcePaths, sourceDurations, cursorData, annotationData } = document;
  const areMeasured = [...videos].every((index) => sourceDurations[index]! > 0);
  if (videos.size === videoSourcePaths.length || !areMeasured) return { cursorData, annotationData };
  const startsMs = new Map<number, RecordingTimeMs>();
  for (const segment of listNeededSegments(document)) {
    const startTime = getSegmentSourceTimelineStartTime(segment) - getSegmentSourceStartTime(segment);
    startsMs.set(getSegmentSourceIndex(segment), 1000 * startTime);
  }
  const spans = [...startsMs].map(([index, startMs]) => ({ startMs, endMs: startMs + 1000 * sourceDurations[index]! }));
  const isKept = (timeMs: RecordingTimeMs) =>
    spans.some(({ startMs, endMs }) => timeMs >= startMs - ROUNDING_ERROR_MS && timeMs <= endMs + ROUNDING_ERROR_MS);
  return {
    cursorData: cursorData && {
      ...cursorData,
      positions: cursorData.positions.filter(({ timestamp }) => isKept(timestamp)),
    },
    annotationData: annotationData && {
      ...annotationData,
      strokes: annotationData.strokes.filter(({ points }) => points.some(({ timestamp }) => isKept(timestamp))),
    },
  };
}
