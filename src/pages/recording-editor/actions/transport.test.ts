/*
 * These tests drive the playhead commands against a sample editor built from `[start, end]` clips
 * in video seconds. Each test makes its own editor, sends it seeks, steps, hovers or edits, and
 * then reads the store snapshot, the view or the playhead's output time. Video time and output
 * time differ once footage is cut or title cards are added, so many expected numbers are
 * conversions between the two.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSampleEditor } from '../testing/sample-editor';

// Runs the callback at once, so playback that the transport puts off to the next frame has already
// begun when the tests read `isPlaying`.
beforeEach(() => void vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback()));
afterEach(() => void vi.unstubAllGlobals());

/**
 * Two clips of 4 s with 3 s cut out between them. Without cards, output 0 to 4 shows video 1 to 5,
 * and output 4 to 8 shows video 8 to 12.
 */
const withGap = () =>
  createSampleEditor([
    [1, 5],
    [8, 12],
  ]);

// A time in the gap goes to the nearer edge: 7.3 is 0.7 s from 8 but 2.3 s from 5. At 6.5 both are
// 1.5 s away, and the earlier clip wins.
test.each([
  [7.3, 8],
  [6, 5],
  [6.5, 5],
  [0, 1],
  [99, 12],
  [9, 9],
])('a seek to %d s lands on %d s', (time, landing) => {
  expect(withGap().transport.seek(time)).toBe(landing);
});

// In floating point, 0.1 + 0.2 is slightly more than 0.3, so 0.3 matches the end of the first clip
// as well as the start of the second. Being a start must win, or the seek would step back to
// 0.299, before the card. The expected 5.3 is 0.3 s of footage plus a 5 s card.
test('the start of a clip lies behind the title card before it, also when the clip before ends a rounding error later', () => {
  const { transport, addCard } = createSampleEditor([
    [0, 0.1 + 0.2],
    [0.3, 12],
  ]);
  addCard(1);
  transport.seek(0.3);
  expect(transport.getPlayheadOutputTime()).toBeCloseTo(5.3);
});

test('steps cross a cut in both directions, and count only what is left of the footage', () => {
  const { transport, editor } = withGap();
  transport.seek(4);
  // From 5, a step of 1 gives 6, which crosses the cut and gains its 3 s: 9. From 12, a step of -5
  // gives 7 and loses 3 s: 4.
  const places = [1, 1, 5, -5, -1, -5].map((seconds) => {
    transport.step(seconds);
    return editor.store.getSnapshot().currentTime;
  });
  expect(places).toEqual([5, 9, 12, 4, 3, 1]);
});

test('on a title card, steps go along the card and then on to the video beside it', () => {
  const { transport, editor, addCard } = withGap();
  for (const slot of [0, 1, 2]) addCard(slot);
  const { fillerTimelineRangesById: ranges, effectiveDuration } = editor.getTimeMaps();
  // Results are relative to the card's start, so a negative one lies before the card. Each call
  // first seeks to 1 s into the card.
  const placesFrom = (card: number, steps: number[]) => {
    const start = Object.values(ranges)[card]!.timelineStart;
    transport.seekFromTimeline(0, { timelineTime: start + 1 });
    return steps.map((seconds) => {
      transport.step(seconds);
      return transport.getPlayheadOutputTime() - start;
    });
  };
  expect(placesFrom(0, [1, -1, -5, 5, 1])).toEqual([2, 1, 0, 5, 6]);
  expect(placesFrom(1, [-1, 5, 1])).toEqual([0, 5, 6]);
  expect(placesFrom(1, [-5])).toEqual([-4]);
  // The last place is only close to 5, because the playhead is held just before the end to keep
  // the closing card visible.
  expect(placesFrom(2, [1, -1, 5])).toEqual([2, 1, expect.closeTo(5, 3)]);
  expect(transport.getPlayheadOutputTime()).toBeCloseTo(effectiveDuration, 3);
});

test('Play at the end starts again inside the opening card, and so does a loop', () => {
  const { transport, editor, addCard } = withGap();
  addCard(0);
  addCard(2);
  const start = { currentTime: 1, seekTimelinePos: 0, isInFillerPeriod: true, isPlaying: true };
  transport.jumpToEnd();
  expect(editor.store.getSnapshot()).toMatchObject({ currentTime: 12, isInFillerPeriod: true });
  transport.togglePlay();
  expect(editor.store.getSnapshot()).toMatchObject(start);

  // Output 14 is 1 s into the closing card, which runs from 13 to 18. The video time is already
  // the last clip's end, yet Play must continue from here and not restart.
  transport.seekFromTimeline(12, { timelineTime: 14 });
  transport.togglePlay();
  expect(editor.store.getSnapshot()).toMatchObject({ seekTimelinePos: 14, isPlaying: true });
  editor.setView({ preferences: { ...editor.getView().preferences, loopPlayback: true } });
  transport.onPlaybackEnded();
  expect(editor.store.getSnapshot()).toMatchObject(start);
});

test('the very end of the timeline still shows the card that closes it', () => {
  const { transport, editor, addCard } = withGap();
  addCard(2);
  const { effectiveDuration } = editor.getTimeMaps();
  transport.endHover();
  transport.hover(effectiveDuration);
  expect(editor.getView().hoverPreview?.isInFillerPeriod).toBe(true);
  transport.seekFromTimeline(12, { timelineTime: effectiveDuration });
  expect(transport.getPlayheadOutputTime()).toBeCloseTo(effectiveDuration, 3);
});

test('the playhead leaves a card that is deleted under it, and footage that is trimmed away', () => {
  const { transport, editor, addCard, cards, segments } = withGap();
  const id = addCard(1);
  transport.seekFromTimeline(5, { timelineTime: 6, autoplay: true });
  cards.remove(id);
  expect(editor.store.getSnapshot()).toMatchObject({ currentTime: 5, isInFillerPeriod: false, isPlaying: false });
  // Video 5 is now outside the clip and moves to the nearer edge, 4, which is 3 s into the output.
  segments.update('a', { endTime: 4 });
  expect(editor.store.getSnapshot()).toMatchObject({ currentTime: 4, seekTimelinePos: 3 });
});

test('the playhead does not stay in footage that a trim has opened and an undo trims away again', () => {
  const { transport, editor, segments, project } = withGap();
  segments.update('a', { endTime: 4 });
  const trimmed = project();
  transport.seekFromTimeline(5, { allowSegmentTrimRange: { startTime: 1, endTime: 5 } });
  segments.update('a', { endTime: 5 });
  expect(editor.store.getSnapshot().currentTime).toBe(5);
  // An allowed trim range that was still set here would let the playhead stay at 5.
  editor.restoreDocument(trimmed);
  expect(editor.store.getSnapshot().currentTime).toBe(4);
});

test('hovering shows a moment until the playhead is moved; after a click, until the pointer has left', () => {
  const { transport, editor } = withGap();
  const hover = (time: number) => {
    transport.hover(time);
    return editor.getView().hoverPreview?.previewTime;
  };
  // Output 5 is 1 s past the first clip's 4 s, so it shows video 9.
  expect(hover(5)).toBe(9);
  transport.seek(3);
  expect(editor.getView().hoverPreview).toBeNull();
  expect(hover(5)).toBe(9);
  transport.seekFromTimeline(2);
  expect(hover(5)).toBeUndefined();
  transport.endHover();
  expect(hover(99)).toBe(12);
  editor.store.setIsPlaying(true);
  expect(hover(5)).toBeUndefined();
});

test('nothing moves the playhead while a voiceover is being recorded', () => {
  const { transport, editor } = withGap();
  transport.seek(3);
  editor.store.setIsPlaying(true);
  editor.setView({ voiceover: { phase: 'recording', clip: { id: 'clip', startTime: 2, endTime: 2 } } });
  const before = editor.store.getSnapshot();
  transport.seek(9);
  transport.seekFromTimeline(9);
  transport.jumpToStart();
  transport.togglePlay();
  // `toBe` compares identity, so even a store update that left equal values in a new snapshot
  // would fail.
  expect(editor.store.getSnapshot()).toBe(before);
});
