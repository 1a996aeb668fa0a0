/*
 * Finds the silences and filler words of a transcript that could be cut, and reports them as
 * ranges of video time. Both searches walk the words of the view in order, measure in source time
 * and convert each hit through the current segments, so footage that is already cut drops out.
 * Times are only compared between neighbouring words of the same source, because each source has
 * its own clock. The caller says whether the transcript is English, which decides how many words
 * count as fillers.
 */
import { franc } from 'franc-min';
import { getOwn } from '#contracts/base/get-own';
import type { TranscriptResult } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import type { ById } from '../../document/recording-project';
import { EPSILON_SECONDS, sourceRangeToTimelineRanges, type VideoRange } from './source-to-timeline';
import {
  getRowWords,
  getTextRows,
  getViewWords,
  type TranscriptView,
  type TranscriptWordPart,
} from './transcript-view';

/**
 * Shortest gap between two words that counts as a silence. At exactly 0.42 s, 0.08 s stays on each
 * side and 0.26 s is cut.
 */
const MIN_SILENCE_SECONDS = 0.42;
/** Length of the silence that "Remove silences" keeps on both sides of a cut. */
const KEPT_SILENCE_SECONDS = 0.08;
/** Time for which a word is still audible after its recognised end. */
export const WORD_TAIL_SECONDS = 0.12;

/** Filler words in any language. Only punctuation may surround them, because "10mm" and "öm" are real words. */
const FILLER_WORD = /^[^\p{L}\p{N}]*(?:u+h+|m{2,}|h+m+|m+hm|m+-h+m+)[^\p{L}\p{N}]*$/iu;
/** Filler words in English only. They are common words in German, Swedish or Portuguese. */
const ENGLISH_FILLER_WORD = /^[^\p{L}\p{N}]*(?:u+m+|e+r+|e+rm+)[^\p{L}\p{N}]*$/iu;

export type CleanupKind = 'silence' | 'filler';

export interface CleanupTarget {
  ranges: readonly VideoRange[];
  wordIds: readonly string[];
  /**
   * Rows with a word that follows a cut silence. Stays empty for fillers, just as `wordIds` does
   * for silences.
   */
  silenceBeforeRowIds: readonly string[];
}

type TranscriptCleanupTargets = Readonly<Record<CleanupKind, CleanupTarget>>;

const NOTHING: CleanupTarget = { ranges: [], wordIds: [], silenceBeforeRowIds: [] };
const EMPTY_TRANSCRIPT_CLEANUP_TARGETS: TranscriptCleanupTargets = { silence: NOTHING, filler: NOTHING };

export const isFillerWord = (text: string, isEnglish: boolean): boolean =>
  FILLER_WORD.test(text) || (isEnglish && ENGLISH_FILLER_WORD.test(text));

/**
 * Judges the recognised text, without the user's corrections. `franc` answers "und" for very short
 * text, so such a transcript counts as not English.
 */
export const isEnglishTranscript = rememberFor(
  ({ segments }: TranscriptResult): boolean => franc(segments.map(({ text }) => text).join(' ')) === 'eng',
);

function findSilences(view: TranscriptView, segments: readonly VideoSegment[]): CleanupTarget {
  const ranges: VideoRange[] = [];
  const rowIds = new Set<string>();
  // Outlives the row loop, so that a silence between two rows is found too. It belongs to the row
  // of the word after it.
  let previous: TranscriptWordPart['anchor'] | undefined;
  for (const row of getTextRows(view)) {
    for (const { anchor } of getRowWords(row)) {
      const { sourceIndex } = anchor;
      // The epsilon keeps a gap of 0.42 s from being missed when the subtraction yields slightly
      // less.
      if (
        previous?.sourceIndex === sourceIndex &&
        anchor.start - previous.end + EPSILON_SECONDS >= MIN_SILENCE_SECONDS
      ) {
        const [start, end] = [previous.end + KEPT_SILENCE_SECONDS, anchor.start - KEPT_SILENCE_SECONDS];
        const found = sourceRangeToTimelineRanges({ sourceIndex, start, end }, segments);
        ranges.push(...found);
        if (found.length > 0) rowIds.add(row.id);
      }
      previous = anchor;
    }
  }
  return { ...NOTHING, ranges: mergeTimelineRanges(ranges), silenceBeforeRowIds: [...rowIds] };
}

function findFillers(
  view: TranscriptView,
  segments: readonly VideoSegment[],
  wordEdits: ById<string>,
  isEnglish: boolean,
): CleanupTarget {
  const words = getViewWords(view);
  // A corrected word is judged by its correction, so an edit can make or unmake a filler.
  const isFiller = ({ id, text }: TranscriptWordPart) => isFillerWord(getOwn(wordEdits, id) ?? text, isEnglish);
  const ranges: VideoRange[] = [];
  const wordIds: string[] = [];
  let runStart: number | null = null;
  for (let index = 0; index < words.length; index++) {
    const word = words[index]!;
    if (!isFiller(word)) continue;
    const { sourceIndex } = word.anchor;
    wordIds.push(word.id);
    // Keeps the start of the first filler while the run goes on, so that neighbouring fillers
    // become one range, including the gaps between them.
    runStart ??= word.anchor.start;
    const next = words[index + 1]?.anchor.sourceIndex === sourceIndex ? words[index + 1] : undefined;
    if (next && isFiller(next)) continue;
    // The tail must not reach into the next word: a filler that ends at 0.5 s is cut until 0.62 s,
    // but only until 0.5 s if a word starts there.
    const end = Math.min(word.anchor.end + WORD_TAIL_SECONDS, next?.anchor.start ?? Infinity);
    ranges.push(...sourceRangeToTimelineRanges({ sourceIndex, start: runStart, end }, segments));
    runStart = null;
  }
  return { ...NOTHING, ranges: mergeTimelineRanges(ranges), wordIds };
}

/** Returns what "Remove silences" and "Remove filler words" would cut. */
export function findTranscriptCleanupTargets(
  view: TranscriptView | null,
  segments: readonly VideoSegment[],
  wordEdits: ById<string>,
  isEnglish: boolean,
): TranscriptCleanupTargets {
  if (!view) return EMPTY_TRANSCRIPT_CLEANUP_TARGETS;
  return { silence: findSilences(view, segments), filler: findFillers(view, segments, wordEdits, isEnglish) };
}
