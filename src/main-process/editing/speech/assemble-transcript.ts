/* Combines the recognised text of all clips into one transcript, with a time for every word. */
import type { TranscriptResult, TranscriptSegment } from '#contracts/project/transcript';

const WORD_GAP_SECONDS = 0.1;
const CLAUSE_GAP_SECONDS = 0.42;
/** Estimated times for a recognised word that can't be found among the speech engine's tokens. */
const MISSING_WORD = { gapSeconds: 0.05, seconds: 0.1 };

const CLAUSE_STARTERS = new Set(
  'and but so or yet nor because although though while whereas if when then now okay well'.split(' '),
);

export interface Recognition {
  text: string;
  /** Pieces of the recognised text, such as syllables. */
  tokens?: readonly string[];
  timestamps?: readonly number[];
  durations?: readonly number[];
}

export interface RecognizedClip extends Recognition {
  duration: number;
}

interface TimedWord {
  text: string;
  start: number;
  end: number;
}

interface WordGroup {
  words: TimedWord[];
  gapBefore?: number;
}

function timeWords({ text, tokens = [], timestamps = [], durations = [], duration }: RecognizedClip): TimedWord[] {
  if (tokens.length === 0 || timestamps.length === 0) return [];
  const tokenText = tokens.join('');
  const tokenOfCharacter = tokens.flatMap((token, index) => Array<number>(token.length).fill(index));
  const words: TimedWord[] = [];
  let position = 0;
  for (const word of text.match(/\S+/g) ?? []) {
    const found = tokenText.indexOf(word, position);
    if (found < 0) {
      const start = words.length > 0 ? words.at(-1)!.end + MISSING_WORD.gapSeconds : 0;
      words.push({ text: word, start, end: start + MISSING_WORD.seconds });
      continue;
    }
    position = found + word.length;
    const [first, last] = [tokenOfCharacter[found]!, tokenOfCharacter[position - 1]!];
    // Limits a word's end to the end of its clip, because the speech engine rounds times. The word would otherwise be
    // cut from the video.
    const end = Math.min(duration, (timestamps[last] ?? 0) + (durations[last] ?? 0));
    words.push({ text: word, start: timestamps[first] ?? 0, end });
  }
  return words;
}

function groupByPauses(words: readonly TimedWord[]): WordGroup[] {
  const groups: WordGroup[] = [];
  for (const [index, word] of words.entries()) {
    const gapBefore = index > 0 ? word.start - words[index - 1]!.end : undefined;
    if (gapBefore === undefined) groups.push({ words: [word] });
    else if (gapBefore >= WORD_GAP_SECONDS) groups.push({ words: [word], gapBefore });
    else groups.at(-1)!.words.push(word);
  }
  // Moves words such as "and" to the next group, since people often pause after them.
  for (const [index, { words }] of groups.entries()) {
    const next = groups[index + 1];
    if (!next || words.length < 2 || (next.gapBefore ?? 0) < CLAUSE_GAP_SECONDS) continue;
    const lastWord = words
      .at(-1)!
      .text.toLowerCase()
      .replace(/[.,!?]+$/, '');
    if (CLAUSE_STARTERS.has(lastWord)) next.words.unshift(words.pop()!);
  }
  return groups;
}

function toSegments(clip: RecognizedClip, sourceIndex: number, offset: number): TranscriptSegment[] {
  const at = (start: number, end: number) => ({
    start: start + offset,
    end: end + offset,
    anchor: { sourceIndex, start, end },
  });
  const groups = groupByPauses(timeWords(clip));
  if (groups.length === 0) {
    const text = clip.text.trim();
    return text ? [{ id: `seg:${sourceIndex}:0`, text, ...at(0, clip.duration) }] : [];
  }
  return groups.map(({ words, ...gap }, index) => ({
    id: `seg:${sourceIndex}:${index}`,
    text: words.map(({ text }) => text).join(' '),
    ...at(words[0]!.start, words.at(-1)!.end),
    ...gap,
    words: words.map(({ text, start, end }, wordIndex) => ({
      id: `word:${sourceIndex}:${index}:${wordIndex}`,
      text,
      ...at(start, end),
    })),
  }));
}

export function assembleTranscript(clips: readonly RecognizedClip[]): TranscriptResult {
  let duration = 0;
  const segments = clips.flatMap((clip, index) => {
    const own = toSegments(clip, index, duration);
    duration += clip.duration;
    if (index > 0 && own[0]) own[0] = { ...own[0], gapBefore: CLAUSE_GAP_SECONDS, forceParagraphBreakBefore: true };
    return own;
  });
  return { language: 'auto', duration, segments };
}
