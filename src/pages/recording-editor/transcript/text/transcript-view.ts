/* The transcript as the video has it now: in paragraphs, each word at its place, and without what was cut away. */
import type { TranscriptAnchor, TranscriptResult, TranscriptSegment } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { DeletedTranscriptMarker } from '../../document/recording-project';
import { areSegmentsNear, getSegmentsNear, mapTranscriptAnchorToTimeline, type VideoRange } from './source-to-timeline';

const PARAGRAPH_GAP_SECONDS = 0.42;
const ELLIPSIS_GAP_SECONDS = 0.32;
const PAUSE_ROW_SECONDS = 1.2;

export interface PreviewWordPart {
  kind: 'word';
  id: string;
  /** As it was recognised; whoever shows it applies the corrections. */
  text: string;
}

export interface TranscriptWordPart extends PreviewWordPart, VideoRange {
  anchor: TranscriptAnchor;
}

interface EllipsisPart {
  kind: 'inline-ellipsis';
  id: string;
}

export type TranscriptTextPart = TranscriptWordPart | EllipsisPart;

/** Its id depends on the transcript alone, so it outlives every edit. Its lists include words that were cut away. */
interface TranscriptParagraph {
  id: string;
  orderIndex: number;
  originalGapBefore: number | undefined;
  segmentIds: readonly string[];
  wordIds: readonly string[];
  anchors: readonly TranscriptAnchor[];
}

export interface TextRow extends TranscriptParagraph, VideoRange {
  kind: 'text';
  textParts: readonly TranscriptTextPart[];
}

export interface DeletedRow extends TranscriptParagraph {
  kind: 'deleted';
  deletionMarkerId: string;
  previewTextParts: readonly (PreviewWordPart | EllipsisPart)[];
}

export interface PauseRow {
  kind: 'pause';
  id: string;
  /** The row that it stands in front of. */
  beforeRowId: string;
}

export type TranscriptViewRow = TextRow | DeletedRow | PauseRow;

export interface TranscriptView {
  transcriptId: string;
  duration: number;
  rows: readonly TranscriptViewRow[];
}

const isTranscriptWordPart = (part: TranscriptTextPart): part is TranscriptWordPart => part.kind === 'word';

export const getRowWords = rememberFor((row: TextRow) => row.textParts.filter(isTranscriptWordPart));

export const getTextRows = (view: TranscriptView): TextRow[] => view.rows.filter((row) => row.kind === 'text');

/** Every word that is in the video, in reading order. */
export const getViewWords = rememberFor((view: TranscriptView) =>
  ([] as TranscriptWordPart[]).concat(...getTextRows(view).map(getRowWords)),
);

/** From the first to the last word of a paragraph, in each source that it was said in. */
function getStretches(segments: readonly TranscriptSegment[]): TranscriptAnchor[] {
  const bySource = new Map<number, TranscriptAnchor>();
  for (const { anchor } of segments.flatMap((segment) => [segment, ...(segment.words ?? [])])) {
    const { sourceIndex, start, end } = anchor;
    const known = bySource.get(sourceIndex) ?? anchor;
    bySource.set(sourceIndex, { sourceIndex, start: Math.min(start, known.start), end: Math.max(end, known.end) });
  }
  return [...bySource.values()];
}

/** A paragraph keeps its row until a segment near it changes: most edits leave most of the transcript where it is. */
function createRowSource(paragraph: TranscriptParagraph, segments: readonly TranscriptSegment[]) {
  const stretches = getStretches(segments);
  let last: { near: readonly VideoSegment[]; row: TextRow | null } | undefined;
  return (videoSegments: readonly VideoSegment[]): TextRow | null => {
    if (!last || !areSegmentsNear(last.near, stretches, videoSegments)) {
      const text = buildText(segments, videoSegments);
      last = {
        near: getSegmentsNear(stretches, videoSegments),
        row: text && { kind: 'text', ...paragraph, ...text },
      };
    }
    return last.row;
  };
}

const getParagraphs = rememberFor((transcript: TranscriptResult) => {
  const groups: { gap: number | undefined; segments: TranscriptSegment[] }[] = [];
  for (const [index, segment] of transcript.segments.entries()) {
    const previous = transcript.segments[index - 1];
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
      segmentIds: segments.map(({ id }) => id),
      wordIds: segments.flatMap(({ words = [] }) => words.map(({ id }) => id)),
      anchors: segments.flatMap((segment) => wordsOrWhole(segment).map(({ anchor }) => anchor)),
    };
    return { paragraph, segments, getTextRow: createRowSource(paragraph, segments) };
  });
});

const getTranscriptId = rememberFor(
  ({ duration, segments }: TranscriptResult) => `transcript:${duration}:${segments.map(({ id }) => id).join(',')}`,
);

const asOneWord = (segment: TranscriptSegment) => ({ ...segment, id: `segment-word:${segment.id}` });
const wordsOrWhole = (segment: TranscriptSegment) => (segment.words?.length ? segment.words : [asOneWord(segment)]);

/** The recognised gap counts too, so an ellipsis stays where the silence itself was cut away. */
function ellipsisBefore(segment: TranscriptSegment, measuredGap: number, prefix: string): EllipsisPart[] {
  const gap = Math.max(measuredGap, segment.gapBefore ?? 0);
  if (gap < ELLIPSIS_GAP_SECONDS) return [];
  return [{ kind: 'inline-ellipsis', id: `${prefix}:${segment.id}:${Math.round(gap * 1000)}` }];
}

function placeWords(words: ReturnType<typeof wordsOrWhole>, videoSegments: readonly VideoSegment[]) {
  const parts: TranscriptWordPart[] = [];
  for (const { id, text, anchor } of words) {
    const range = mapTranscriptAnchorToTimeline(anchor, videoSegments);
    if (!range) continue;
    parts.push({ kind: 'word', id, text, anchor, timelineStart: range.timelineStart, timelineEnd: range.timelineEnd });
  }
  return parts;
}

function buildText(segments: readonly TranscriptSegment[], videoSegments: readonly VideoSegment[]) {
  const textParts: TranscriptTextPart[] = [];
  let range: VideoRange | null = null;
  for (const segment of segments) {
    const placed = placeWords(segment.words ?? [], videoSegments);
    const words = placed.length > 0 ? placed : placeWords([asOneWord(segment)], videoSegments);
    const [first, last] = [words[0], words.at(-1)];
    if (!first || !last) continue;
    if (range) textParts.push(...ellipsisBefore(segment, first.timelineStart - range.timelineEnd, 'ellipsis'));
    range ??= { timelineStart: first.timelineStart, timelineEnd: 0 };
    range.timelineEnd = last.timelineEnd;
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

/** The seconds between two times that are still in the video. */
function keptSecondsBetween(start: number, end: number, sortedSegments: readonly VideoSegment[]): number {
  let seconds = 0;
  let index = firstIndexWhere(sortedSegments, ({ endTime }) => endTime > start);
  for (let segment = sortedSegments[index]; segment && segment.startTime < end; segment = sortedSegments[++index]) {
    seconds += Math.max(0, Math.min(segment.endTime, end) - Math.max(segment.startTime, start));
  }
  return seconds;
}

export function buildTranscriptView(
  transcript: TranscriptResult | null,
  videoSegments: readonly VideoSegment[],
  markers: readonly Pick<DeletedTranscriptMarker, 'id' | 'paragraphId'>[],
): TranscriptView | null {
  if (!transcript) return null;
  const markerIds = new Map(markers.map(({ paragraphId, id }) => [paragraphId, id]));
  const sortedSegments = sortByStartTime(videoSegments);
  const rows: TranscriptViewRow[] = [];
  let previous: TextRow | DeletedRow | undefined;

  for (const { paragraph, segments, getTextRow } of getParagraphs(transcript)) {
    let row: TextRow | DeletedRow | null = getTextRow(videoSegments);
    if (!row) {
      const deletionMarkerId = markerIds.get(paragraph.id);
      if (deletionMarkerId === undefined) continue;
      row = { kind: 'deleted', ...paragraph, deletionMarkerId, previewTextParts: buildPreview(segments) };
    }

    const pause =
      previous?.kind === 'text' && row.kind === 'text'
        ? keptSecondsBetween(previous.timelineEnd, row.timelineStart, sortedSegments)
        : (row.originalGapBefore ?? 0);
    if (previous && pause >= PAUSE_ROW_SECONDS)
      rows.push({ kind: 'pause', id: `pause:${row.id}`, beforeRowId: row.id });
    rows.push(row);
    previous = row;
  }
  return { transcriptId: getTranscriptId(transcript), duration: transcript.duration, rows };
}
