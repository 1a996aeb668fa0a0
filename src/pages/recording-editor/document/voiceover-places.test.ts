/*
 * Checks where voiceovers begin after the clips, title cards or voiceovers of a sample project are
 * edited. Each test builds its own editor, sends edits through its handles and then reads the
 * start times or the order back from the project. Edits within a test build on each other, so
 * later expectations depend on the earlier steps.
 */
import { expect, test } from 'vitest';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { createSampleEditor } from '../testing/sample-editor';
import { addVoiceover } from '../voiceover/place-take';
import { findById } from './pieces';

/**
 * The id is made from the recorded start and doesn't change when the clip moves, so `at 5` still
 * finds a voiceover that now begins elsewhere.
 */
const voice = (startTime: number, endTime: number) => ({
  id: `at ${startTime}`,
  audioUrl: 'voice.webm',
  startTime,
  endTime,
});

/**
 * Creates three clips, a title card of one second before the last one, and four voiceovers. The third begins on the
 * card.
 */
function setUp() {
  const sample = createSampleEditor([
    [0, 5],
    [5, 10],
    [10, 20],
  ]);
  const { cards, project } = sample;
  const addSecond = (slot: number) => {
    const id = sample.addCard(slot);
    cards.update(id, { duration: 1 });
    return id;
  };
  // The card plays from 10 s to 11 s, so the last clip begins at 11 s. The voiceover at 12 s
  // therefore lies on second 11 of the recording.
  const cardId = addSecond(2);
  for (const clip of [voice(1, 2), voice(5, 7), voice(10.25, 11.5), voice(12, 15)]) {
    sample.editor.edit((document) => addVoiceover(document, clip, null));
  }
  // Keeps the order of the project's list, not of time: a card moved to the front gives 2, 6,
  // 0.25, 12. Rounding to milliseconds hides floating-point errors.
  const starts = () => project().voiceoverSegments.map(({ startTime }) => Math.round(startTime * 1000) / 1000);
  return { ...sample, addSecond, cardId, starts };
}

type Sample = ReturnType<typeof setUp>;

// Expected starts include waiting. Removing `a` puts the first two voiceovers both at 0 s, and the
// second waits until the first ends at 1 s. When clips change places, the times stay as they were.
test.each<[string, (sample: Sample) => void, number[]]>([
  ['a title card in front', ({ addSecond }) => void addSecond(0), [2, 6, 11.25, 13]],
  ['a title card in the cut at which one begins', ({ addSecond }) => void addSecond(1), [1, 6, 11.25, 13]],
  ['a cut', ({ segments }) => segments.remove('a'), [0, 1, 5.25, 7]],
  ['a trim', ({ segments }) => void segments.update('a', { startTime: 0.5 }), [0.5, 4.5, 9.75, 11.5]],
  ['a speed', ({ segments }) => void segments.update('a', { speed: 0.5 }), [2, 10, 15.25, 17]],
  ['a longer title card', ({ cards, cardId }) => void cards.update(cardId, { duration: 3 }), [1, 5, 10.25, 14]],
  ['a title card that moves', ({ cards, cardId }) => void cards.move(cardId, 0), [2, 6, 0.25, 12]],
  ['a title card that goes', ({ cards, cardId }) => void cards.remove(cardId), [1, 5, 10, 11.25]],
  ['clips that change places', ({ segments }) => segments.move('b', 0), [1, 5, 10.25, 12]],
])('voiceovers stay with what they begin at: %s', (_edit, edit, expected) => {
  const sample = setUp();
  edit(sample);
  expect(sample.starts()).toEqual(expected);
});

test('a voiceover waits for the one before it, and returns to its picture when there is room', () => {
  const { segments, audio, project, starts } = setUp();
  // At speed 5, `b` lasts 1 s and the card begins at 6 s. The third voiceover belongs at 6.25 s
  // but waits for the second to end at 7 s, and so delays the fourth to 8.25 s.
  segments.update('b', { speed: 5 });
  expect(starts()).toEqual([1, 5, 7, 8.25]);
  segments.update('b', { speed: 1 });
  expect(starts()).toEqual([1, 5, 10.25, 12]);
  expect(project().voiceoverSegments.some((clip) => 'placedAt' in clip)).toBe(false);

  segments.update('b', { speed: 5 });
  audio.remove('at 5');
  expect(starts()).toEqual([1, 6.25, 8]);
  segments.update('b', { speed: 10 });
  // At speed 10, the last clip begins at 6.5 s, so 9 s is 2.5 s into it. At speed 5 it begins at 7
  // s, which gives 9.5 s.
  audio.moveVoiceover('at 12', { startTime: 9, endTime: 12 });
  segments.update('b', { speed: 5 });
  // The last voiceover is where it was moved to, not where it was recorded.
  expect(starts()).toEqual([1, 6.25, 9.5]);
});

test('trimming a voiceover lets none overtake it, and what was cut off comes back', () => {
  const { segments, audio, project, starts } = setUp();
  segments.update('b', { speed: 5 });
  const trimStart = (id: string, seconds: number) => {
    const { startTime, endTime } = findById(project().voiceoverSegments, id)!;
    audio.moveVoiceover(id, { startTime: startTime + seconds, endTime });
    return starts();
  };
  // The third voiceover waits until 7 s, when the second one ends. Trimming its start doesn't change that.
  expect(trimStart('at 10.25', 0.5)).toEqual([1, 5, 7, 8]);
  expect(trimStart('at 10.25', -0.5)).toEqual([1, 5, 7, 8.25]);
  // Shortens the second voiceover and restores it, which must leave the waiting ones where they
  // were.
  for (const endTime of [6.5, 7]) audio.moveVoiceover('at 5', { startTime: 5, endTime });
  expect(starts()).toEqual([1, 5, 7, 8.25]);
  segments.update('b', { speed: 1 });
  expect(starts()).toEqual([1, 5, 10.25, 12]);

  segments.update('b', { speed: 5 });
  // The third voiceover was placed at 6.25 s, before the new start of the second one.
  expect(trimStart('at 5', 1.5)).toEqual([1, 6.5, 7, 8.25]);
  audio.remove('at 5');
  // The third voiceover now begins at 6.5 s instead of 6.25 s, because the trim moved its place to
  // the new start of the second.
  expect(starts()).toEqual([1, 6.5, 8]);
});

// With these speeds, the times of one moment differ by rounding errors.
test.each([1.037, 1.407])('two voiceovers on a deleted title card keep their order in later edits (%d)', (speed) => {
  const { segments, cards, cardId, editor, project } = setUp();
  // Makes room on the card for two more voiceovers, at 3 s and 4 s after its start.
  cards.update(cardId, { duration: 5 });
  segments.update('a', { speed });
  const { timelineStart } = editor.getTimeMaps().fillerTimelineRangesById[cardId]!;
  for (const start of [timelineStart + 3, timelineStart + 4]) {
    editor.edit((document) => addVoiceover(document, voice(start, start + 0.5), null));
  }
  cards.remove(cardId);
  const listIds = () => sortByStartTime(project().voiceoverSegments).map(({ id }) => id);
  // Taken after the card is gone, when its voiceovers share one moment of footage and only waiting
  // keeps them apart.
  const order = listIds();
  for (const time of [0.5, 1, 12, 14]) segments.split(time);
  segments.update('b', { speed: 1 + speed / 7 });
  expect(listIds()).toEqual(order);
});
