import type { VideoTime } from '#contracts/base/time-axes';
import type { SubtitleCaption, SubtitlePreset, SubtitleWord } from '#contracts/project/subtitles';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import { isSameList } from '../../document/pieces';
import type { ById } from '../../document/recording-project';
import type { VideoRange } from './source-to-timeline';
import {
  getRowWords,
  getTextRows,
  type TextRow,
  type TranscriptView,
  type TranscriptWordPart,
} from './transcript-view';

const MAX_LINE_LENGTH = 42;
const MAX_LINES = 2;
/** A shorter sentence shares its caption with the next. */
const MIN_WORDS_BEFORE_SENTENCE_BREAK = 3;

export type CaptionGrouping = Pick<
  SubtitlePreset,
  'maxWordsPerCaption' | 'pauseBreakGap' | 'lingerSeconds' | 'pauseHoldSeconds'
>;

const endsSentence = ({ text }: SubtitleWord) => text.endsWith('.') || text.endsWith('!') || text.endsWith('?');

/** Fills one caption with the words from an index on. */
function takeCaption(words: readonly SubtitleWord[], from: number, grouping: CaptionGrouping) {
  const lines: SubtitleWord[][] = [];
  let lineLength = 0;
  let count = 0;
  let last: SubtitleWord | undefined;
  for (let word = words[from]; word; word = words[from + count]) {
    if (last && word.timelineStart - last.timelineEnd > grouping.pauseBreakGap) return { lines, count, isPause: true };
    // The second case is a segment that was moved to an earlier place in the middle of a paragraph.
    if (count >= grouping.maxWordsPerCaption || (last && word.timelineStart < last.timelineStart)) break;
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

function isMuted({ timelineStart, timelineEnd }: VideoRange, mutedRanges: readonly VideoRange[]): boolean {
  if (mutedRanges.length === 0) return false;
  const middle = (timelineStart + timelineEnd) / 2;
  const range = mutedRanges[firstIndexWhere(mutedRanges, (each) => each.timelineEnd >= middle)];
  return range !== undefined && range.timelineStart <= middle;
}

interface DraftCaption {
  caption: SubtitleCaption;
  /** When it ends unless another follows. */
  latestEnd: VideoTime;
  /** The one that its end was last compared with. */
  next: DraftCaption | undefined;
}

function draftCaptions(
  spoken: readonly TranscriptWordPart[],
  wordEdits: ById<string>,
  grouping: CaptionGrouping,
): DraftCaption[] {
  const drafts: DraftCaption[] = [];
  const words = spoken.map(({ id, text, timelineStart, timelineEnd }) => ({
    id,
    text: wordEdits[id] ?? text,
    timelineStart,
    timelineEnd,
  }));
  for (let from = 0; from < words.length; ) {
    const { lines, count, isPause } = takeCaption(words, from, grouping);
    if (count === 0) break;
    const [first, last] = [words[from]!, words[from + count - 1]!];
    if (isPause && !endsSentence(last)) last.text += '...';
    const latestEnd = last.timelineEnd + (isPause ? grouping.pauseHoldSeconds : grouping.lingerSeconds);
    drafts.push({
      caption: { id: `caption:${first.id}`, startTime: first.timelineStart, endTime: latestEnd, lines },
      latestEnd,
      next: undefined,
    });
    from += count;
  }
  return drafts;
}

/** A row keeps its drafts until something in them changes: most edits leave most captions as they are. */
const getDraftSource = rememberFor((row: TextRow) => {
  let last:
    | { mutedRanges: readonly VideoRange[]; inputs: readonly unknown[]; drafts: readonly DraftCaption[] }
    | undefined;
  return (mutedRanges: readonly VideoRange[], wordEdits: ById<string>, grouping: CaptionGrouping) => {
    const isUnchanged =
      last?.mutedRanges === mutedRanges && last.inputs[0] === wordEdits && last.inputs[1] === grouping;
    if (last && isUnchanged) return last.drafts;
    const spoken = getRowWords(row).filter((word) => !isMuted(word, mutedRanges));
    const inputs = [wordEdits, grouping, ...spoken];
    const drafts = isSameList(inputs, last?.inputs) ? last!.drafts : draftCaptions(spoken, wordEdits, grouping);
    last = { mutedRanges, inputs, drafts };
    return drafts;
  };
});

/**
 * The captions in the order of time.
 * @param mutedRanges in order, and not overlapping.
 */
export function buildSubtitleCaptions(
  view: TranscriptView,
  mutedRanges: readonly VideoRange[],
  wordEdits: ById<string>,
  grouping: CaptionGrouping,
): SubtitleCaption[] {
  const draftsOfRows = getTextRows(view).map((row) => getDraftSource(row)(mutedRanges, wordEdits, grouping));
  const drafts = ([] as DraftCaption[]).concat(...draftsOfRows);
  // Once segments were moved, the next caption of the transcript is not the next one of the video.
  drafts.sort((a, b) => a.caption.startTime - b.caption.startTime);
  return drafts.map((draft, index) => {
    const next = drafts[index + 1];
    if (draft.next !== next) {
      draft.next = next;
      const endTime = Math.min(draft.latestEnd, next?.caption.startTime ?? Infinity);
      if (endTime !== draft.caption.endTime) draft.caption = { ...draft.caption, endTime };
    }
    return draft.caption;
  });
}
