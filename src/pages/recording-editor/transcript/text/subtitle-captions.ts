import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { SubtitleCaption, SubtitlePreset, SubtitleWord } from '#contracts/project/subtitles';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import type { CaptionRuler } from '#render-model/text/subtitle-fit';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import type { ById } from '../../document/recording-project';
import { measureFootage, type VideoRange } from './source-to-timeline';
import {
  getRowWords,
  getTextRows,
  type TextRow,
  type TranscriptView,
  type TranscriptWordPart,
} from './transcript-view';

const MAX_LINE_LENGTH = 42;
const MAX_LINES = 2;
const ELLIPSIS = '...';
/** A sentence with fewer words shares its caption with the next one. */
const MIN_WORDS_BEFORE_SENTENCE_BREAK = 3;

type CaptionGrouping = Pick<
  SubtitlePreset,
  'maxWordsPerCaption' | 'pauseBreakGap' | 'lingerSeconds' | 'pauseHoldSeconds'
>;

/** Font size that the captions must fit, and the ruler that measures them. */
interface CaptionFont {
  ruler: CaptionRuler;
  size: number;
}

const endsSentence = ({ text }: SubtitleWord) => text.endsWith('.') || text.endsWith('!') || text.endsWith('?');

/** Returns the silence before each word in seconds. Footage that was cut out doesn't count. */
const measurePauses = (spoken: readonly TranscriptWordPart[]): number[] =>
  spoken.map(({ timelineStart, secondsCut }, index) => {
    const previous = spoken[index - 1];
    return previous ? timelineStart - previous.timelineEnd - (secondsCut - previous.secondsCut) : 0;
  });

/** Fills one caption with words, beginning at an index. */
function fillCaption(
  words: readonly SubtitleWord[],
  pauses: readonly number[],
  from: number,
  grouping: CaptionGrouping,
  font: CaptionFont | null,
) {
  const lines: SubtitleWord[][] = [];
  const widths: number[] = [];
  let lineLength = 0;
  let count = 0;
  let last: SubtitleWord | undefined;
  for (let word = words[from]; word; word = words[from + count]) {
    if (last && pauses[from + count]! > grouping.pauseBreakGap) return { lines, count, isPause: true };
    // Ends a full caption. Also ends it if the next word is earlier in the video, because a segment was moved to the
    // front in the middle of a paragraph.
    if (count >= grouping.maxWordsPerCaption || (last && word.timelineStart < last.timelineStart)) break;
    if (font) {
      const isBeforePause = pauses[from + count + 1]! > grouping.pauseBreakGap;
      widths.push(font.ruler.measure(isBeforePause ? word.text + ELLIPSIS : word.text));
      if (last && font.ruler.findFontSize(widths) < font.size) break;
    }
    const line = lines.at(-1);
    if (line && lineLength + 1 + word.text.length <= MAX_LINE_LENGTH) {
      line.push(word);
      lineLength += 1 + word.text.length;
    } else if (lines.length < MAX_LINES) {
      lines.push([word]);
      lineLength = word.text.length;
    } else break;
    count += 1;
    last = word;
    if (count >= MIN_WORDS_BEFORE_SENTENCE_BREAK && endsSentence(word)) break;
  }
  return { lines, count, isPause: false };
}

/**
 * Whether a word is muted. Each edit calls this for every word of a long transcript, so it must not allocate memory.
 */
function isMuted({ timelineStart, timelineEnd }: VideoRange, mutedRanges: readonly VideoRange[]): boolean {
  const middle = (timelineStart + timelineEnd) / 2;
  let [low, high] = [0, mutedRanges.length];
  while (low < high) {
    const index = (low + high) >> 1;
    if (mutedRanges[index]!.timelineEnd >= middle) high = index;
    else low = index + 1;
  }
  const range = mutedRanges[low];
  return range !== undefined && range.timelineStart <= middle;
}

/** Whether `spoken` contains exactly the words that aren't muted. */
function areSpoken(
  spoken: readonly TranscriptWordPart[],
  words: readonly TranscriptWordPart[],
  mutedRanges: readonly VideoRange[],
): boolean {
  let count = 0;
  for (const word of words) {
    if (isMuted(word, mutedRanges)) continue;
    if (word !== spoken[count]) return false;
    count += 1;
  }
  return count === spoken.length;
}

interface DraftCaption {
  caption: SubtitleCaption;
  spokenUntil: VideoTime;
  /** Time for which the caption stays after its last word, unless another one follows. */
  holdSeconds: number;
}

function draftCaptions(
  spoken: readonly TranscriptWordPart[],
  wordEdits: ById<string>,
  grouping: CaptionGrouping,
  font: CaptionFont | null,
): DraftCaption[] {
  const drafts: DraftCaption[] = [];
  const words = spoken.map(({ id, text, timelineStart, timelineEnd }) => ({
    id,
    text: getOwn(wordEdits, id) ?? text,
    timelineStart,
    timelineEnd,
  }));
  const pauses = measurePauses(spoken);
  for (let from = 0; from < words.length; ) {
    const { lines, count, isPause } = fillCaption(words, pauses, from, grouping, font);
    if (count === 0) break;
    const [first, last] = [words[from]!, words[from + count - 1]!];
    if (isPause && !endsSentence(last)) last.text += ELLIPSIS;
    const { timelineStart: startTime } = first;
    const { timelineEnd: spokenUntil } = last;
    const holdSeconds = isPause ? grouping.pauseHoldSeconds : grouping.lingerSeconds;
    const caption = { id: `caption:${first.id}`, startTime, endTime: spokenUntil + holdSeconds, lines };
    drafts.push({ caption, spokenUntil, holdSeconds });
    from += count;
  }
  return drafts;
}

interface RowDrafts {
  mutedRanges: readonly VideoRange[];
  wordEdits: ById<string>;
  grouping: CaptionGrouping;
  font: CaptionFont | null;
  spoken: readonly TranscriptWordPart[];
  drafts: readonly DraftCaption[];
}

/** Returns a function that creates a row's captions. It caches them, because most edits don't change most captions. */
const getCaptionBuilder = rememberFor((row: TextRow) => {
  let last: RowDrafts | undefined;
  return (
    mutedRanges: readonly VideoRange[],
    wordEdits: ById<string>,
    grouping: CaptionGrouping,
    font: CaptionFont | null,
  ) => {
    const words = getRowWords(row);
    const isSameFont = last?.font?.ruler === font?.ruler && last?.font?.size === font?.size;
    if (last?.wordEdits === wordEdits && last.grouping === grouping && isSameFont) {
      if (last.mutedRanges === mutedRanges) return last.drafts;
      if (areSpoken(last.spoken, words, mutedRanges)) {
        last.mutedRanges = mutedRanges;
        return last.drafts;
      }
    }
    const spoken = words.filter((word) => !isMuted(word, mutedRanges));
    const drafts = draftCaptions(spoken, wordEdits, grouping, font);
    last = { mutedRanges, wordEdits, grouping, font, spoken, drafts };
    return last.drafts;
  };
});

/** Parts of the video that limit how long a caption stays. */
interface PlayedVideo {
  videoSegments: readonly VideoSegment[];
  /** Ends of the segments that are followed by a title card, sorted. */
  cardTimes: readonly VideoTime[];
}

/**
 * Returns the end of a caption. It stays until the next one if less than the usual time plays between them. Gaps don't
 * count, or else the captions would disappear for a moment at each cut. A title card ends a caption.
 */
function findCaptionEnd(
  { spokenUntil, holdSeconds }: DraftCaption,
  nextStart: VideoTime,
  { videoSegments, cardTimes }: PlayedVideo,
): VideoTime {
  const usualEnd = spokenUntil + holdSeconds;
  const isFollowed =
    nextStart <= usualEnd ||
    (nextStart < Infinity && measureFootage(spokenUntil, nextStart, videoSegments) <= holdSeconds);
  const end = isFollowed ? nextStart : usualEnd;
  const cardTime = cardTimes[firstIndexWhere(cardTimes, (time) => time >= spokenUntil - TIME_TOLERANCE_SECONDS)];
  return Math.min(end, cardTime ?? end);
}

/**
 * Returns the font size for all captions, which is as large as the longest word allows. Each caption then takes only
 * the words that fit.
 */
function chooseFont(
  rows: readonly TextRow[],
  mutedRanges: readonly VideoRange[],
  wordEdits: ById<string>,
  ruler: CaptionRuler,
): CaptionFont {
  let longest = 0;
  for (const row of rows) {
    for (const word of getRowWords(row)) {
      if (!isMuted(word, mutedRanges))
        longest = Math.max(longest, ruler.measure(getOwn(wordEdits, word.id) ?? word.text));
    }
  }
  return { ruler, size: ruler.findFontSize([longest]) };
}

/**
 * Returns the captions, sorted by time.
 * @param mutedRanges sorted, without overlaps.
 * @param ruler measures words for a narrow frame. Without it, only the number of characters limits a line.
 */
export function buildSubtitleCaptions(
  view: TranscriptView,
  mutedRanges: readonly VideoRange[],
  wordEdits: ById<string>,
  grouping: CaptionGrouping,
  video: PlayedVideo,
  ruler: CaptionRuler | null = null,
): SubtitleCaption[] {
  const rows = getTextRows(view);
  const font = ruler && chooseFont(rows, mutedRanges, wordEdits, ruler);
  const draftsOfRows = rows.map((row) => getCaptionBuilder(row)(mutedRanges, wordEdits, grouping, font));
  const drafts = ([] as DraftCaption[]).concat(...draftsOfRows);
  // Sorts the captions, because moved segments play in another order than in the transcript.
  drafts.sort((a, b) => a.caption.startTime - b.caption.startTime);
  return drafts.map((draft, index) => {
    const endTime = findCaptionEnd(draft, drafts[index + 1]?.caption.startTime ?? Infinity, video);
    if (endTime !== draft.caption.endTime) draft.caption = { ...draft.caption, endTime };
    return draft.caption;
  });
}
