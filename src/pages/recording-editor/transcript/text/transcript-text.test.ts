/*
 * Checks the path from a transcript to what the editor shows: words mapped to video time, rows of
 * the view, subtitle captions and clean-up targets. Small builders make segments and spoken words,
 * and the results are reduced to short strings or rounded numbers, so that each case reads as
 * input and outcome. One test replays a series of edits on the same transcript object to compare
 * cached results with fresh ones.
 */
import { describe, expect, test } from 'vitest';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getDefaultPreset } from '#render-model/text/subtitle-presets';
import { readRows, type SpokenWord, say, transcriptOf, wordsOf } from '../testing/transcripts';
import { findTranscriptCleanupTargets, isEnglishTranscript, isFillerWord } from './cleanup-targets';
import { mapTranscriptAnchorToTimeline, type VideoRange } from './source-to-timeline';
import { buildSubtitleCaptions } from './subtitle-captions';
import { buildTranscriptView } from './transcript-view';

/** Returns a segment that shows a part of the source at a time of the video. */
const piece = (sourceStartTime: number, sourceEndTime: number, startTime = sourceStartTime): VideoSegment => ({
  id: `at ${startTime}`,
  startTime,
  endTime: startTime + sourceEndTime - sourceStartTime,
  sourceStartTime,
  sourceEndTime,
});
/**
 * Without a third argument, `piece` places footage at its source time. Video time then equals
 * source time, and a cut leaves a gap instead of pulling later footage forward.
 */
const UNCUT = [piece(0, 100)];
/**
 * Rounds away floating-point noise, and passes null through for words that aren't in the video.
 */
const rounded = (ranges: readonly (VideoRange | null)[]) =>
  ranges.map((range) => range && [range.timelineStart, range.timelineEnd].map((time) => Number(time.toFixed(4))));

// The word lasts from 2 to 3 s in source 0. A segment that shows 1 to 9 s from 11 s on puts it at
// 11 + (2 - 1) = 12 s. With an end at 2.9995 s the word loses 0.5 ms, within the tolerance of 1
// ms; at 2.998 s it loses 2 ms and is gone. Of the copies, the one at 6 s wins over the one at 22
// s, because the earliest in the video counts, not the first in the list. The third copied segment
// lies near the word but doesn't contain it.
test.each<[string, VideoSegment[], number[] | null]>([
  ['moves with its segment', [piece(1, 9, 11)], [12, 13]],
  ['spans a split', [piece(0, 2.5), piece(2.5, 9)], [2, 3]],
  ['may lose under a millisecond', [piece(0, 2.9995)], [2, 2.9995]],
  ['is gone when it loses more', [piece(0, 2.998)], null],
  ['is gone when its halves lie apart', [piece(0, 2.5), piece(2.5, 9, 4)], null],
  ['is gone with its source', [{ ...piece(0, 9), sourceIndex: 1 }], null],
  ['stands at the first of two copies', [piece(0, 9, 20), piece(1, 4, 5), piece(0.5, 1, 40)], [6, 7]],
])('a word %s', (_fact, segments, expected) => {
  expect(rounded([mapTranscriptAnchorToTimeline({ sourceIndex: 0, start: 2, end: 3 }, segments)])).toEqual([expected]);
});

describe('the view', () => {
  // Each word lasts 0.25 s, so the gaps grow: 0.25 s before "c" shows nothing, 0.375 s before "d"
  // an ellipsis, 0.875 s before "e" a new paragraph, and 2 s before "g" a pause row.
  const transcript = transcriptOf(say('a b', 0), say('c', 0.75), say('d', 1.375), say('e f', 2.5), say('g', 5));

  test('shows gaps as ellipses, paragraphs and pauses by their length', () => {
    expect(readRows(buildTranscriptView(transcript, UNCUT, []))).toEqual(['a b c … d', 'e f', '(pause)', 'g']);
  });

  test('counts only the part of a pause that is still in the video', () => {
    // The pause from 3 to 5 s keeps 0.5 s at each end. The remaining second is too short for a
    // pause row, but still separates the paragraphs. "a" is cut.
    const view = buildTranscriptView(transcript, [piece(0.25, 3.5), piece(4.5, 9)], []);
    expect(readRows(view)).toEqual(['b c … d', 'e f', 'g']);
  });

  test('keeps a row for a cut paragraph only when it can be recovered', () => {
    // Cuts the whole first paragraph, whose last word ends at 1.625 s. Only a marker with its id
    // brings back a row, which previews the lost words.
    const segments = [piece(2, 9)];
    expect(readRows(buildTranscriptView(transcript, segments, []))).toEqual(['e f', '(pause)', 'g']);
    const [row] = buildTranscriptView(transcript, segments, [{ paragraphId: 'para:0:s0' }])!.rows;
    expect(row).toMatchObject({
      kind: 'deleted',
      previewTextParts: [{ text: 'a' }, { text: 'b' }, { text: 'c' }, { id: 'preview-ellipsis:s2:375' }, { text: 'd' }],
    });
  });

  test('shows a segment without word times as one word', () => {
    // Without word times, the text can't be divided, so one word takes the whole span of the
    // segment.
    const { words: _words, ...segment } = transcript.segments[0]!;
    const view = buildTranscriptView({ ...transcript, segments: [segment] }, UNCUT, []);
    expect(wordsOf(view)).toMatchObject([{ id: 'segment-word:s0', text: 'a b', timelineEnd: 0.5 }]);
  });
});

describe('captions', () => {
  // Passes no ruler, so only the number of words and characters limits a caption. The times in
  // these cases are multiples of an eighth of a second, which floating-point numbers hold exactly,
  // so the strings need no rounding.
  const build = (
    spoken: SpokenWord[][],
    {
      segments = UNCUT,
      muted = [] as VideoRange[],
      edits = {},
      maxWordsPerCaption = 5,
      cardTimes = [] as number[],
    } = {},
  ) =>
    buildSubtitleCaptions(
      buildTranscriptView(transcriptOf(...spoken), segments, [])!,
      muted,
      edits,
      { ...getDefaultPreset(), maxWordsPerCaption, pauseHoldSeconds: 0.125 },
      { videoSegments: segments, cardTimes },
    ).map(({ lines, startTime, endTime }) => {
      const text = lines.map((line) => line.map((word) => word.text).join(' ')).join(' / ');
      return `${startTime}-${endTime} ${text}`;
    });
  // A line holds 42 characters: 20 + 1 space + 21 fills it exactly. One more character would move
  // the second word to the next line.
  const [long, rest] = ['x'.repeat(20), 'y'.repeat(21)];

  // A caption lingers 0.5 s after its last word unless another follows. In the case with cuts, "a"
  // ends at 0.25 s and only 0.125 + 0.25 = 0.375 s of footage plays before "b", so it stays until
  // 4 s. Between "b" and "c" 0.625 s plays, so "b" ends at 4.25 + 0.5 = 4.75 s. In the muted case,
  // the middle of "b" is 0.375 s, exactly the end of the muted range, which still counts as muted.
  // The case with no words allowed also proves that drafting stops instead of looping forever.
  test.each<[string, Parameters<typeof build>, string[]]>([
    ['hold five words and linger until the next', [[say('a b c d e f g', 0)]], ['0-1.25 a b c d e', '1.25-2.25 f g']],
    [
      'go on where a pause was cut away',
      [[say('a', 0), say('b', 0.625)], { segments: [piece(0, 0.25), piece(0.5, 9)] }],
      ['0-1.375 a b'],
    ],
    [
      'stay over a cut until the next, if little plays between them',
      [[say('a', 0), say('b', 4), say('c', 9)], { segments: [piece(0, 0.375), piece(3.75, 4.375), piece(8.5, 9.5)] }],
      ['0-4 a', '4-4.75 b', '9-9.75 c'],
    ],
    [
      'end at a title card',
      [[say('a', 0), say('b', 4)], { segments: [piece(0, 0.375), piece(3.75, 4.375)], cardTimes: [0.375, 4.375] }],
      ['0-0.375 a', '4-4.375 b'],
    ],
    ['end at a pause with an ellipsis', [[say('a', 0), say('b', 0.625)]], ['0-0.375 a...', '0.625-1.375 b']],
    ['end with a sentence from the third word on', [[say('a. b c? d', 0)]], ['0-0.75 a. b c?', '0.75-1.5 d']],
    [
      'have two lines of 42 characters, counted as corrected',
      [[say(`${long} b ${long} ${rest} z`, 0)], { edits: { '0.1': rest }, maxWordsPerCaption: 9 }],
      [`0-1 ${long} ${rest} / ${long} ${rest}`, '1-1.75 z'],
    ],
    [
      'leave out a word whose middle is muted',
      [[say('a b c', 0)], { muted: [{ timelineStart: 0, timelineEnd: 0.375 }] }],
      ['0.5-1.25 c'],
    ],
    [
      'all show when a later part was moved to the front',
      [[say('a b', 0), say('c', 10)], { segments: [piece(0, 10, 10), piece(10, 20, 0)] }],
      ['0-0.75 c', '10-11 a b'],
    ],
    [
      'end where a paragraph jumps back in time',
      [[say('a b c d', 0)], { segments: [piece(0, 0.5, 10), piece(0.5, 5, 0)] }],
      ['0-1 c d', '10-11 a b'],
    ],
    ['are none when none may hold a word', [[say('a', 0)], { maxWordsPerCaption: 0 }], []],
  ])('%s', (_fact, given, expected) => {
    expect(build(...given)).toEqual(expected);
  });
});

test('paragraphs and captions that outlive an edit are those of a project that is opened afresh', () => {
  // "d" lasts from 1.2 to 1.45 s, so a split at 1.25 s keeps it, while a cut from 1.2 to 1.25 s
  // removes it.
  const transcript = transcriptOf(say('a b', 0), say('c d', 0.95), say('e f', 5));
  const second = { ...piece(0, 9, 20), sourceIndex: 1 };
  const [left, middle, right] = [piece(0, 0.9), piece(0.9, 4), piece(4, 9)] as const;
  // Both objects stay the same through all edits. The caption cache compares them by identity, so
  // new ones would bypass the reuse that this test is about.
  const [corrections, preset] = [{}, getDefaultPreset()];
  // The order matters, since each step starts from the caches that the previous one left. Segments
  // are split, muted, moved, removed and brought back, and the last step returns to the uncut
  // video.
  const edits: [segments: VideoSegment[], muted: VideoRange[]][] = [
    [UNCUT, []],
    [[piece(0, 1.25), piece(1.25, 9)], []],
    [[piece(0, 1.25), piece(1.25, 9)], [{ timelineStart: 1.25, timelineEnd: 9 }]],
    [[piece(0, 1.2), piece(1.25, 9)], []],
    [[piece(0, 1.2, 10), piece(1.25, 9, 0)], []],
    [[piece(5, 9), second], [{ timelineStart: 0, timelineEnd: 5.25 }]],
    [[left, middle, right], []],
    [[left, right], []],
    [[left, middle, right], []],
    [[left, piece(0.9, 1.25), right], []],
    [[left, middle], []],
    [[middle, right], []],
    [[left, piece(0.9, 2), piece(2, 4), right], []],
    [UNCUT, []],
  ];
  for (const [segments, muted] of edits) {
    const show = (spoken: typeof transcript) => {
      const view = buildTranscriptView(spoken, segments, [])!;
      return {
        view,
        captions: buildSubtitleCaptions(view, muted, corrections, preset, { videoSegments: segments, cardTimes: [] }),
      };
    };
    // The clone has equal content but a new identity, so it can't hit what is cached for the
    // original.
    expect(show(transcript)).toEqual(show(structuredClone(transcript)));
  }
});

describe('clean-up', () => {
  const find = (spoken: SpokenWord[][], segments = UNCUT, edits = {}) =>
    findTranscriptCleanupTargets(buildTranscriptView(transcriptOf(...spoken), segments, []), segments, edits, true);

  test('takes silences from 0.42 s on, leaves their edges, and skips what is already cut', () => {
    // "a" ends at 0.25 s, exactly 0.42 s before "b". The gap before "c" is 0.38 s and stays. The
    // silence from 1.55 to 5 s becomes 1.63 to 4.92 s, and the cut from 2 to 4 s splits it into
    // two ranges.
    const spoken = [say('a', 0), say('b', 0.67), say('c', 1.3), say('d', 5)];
    const { silence } = find(spoken, [piece(0, 2), piece(4, 9)]);
    expect(rounded(silence.ranges)).toEqual([
      [0.33, 0.59],
      [1.63, 2],
      [4, 4.92],
    ]);
    expect(silence.silenceBeforeRowIds.at(-1)).toMatch(/s3$/);
  });

  test('takes runs of filler words with their tail, but never the next word', () => {
    // The corrections turn the last "um" into a real word and "hum" into a filler. "uh" ends at
    // 0.5 s, where "so" starts, so it gets no tail; "hum" ends at 2.5 s with nothing after it and
    // gets the full 0.12 s.
    const { filler } = find([say('Um, uh so um', 0), say('then hum', 2)], UNCUT, { '0.3': 'I', '1.1': 'hmm' });
    expect(filler.wordIds).toEqual(['0.0', '0.1', '1.1']);
    expect(rounded(filler.ranges)).toEqual([
      [0, 0.5],
      [2.25, 2.62],
    ]);
  });

  test('knows filler words by their sound', () => {
    const english = [' Um, ', 'err', 'ermm'];
    const fillers = ['UHH', 'mm', 'hmm', 'mmhm', 'mm-hmm'];
    // The rest must fail in both modes: letters or digits next to the sound make another word, and
    // a single "M" is too short.
    const words = [...english, ...fillers, 'umbrella', 'uh-huh', 'hum', '...', '10mm', 'öm', 'M'];
    expect(words.filter((word) => isFillerWord(word, true))).toEqual([...english, ...fillers]);
    expect(words.filter((word) => isFillerWord(word, false))).toEqual(fillers);
  });

  // The foreign sentences use "um" or "er" as ordinary words, which clean-up must not cut. A lone
  // "um" is too little text to tell the language.
  test.each([
    ['so um this is what er we have built last week', true],
    ['um acht Uhr geht er nach Hause, wo er um eine Tasse Tee bittet', false],
    ['här ser ni hur många er det är', false],
    ['um dia eu fui ao mercado comprar um pão', false],
    ['um', false],
  ])('tells whether "%s" is English', (text, isEnglish) => {
    expect(isEnglishTranscript(transcriptOf(say(text, 0)))).toBe(isEnglish);
  });
});
