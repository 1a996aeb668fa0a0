import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import { continuesSource } from '#render-model/timeline/continues-footage';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import { isSameTime } from '../../document/pieces';
import type { ById } from '../../document/recording-project';
import { WORD_TAIL_SECONDS } from './cleanup-targets';
import { EPSILON_SECONDS, isRangeCovered, type VideoRange } from './source-to-timeline';
import { getViewWords, type TranscriptView, type TranscriptWordPart } from './transcript-view';

/** Shortest clip that a cut should leave. Shorter ones would only flash up. */
const SHORTEST_REMNANT_SECONDS = 0.1;

/** Words that the user has selected, in reading order. Only a whole paragraph can be recovered after its deletion. */
export interface TranscriptSelection {
  selectionType: 'text' | 'paragraph';
  /** Id of the row with the first word. */
  paragraphId: string;
  wordIds: readonly string[];
}

const getWordsByTime = rememberFor((view: TranscriptView) =>
  getViewWords(view).toSorted((a, b) => a.timelineStart - b.timelineStart),
);

const getIndexesById = rememberFor(
  (view: TranscriptView) => new Map(getWordsByTime(view).map(({ id }, index) => [id, index])),
);

/**
 * Returns the start of the last word that has begun by a time. The value only changes if a word has to be drawn
 * differently.
 */
export function getLatestWordStart(view: TranscriptView, time: VideoTime): VideoTime {
  const words = getWordsByTime(view);
  return words[firstIndexWhere(words, ({ timelineStart }) => timelineStart > time) - 1]?.timelineStart ?? -Infinity;
}

/**
 * Returns when a word is no longer audible. That is at the end of its clip at the latest, unless the next clip
 * continues the same footage.
 */
function getTailEnd(wordEnd: VideoTime, sortedSegments: readonly VideoSegment[]): VideoTime {
  const latest = wordEnd + WORD_TAIL_SECONDS;
  let index = firstIndexWhere(sortedSegments, ({ endTime }) => endTime >= wordEnd - EPSILON_SECONDS);
  for (let clip = sortedSegments[index]; clip && clip.endTime < latest; clip = sortedSegments[index]) {
    const next = sortedSegments[++index];
    if (!next || !isSameTime(clip.endTime, next.startTime) || !continuesSource(clip, next)) return clip.endTime;
  }
  return latest;
}

/**
 * Returns the ranges of the video in which words are spoken. There is more than one if other words are between them.
 * @param sortedSegments extends each range until its last word is no longer audible, but never into the next word,
 * which would be cut with it.
 */
export function getWordRanges(
  view: TranscriptView,
  wordIds: readonly string[],
  sortedSegments?: readonly VideoSegment[],
): VideoRange[] {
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
    const end = sortedSegments ? getTailEnd(timelineEnd, sortedSegments) : timelineEnd;
    ranges.push({ timelineStart: start, timelineEnd: Math.min(end, next?.timelineStart ?? end) });
    start = null;
  }
  return mergeTimelineRanges(ranges);
}

/**
 * Extends ranges that will be deleted. Parts of clips that would be too short to recognise are added, unless they
 * contain a word.
 */
export function addRemnants(
  view: TranscriptView,
  ranges: readonly VideoRange[],
  sortedSegments: readonly VideoSegment[],
): VideoRange[] {
  const words = getWordsByTime(view);
  const isRemnant = (start: VideoTime, end: VideoTime) => {
    if (end - start >= SHORTEST_REMNANT_SECONDS) return false;
    const last = words[firstIndexWhere(words, ({ timelineStart }) => timelineStart >= end - EPSILON_SECONDS) - 1];
    return !last || last.timelineEnd <= start + EPSILON_SECONDS;
  };
  const findClip = (time: VideoTime) => {
    const clip = sortedSegments[firstIndexWhere(sortedSegments, ({ endTime }) => endTime > time + EPSILON_SECONDS)];
    return clip && clip.startTime < time - EPSILON_SECONDS ? clip : null;
  };
  const grown = ranges.map(({ timelineStart, timelineEnd }) => {
    const [first, last] = [findClip(timelineStart), findClip(timelineEnd)];
    return {
      timelineStart: first && isRemnant(first.startTime, timelineStart) ? first.startTime : timelineStart,
      timelineEnd: last && isRemnant(timelineEnd, last.endTime) ? last.endTime : timelineEnd,
    };
  });
  return mergeTimelineRanges(grown);
}

export const NO_WORDS: ReadonlySet<string> = new Set();

/** Returns the words that are completely inside the ranges. `ranges` must be sorted and not overlap. */
export function findCoveredWordIds(
  view: TranscriptView | null,
  ranges: readonly VideoRange[] | null,
): ReadonlySet<string> {
  if (!view || !ranges?.length) return NO_WORDS;
  return new Set(getWordsByTime(view).flatMap((word) => (isRangeCovered(word, ranges) ? word.id : [])));
}

/** Returns a word in lower case, without the punctuation around it. */
function normalizeTranscriptWord(text: string): string {
  const word = text.trim().toLowerCase();
  return word.replace(/^[^\p{L}\p{N}']+|[^\p{L}\p{N}']+$/gu, '') || word;
}

/** Returns the ids of other words with the same corrected text. */
export function findSimilarWordIds(view: TranscriptView, wordEdits: ById<string>, word: TranscriptWordPart): string[] {
  const keyOf = ({ id, text }: TranscriptWordPart) => normalizeTranscriptWord(getOwn(wordEdits, id) ?? text);
  const key = keyOf(word);
  return getWordsByTime(view)
    .filter((other) => other.id !== word.id && keyOf(other) === key)
    .map(({ id }) => id);
}
