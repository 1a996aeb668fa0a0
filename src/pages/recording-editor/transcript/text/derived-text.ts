/* Functions that calculate values from a project's transcript. Each returns the same object until its inputs change. */
import type { SubtitleCaption, SubtitlePreset } from '#contracts/project/subtitles';
import { fitSubtitlePreset, getCaptionRuler } from '#render-model/text/subtitle-fit';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import { derive, getCanvasDimensions, getTimeMaps, isRecordingHeard } from '../../document/derived';
import { isSameList } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { findTranscriptCleanupTargets, isEnglishTranscript } from './cleanup-targets';
import type { VideoRange } from './source-to-timeline';
import { buildSubtitleCaptions } from './subtitle-captions';
import { buildTranscriptView } from './transcript-view';
import { findCoveredWordIds } from './word-index';

const VIEW_PIECES = ['transcriptData', 'videoSegments', 'deletedTranscriptMarkers'] as const;
const NO_CAPTIONS: readonly SubtitleCaption[] = [];

export const getTranscriptView = derive(VIEW_PIECES, (pieces) =>
  buildTranscriptView(pieces.transcriptData, pieces.videoSegments, pieces.deletedTranscriptMarkers),
);

export const getCleanupTargets = derive([...VIEW_PIECES, 'transcriptWordEdits'], (pieces) => {
  const { transcriptData, videoSegments, transcriptWordEdits } = pieces;
  const isEnglish = transcriptData !== null && isEnglishTranscript(transcriptData);
  return findTranscriptCleanupTargets(getTranscriptView(pieces), videoSegments, transcriptWordEdits, isEnglish);
});

const isSameRange = (a: VideoRange, b: VideoRange | undefined) =>
  a.timelineStart === b?.timelineStart && a.timelineEnd === b.timelineEnd;

/**
 * Returns the muted ranges, sorted and merged. Returns the same list until a range changes, so that cached captions
 * stay valid.
 */
const getMutedRanges = derive(
  ['videoSegments', 'removedVideoAudioSegmentIds'],
  (pieces): VideoRange[] => {
    const mutedIds = new Set(pieces.removedVideoAudioSegmentIds);
    return mergeTimelineRanges(
      pieces.videoSegments
        .filter(({ id }) => mutedIds.has(id))
        .map(({ startTime, endTime }) => ({ timelineStart: startTime, timelineEnd: endTime })),
    );
  },
  (a, b) => a.length === b.length && a.every((range, index) => isSameRange(range, b[index])),
);

export const getMutedWordIds = derive([...VIEW_PIECES, 'removedVideoAudioSegmentIds'], (pieces) =>
  findCoveredWordIds(getTranscriptView(pieces), getMutedRanges(pieces)),
);

const getCardTimes = derive(
  ['videoSegments', 'fillerBlocks'],
  (pieces) => {
    const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
    return validFillerBlocks.flatMap(({ sequenceIndex }) => sortedSegments[sequenceIndex - 1]?.endTime ?? []);
  },
  isSameList,
);

export const areSubtitlesShown = (document: RecordingProjectState): boolean =>
  document.showSubtitles && isRecordingHeard(document);

/** Smallest aspect ratio at which every caption fits at the usual font sizes. */
const WIDE_RATIO = 16 / 9;

let last: { inputs: unknown[]; captions: readonly SubtitleCaption[] } | undefined;

/**
 * Returns the visible captions. A change of their look alone returns the same list, except in a narrow frame, where it
 * also depends on the font.
 */
export function getSubtitleCaptions(document: RecordingProjectState): readonly SubtitleCaption[] {
  const view = areSubtitlesShown(document) && getTranscriptView(document);
  if (!view) return NO_CAPTIONS;
  const { transcriptWordEdits, activeSubtitlePreset: preset } = document;
  const mutedRanges = getMutedRanges(document);
  const grouping = [preset.maxWordsPerCaption, preset.pauseBreakGap, preset.lingerSeconds, preset.pauseHoldSeconds];
  const video = { videoSegments: document.videoSegments, cardTimes: getCardTimes(document) };
  const canvas = getCanvasDimensions(document);
  const ruler = canvas.width / canvas.height < WIDE_RATIO ? getCaptionRuler(preset, canvas) : null;
  const inputs = [view, video.cardTimes, mutedRanges, transcriptWordEdits, ruler, ...grouping];
  if (!last?.inputs.every((input, index) => input === inputs[index])) {
    const captions = buildSubtitleCaptions(view, mutedRanges, transcriptWordEdits, preset, video, ruler);
    last = { inputs, captions: last && isSameList(captions, last.captions) ? last.captions : captions };
  }
  return last.captions;
}

/** Returns the style of the captions, adapted to the size of the frame. */
export function getShownSubtitlePreset(document: RecordingProjectState): SubtitlePreset {
  return fitSubtitlePreset(getSubtitleCaptions(document), document.activeSubtitlePreset, getCanvasDimensions(document));
}
