/*
 * The transcript of the edited video: paragraphs with the current time of each word, without words that were cut out.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { TranscriptAnchor, TranscriptResult, TranscriptSegment } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { changeEach } from '../../document/pieces';
import type { DeletedTranscriptMarker } from '../../document/recording-project';
import {
  findChangedSpan,
  mapTranscriptAnchorToTimeline,
  measureFootage,
  type SourceSpan,
  type VideoRange,
} from './source-to-timeline';

const PARAGRAPH_GAP_SECONDS = 0.42;
const ELLIPSIS_GAP_SECONDS = 0.32;
const PAUSE_ROW_SECONDS = 1.2;
const SHORTEST_WORD_SECONDS = 0.04;

interface PreviewWordPart {
  kind: 'word';
  id: string;
  /** Recognised text, without the user's corrections. */
  text: string;
}

export interface TranscriptWordPart extends PreviewWordPart, VideoRange {
  anchor: TranscriptAnchor;
  /** Seconds that were cut out of the paragraph before this word. */
  secondsCut: number;
}

interface EllipsisPart {
  kind: 'inline-ellipsis';
  id: string;
}

export type TranscriptTextPart = TranscriptWordPart | EllipsisPart;

/**
 * A paragraph of the original transcript. Its id stays the same after edits, and its lists include words that were cut
 * out.
 */
interface TranscriptParagraph {
  id: string;
  orderIndex: number;
  originalGapBefore: number | undefined;
  wordIds: readonly string[];
  anchors: readonly TranscriptAnchor[];
}

export interface TextRow extends TranscriptParagraph, VideoRange {
  kind: 'text';
  textParts: readonly TranscriptTextPart[];
}

export interface DeletedRow extends TranscriptParagraph {
  kind: 'deleted';
  previewTextParts: readonly (PreviewWordPart | EllipsisPart)[];
}

interface PauseRow {
  kind: 'pause';
  id: string;
  /** Id of the row behind the pause. */
  beforeRowId: string;
}

type TranscriptViewRow = TextRow | DeletedRow | PauseRow;

export interface TranscriptView {
  transcriptId: string;
  duration: number;
  rows: readonly TranscriptViewRow[];
}

const isTranscriptWordPart = (part: TranscriptTextPart): part is TranscriptWordPart => part.kind === 'word';

export const getRowWords = rememberFor((row: TextRow) => row.textParts.filter(isTranscriptWordPart));

export const getTextRows = (view: TranscriptView): TextRow[] => view.rows.filter((row) => row.kind === 'text');

/** Returns all words that are in the video, in reading order. */
export const getViewWords = rememberFor((view: TranscriptView) =>
  ([] as TranscriptWordPart[]).concat(...getTextRows(view).map(getRowWords)),
);

/** Returns a range of source times that contains all words of a paragraph, even if they come from different files. */
function getSourceSpan(segments: readonly TranscriptSegment[]): SourceSpan {
  const anchors = segments.flatMap(({ anchor, words = [] }) => [anchor, ...words.map((word) => word.anchor)]);
  return { start: Math.min(...anchors.map(({ start }) => start)), end: Math.max(...anchors.map(({ end }) => end)) };
}

/**
 * Gives words without a duration some time of the next word. The speech recognition returns such words, which could
 * otherwise be neither cut nor muted.
 */
function ensureWordDurations(segments: readonly TranscriptSegment[]): readonly TranscriptSegment[] {
  let lengthened: TranscriptAnchor | undefined;
  return changeEach(segments, (segment) => {
    const words = changeEach(segment.words ?? [], (word) => {
      const { sourceIndex, start, end } = word.anchor;
      const from = lengthened?.sourceIndex === sourceIndex ? Math.max(start, lengthened.end) : start;
      if (from === start && end > start) return word;
      lengthened = { sourceIndex, start: from, end: Math.max(end, from + SHORTEST_WORD_SECONDS) };
      return { ...word, anchor: lengthened };
    });
    return words === segment.words || !segment.words ? segment : { ...segment, words: [...words] };
  });
}

const getParagraphs = rememberFor((transcript: TranscriptResult) => {
  const groups: { gap: number | undefined; segments: TranscriptSegment[] }[] = [];
  const allSegments = ensureWordDurations(transcript.segments);
  for (const [index, segment] of allSegments.entries()) {
    const previous = allSegments[index - 1];
    const gap = previous && (segment.gapBefore ?? Math.max(0, segment.start - previous.end));
    const opens = gap === undefined || segment.forceParagraphBreakBefore || gap >= PARAGRAPH_GAP_SECONDS;
    if (opens) groups.push({ gap, segments: [segment] });
    else groups.at(-1)!.segments.push(segment);
  }
  return groups.map(({ gap, segments }, orderIndex) => {
    const paragraph: TranscriptParagraph = {
      id: `para:${orderIndex}:${segments[0]!.id}`,
      orderIndex,
      originalGapBefore: gap,
      wordIds: segments.flatMap(({ words = [] }) => words.map(({ id }) => id)),
      anchors: segments.flatMap((segment) => wordsOrWhole(segment).map(({ anchor }) => anchor)),
    };
    const pauseBefore: PauseRow = { kind: 'pause', id: `pause:${paragraph.id}`, beforeRowId: paragraph.id };
    return { paragraph, segments, stretch: getSourceSpan(segments), pauseBefore };
  });
});

/**
 * Returns a function that creates the row of each paragraph, or null if all of it was cut out. Rows are cached until a
 * segment near them changes, because most edits affect only a small part.
 */
const getRowBuilder = rememberFor((transcript: TranscriptResult) => {
  const paragraphs = getParagraphs(transcript);
  let latestSegments: readonly VideoSegment[] = [];
  let rows: readonly (TextRow | null)[] = paragraphs.map(() => null);
  return (videoSegments: readonly VideoSegment[]) => {
    const changed = findChangedSpan(latestSegments, videoSegments);
    rows = paragraphs.map(({ paragraph, segments, stretch }, index) => {
      if (stretch.end < changed.start || stretch.start > changed.end) return rows[index]!;
      const text = buildText(segments, videoSegments);
      return text && { kind: 'text', ...paragraph, ...text };
    });
    latestSegments = videoSegments;
    return rows;
  };
});

const getTranscriptId = rememberFor(
  ({ duration, segments }: TranscriptResult) => `transcript:${duration}:${segments.map(({ id }) => id).join(',')}`,
);

const asOneWord = (segment: TranscriptSegment) => ({ ...segment, id: `segment-word:${segment.id}` });
export const wordsOrWhole = (segment: TranscriptSegment) =>
  segment.words?.length ? segment.words : [asOneWord(segment)];

/**
 * Returns an ellipsis for a pause. The recognised pause counts too, so that the ellipsis stays when the silence was cut
 * out.
 */
function ellipsisBefore(segment: TranscriptSegment, measuredGap: number, prefix: string): EllipsisPart[] {
  const gap = Math.max(measuredGap, segment.gapBefore ?? 0);
  if (gap < ELLIPSIS_GAP_SECONDS) return [];
  return [{ kind: 'inline-ellipsis', id: `${prefix}:${segment.id}:${Math.round(gap * 1000)}` }];
}

/** Returns how many seconds were cut out between two words. Ignores rounding errors. */
function measureCut(start: VideoTime, end: VideoTime, videoSegments: readonly VideoSegment[]): number {
  if (end - start <= TIME_TOLERANCE_SECONDS) return 0;
  const seconds = end - start - measureFootage(start, end, videoSegments);
  return seconds > TIME_TOLERANCE_SECONDS ? seconds : 0;
}

/** @param before last word of the paragraph so far. */
function placeWords(
  words: ReturnType<typeof wordsOrWhole>,
  videoSegments: readonly VideoSegment[],
  before: TranscriptWordPart | undefined,
) {
  const parts: TranscriptWordPart[] = [];
  let previous = before;
  for (const { id, text, anchor } of words) {
    const range = mapTranscriptAnchorToTimeline(anchor, videoSegments);
    if (!range) continue;
    const { timelineStart, timelineEnd } = range;
    const secondsCut = previous
      ? previous.secondsCut + measureCut(previous.timelineEnd, timelineStart, videoSegments)
      : 0;
    previous = { kind: 'word', id, text, anchor, timelineStart, timelineEnd, secondsCut };
    parts.push(previous);
  }
  return parts;
}

function buildText(segments: readonly TranscriptSegment[], videoSegments: readonly VideoSegment[]) {
  const textParts: TranscriptTextPart[] = [];
  let range: VideoRange | null = null;
  let previous: TranscriptWordPart | undefined;
  for (const segment of segments) {
    const words = placeWords(wordsOrWhole(segment), videoSegments, previous);
    const [first, last] = [words[0], words.at(-1)];
    if (!first || !last) continue;
    if (range) textParts.push(...ellipsisBefore(segment, first.timelineStart - range.timelineEnd, 'ellipsis'));
    range ??= { timelineStart: first.timelineStart, timelineEnd: 0 };
    range.timelineEnd = last.timelineEnd;
    previous = last;
    for (const word of words) textParts.push(word);
  }
  return range && { ...range, textParts };
}

const buildPreview = (segments: readonly TranscriptSegment[]): DeletedRow['previewTextParts'] =>
  segments.flatMap((segment, index) => {
    const words = wordsOrWhole(segment);
    const lastBefore = index > 0 ? wordsOrWhole(segments[index - 1]!).at(-1) : undefined;
    return [
      ...(lastBefore ? ellipsisBefore(segment, words[0]!.start - lastBefore.end, 'preview-ellipsis') : []),
      ...words.map(({ id, text }): PreviewWordPart => ({ kind: 'word', id, text })),
    ];
  });

export function buildTranscriptView(
  transcript: TranscriptResult | null,
  videoSegments: readonly VideoSegment[],
  markers: readonly Pick<DeletedTranscriptMarker, 'paragraphId'>[],
): TranscriptView | null {
  if (!transcript) return null;
  const markedIds = new Set(markers.map(({ paragraphId }) => paragraphId));
  const textRows = getRowBuilder(transcript)(videoSegments);
  const rows: TranscriptViewRow[] = [];
  let previous: TextRow | DeletedRow | undefined;

  getParagraphs(transcript).forEach(({ paragraph, segments, pauseBefore }, index) => {
    let row: TextRow | DeletedRow | null = textRows[index]!;
    if (!row) {
      if (!markedIds.has(paragraph.id)) return;
      row = { kind: 'deleted', ...paragraph, previewTextParts: buildPreview(segments) };
    }

    const pauseSeconds =
      previous?.kind === 'text' && row.kind === 'text'
        ? measureFootage(previous.timelineEnd, row.timelineStart, videoSegments)
        : (row.originalGapBefore ?? 0);
    if (previous && pauseSeconds >= PAUSE_ROW_SECONDS) rows.push(pauseBefore);
    rows.push(row);
    previous = row;
  });
  return { transcriptId: getTranscriptId(transcript), duration: transcript.duration, rows };
}
