import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import type { ById } from '../../document/recording-project';
import { WORD_TAIL_SECONDS } from './cleanup-targets';
import { isRangeCovered, type VideoRange } from './source-to-timeline';
import { getViewWords, type TranscriptView, type TranscriptWordPart } from './transcript-view';

/** Words that the user has picked, in reading order. A whole paragraph can be recovered after its deletion. */
export interface TranscriptSelection {
  selectionType: 'text' | 'paragraph';
  /** The row that holds the first word. */
  paragraphId: string;
  wordIds: readonly string[];
}

const getWordsByTime = rememberFor((view: TranscriptView) =>
  getViewWords(view).toSorted((a, b) => a.timelineStart - b.timelineStart),
);

const getIndexesById = rememberFor(
  (view: TranscriptView) => new Map(getWordsByTime(view).map(({ id }, index) => [id, index])),
);

/** When the latest word began that has begun at a time. It changes only when a word has to be drawn differently. */
export function getLatestWordStart(view: TranscriptView, time: VideoTime): VideoTime {
  const words = getWordsByTime(view);
  return words[firstIndexWhere(words, ({ timelineStart }) => timelineStart > time) - 1]?.timelineStart ?? -Infinity;
}

/**
 * The stretches of video in which words are said: one, unless other words were moved between them.
 * @param withTail lets the last word of each sound out, but never into the next word, which would vanish with it.
 */
export function getWordRanges(view: TranscriptView, wordIds: readonly string[], withTail = false): VideoRange[] {
  const [words, indexesById] = [getWordsByTime(view), getIndexesById(view)];
  const picked = new Int32Array(wordIds.map((id) => indexesById.get(id) ?? -1).filter((index) => index >= 0)).sort();
  const ranges: VideoRange[] = [];
  let start: VideoTime | null = null;
  for (let position = 0; position < picked.length; position++) {
    const index = picked[position]!;
    const { timelineStart, timelineEnd } = words[index]!;
    start ??= timelineStart;
    if (picked[position + 1] === index + 1) continue;
    const next = words[index + 1];
    const end = timelineEnd + (withTail ? WORD_TAIL_SECONDS : 0);
    ranges.push({ timelineStart: start, timelineEnd: Math.min(end, next?.timelineStart ?? end) });
    start = null;
  }
  return mergeTimelineRanges(ranges);
}

export const NO_WORDS: ReadonlySet<string> = new Set();

/** The words that lie wholly inside the ranges, which are in order and don't overlap. */
export function findCoveredWordIds(
  view: TranscriptView | null,
  ranges: readonly VideoRange[] | null,
): ReadonlySet<string> {
  if (!view || !ranges?.length) return NO_WORDS;
  return new Set(getWordsByTime(view).flatMap((word) => (isRangeCovered(word, ranges) ? word.id : [])));
}

/** A word without its case and the punctuation around it. */
function normalizeTranscriptWord(text: string): string {
  const word = text.trim().toLowerCase();
  return word.replace(/^[^\p{L}\p{N}']+|[^\p{L}\p{N}']+$/gu, '') || word;
}

/** The other words that read the same, with the corrections applied. */
export function findSimilarWordIds(view: TranscriptView, wordEdits: ById<string>, word: TranscriptWordPart): string[] {
  const keyOf = ({ id, text }: TranscriptWordPart) => normalizeTranscriptWord(getOwn(wordEdits, id) ?? text);
  const key = keyOf(word);
  return getWordsByTime(view)
    .filter((other) => other.id !== word.id && keyOf(other) === key)
    .map(({ id }) => id);
}
