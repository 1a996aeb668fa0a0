/*
 * Drives the undo history of a real editor under fake timers, so the 300 ms pause that closes a
 * step passes only when a test advances the clock. The tests make edits mostly through `cropAt`,
 * whose x tells one document state from another, and then step back or forward and compare the x
 * values. Editor and history are shared variables that are set anew before each test, and
 * `restart` must run before the edits, because nothing is recorded until then.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getActions } from '../../actions/editor-actions';
import { createEditor, type Editor, type HistoryMode } from '../../editor/editor';
import { createEditHistory } from './edit-history';

let editor: Editor;
let history: ReturnType<typeof createEditHistory>;

/**
 * The default mode leaves the step open, so edits merge until a test advances the clock by 300 ms
 * or something else ends the step. Only x varies, which makes it enough to identify a state.
 */
function cropAt(x: number, mode: HistoryMode = 'debounced'): void {
  editor.edit((document) => ({ ...document, cropRegion: { x, y: 0, width: 1, height: 1 } }), { history: mode });
}

/** Returns the crop after each Undo, until there is nothing left to undo. */
function undoAll(): (number | undefined)[] {
  const shown = [];
  // Undo returns early during a drag or a voiceover while `canUndo` stays true, so calling this
  // helper then would loop forever. An `undefined` in the result stands for the starting document,
  // which has no crop.
  while (editor.getView().canUndo) {
    history.undo();
    shown.push(editor.getDocument().cropRegion?.x);
  }
  return shown;
}

beforeEach(() => {
  vi.useFakeTimers();
  editor = createEditor();
  history = createEditHistory(editor);
  history.restart();
});
afterEach(() => vi.useRealTimers());

// Each edit is followed by its wait. In the first case 299 ms twice is too short to close the
// step, so 1, 2 and 3 merge, and the 300 ms after 3 closes it. The edit to 4 is then a step of its
// own, so Undo shows 3 and then no crop.
test.each<[string, [x: number, thenWaitMs: number, mode?: HistoryMode][], (number | undefined)[]]>([
  [
    'edits in quick succession are one step',
    [
      [1, 299],
      [2, 299],
      [3, 300],
      [4, 300],
    ],
    [3, undefined],
  ],
  [
    'an immediate edit is a step before the drag that follows it',
    [
      [1, 0, 'immediate'],
      [2, 300],
    ],
    [1, undefined],
  ],
  [
    'an edit that changes no value is no step',
    [
      [1, 300],
      [1, 300],
    ],
    [undefined],
  ],
])('%s', (_, edits, expected) => {
  for (const [x, waitMs, mode] of edits) {
    cropAt(x, mode);
    vi.advanceTimersByTime(waitMs);
  }
  expect(undoAll()).toEqual(expected);
});

// The edit to 1 is still open when the drag begins, and beginning the drag closes it. A kept drag
// therefore undoes from 3 to 1 and then to no crop, although 300 ms passed after each move. A
// cancelled drag puts back 1 and leaves just the step before it.
test.each([true, false])('a drag is one step, however long it pauses, and none once it is cancelled (%s)', (isKept) => {
  cropAt(1);
  const end = editor.beginDrag();
  for (const x of [2, 3]) {
    cropAt(x);
    vi.advanceTimersByTime(300);
  }
  // `sourceDurations` is not among the pieces that Undo puts back. A change to it in the middle of
  // a drag has to survive both endings, so cancelling must not simply bring back the whole
  // document from the start of the drag.
  editor.edit((document) => ({ ...document, sourceDurations: [7] }), { history: 'none' });
  end(isKept);
  vi.advanceTimersByTime(300);
  expect(editor.getDocument()).toMatchObject({ cropRegion: { x: isKept ? 3 : 1 }, sourceDurations: [7] });
  expect(undoAll()).toEqual(isKept ? [1, undefined] : [undefined]);
});

test('a command that ends in the middle of a drag stays when the drag is broken off', () => {
  const end = editor.beginDrag();
  cropAt(1);
  // The immediate edit stands for a finished command. Breaking off the drag must therefore leave
  // 2, and not return to the document without a crop that the drag began with.
  cropAt(2, 'immediate');
  end(false);
  expect(editor.getDocument().cropRegion?.x).toBe(2);
});

test('Undo and Redo do nothing in the middle of a drag', () => {
  for (const x of [1, 2]) {
    cropAt(x);
    vi.advanceTimersByTime(300);
  }
  // Leaves 1 on screen and 2 for Redo. The last check reaches 2 again, which shows that neither
  // the blocked calls nor the cancelled drag used up that Redo step.
  history.undo();
  const end = editor.beginDrag();
  cropAt(5);
  history.undo();
  history.redo();
  expect(editor.getDocument().cropRegion?.x).toBe(5);
  end(false);
  history.redo();
  expect(editor.getDocument().cropRegion?.x).toBe(2);
});

test('Undo gives up a trim that waits before it takes back a step, and Redo leaves both as they are', () => {
  const videoSegments = [{ id: 'clip', startTime: 0, endTime: 9 }];
  editor.edit((document) => ({ ...document, duration: 9, videoSegments }));
  // Makes the document with the clip the starting state. Otherwise adding the clip would be a step
  // too, and Undo could remove the clip that the trim refers to.
  history.restart();
  for (const x of [1, 2]) cropAt(x, 'separate');
  history.undo();
  const baseline = { baselineStartTime: 0, baselineEndTime: 9 };
  const { segments } = getActions(editor);
  segments.requestTrim({ segmentId: 'clip', side: 'end', draftStartTime: 0, draftEndTime: 5, ...baseline });
  const stepThrough = (step: () => void) => {
    step();
    return [editor.getDocument().cropRegion?.x, editor.getView().pendingSegmentTrim?.draftEndTime];
  };
  const { undo, redo } = history;
  // The trim was requested after an undo from 2 to 1, so the first Redo is blocked and changes
  // nothing. The first Undo discards the trim and leaves the crop at 1. Only then do Redo and Undo
  // move between the steps again.
  expect([redo, undo, redo, undo, undo].map(stepThrough)).toEqual([
    [1, 5],
    [1, undefined],
    [2, undefined],
    [1, undefined],
    [undefined, undefined],
  ]);
});

test('Undo takes back what was edited while a trim waits, and then gives that up', () => {
  const videoSegments = [{ id: 'clip', startTime: 0, endTime: 9 }];
  editor.edit((document) => ({ ...document, duration: 9, videoSegments }));
  history.restart();
  cropAt(1, 'separate');
  const trim = { segmentId: 'clip', side: 'end', draftStartTime: 0, baselineStartTime: 0, baselineEndTime: 9 } as const;
  getActions(editor).segments.requestTrim({ ...trim, draftEndTime: 5 });
  // This step comes after the trim, so the last step before the current state is no longer the one
  // that was remembered with the trim. That difference makes Undo take back the crop first.
  cropAt(2, 'separate');
  const { undo, redo } = history;
  const stepThrough = (step: () => void) => {
    step();
    return [editor.getDocument().cropRegion?.x, editor.getView().pendingSegmentTrim?.draftEndTime, history.canRedo()];
  };
  // The first Undo returns to 1 and keeps the trim. Redo is allowed there, because the step to 2
  // was made after the trim. The fourth call finds the trim's own place again and discards it
  // without moving the crop, so Redo to 2 remains possible.
  expect([undo, redo, undo, undo, redo, undo, undo].map(stepThrough)).toEqual([
    [1, 5, true],
    [2, 5, false],
    [1, 5, true],
    [1, undefined, true],
    [2, undefined, false],
    [1, undefined, true],
    [undefined, undefined, true],
  ]);
});

test('Undo and Redo do nothing while a voiceover is recorded', () => {
  for (const x of [1, 2, 3]) cropAt(x, 'separate');
  // Leaves a step on either side of 2, so that both Undo and Redo would have something to do if
  // the voiceover didn't block them.
  history.undo();
  const clip = { id: 'take', startTime: 0, endTime: 1 };
  for (const voiceover of [
    { phase: 'countdown', count: 3 },
    { phase: 'recording', clip },
    { phase: 'saving', clip },
  ] as const) {
    editor.setView({ voiceover });
    history.undo();
    history.redo();
    // Asks the history and not the view, whose two flags are written when the steps change and
    // know nothing of the voiceover.
    expect([editor.getDocument().cropRegion?.x, history.canUndo(), history.canRedo()]).toEqual([2, false, false]);
  }
  editor.setView({ voiceover: { phase: 'idle' } });
  expect([history.canUndo(), history.canRedo()]).toEqual([true, true]);
});

test('edits that were taken back leave no step, and Redo as it was', () => {
  for (const x of [1, 2]) {
    cropAt(x);
    vi.advanceTimersByTime(300);
  }
  history.undo();
  const takeBackNothing = history.markEdits();
  cropAt(5);
  // The edit to 5 is reverted while its step is still open, without advancing the clock. Redo must
  // still lead to 2 afterwards.
  takeBackNothing();
  history.redo();
  expect(editor.getDocument().cropRegion?.x).toBe(2);

  cropAt(3);
  const takeBack = history.markEdits();
  for (const x of [4, 5]) {
    cropAt(x);
    vi.advanceTimersByTime(300);
  }
  takeBack();
  // Gives a timer left over from the reverted edits the chance to fire. It must not add a step, so
  // Undo goes from 3 straight to 2.
  vi.advanceTimersByTime(300);
  expect([editor.getDocument().cropRegion?.x, editor.getView().canRedo]).toEqual([3, false]);
  expect(undoAll()).toEqual([2, 1, undefined]);
});

test('edits that were taken back for Redo come again after the steps before them', () => {
  cropAt(1);
  const takeBackBoth = history.markEdits();
  cropAt(2);
  const takeBackLast = history.markEdits();
  cropAt(3);
  // The later mark has to be used first. It puts 3 into Redo and shows 2, and the earlier mark
  // then puts 2 in front of that and shows 1. The Undo that follows adds 1 at the front, so Redo
  // brings 1, 2 and 3 in order. The fourth call finds nothing and stays at 3.
  takeBackLast(true);
  takeBackBoth(true);
  history.undo();
  const redone = [1, 2, 3, 3].map(() => {
    history.redo();
    return editor.getDocument().cropRegion?.x;
  });
  expect(redone).toEqual([1, 2, 3, 3]);
});

test('Undo right after an edit takes back that edit alone, and a new edit ends Redo', () => {
  cropAt(1);
  vi.advanceTimersByTime(300);
  cropAt(2);
  // The step to 2 is still open here. Undo closes it first, so it isn't merged with the step to 1.
  history.undo();
  expect(editor.getDocument().cropRegion?.x).toBe(1);
  history.redo();
  expect(editor.getDocument().cropRegion?.x).toBe(2);
  history.undo();
  cropAt(3);
  history.redo();
  expect([editor.getDocument().cropRegion?.x, editor.getView().canRedo]).toEqual([3, false]);
  expect(undoAll()).toEqual([1, undefined]);
});

test('the last 49 steps can be undone, and the name is no part of them', () => {
  for (let x = 1; x <= 55; x++) {
    cropAt(x);
    vi.advanceTimersByTime(300);
  }
  editor.edit((document) => ({ ...document, projectName: 'Walk' }));
  // The 55 edits would make 55 steps, but the limit drops the oldest six. Undo shows 54 first and
  // stops at 54 - 48 = 6, without reaching the document that has no crop. Renaming adds no step,
  // or else the first Undo would show 55.
  expect(undoAll()).toEqual(Array.from({ length: 49 }, (_, index) => 54 - index));
  expect(editor.getDocument().projectName).toBe('Walk');
});

test('Undo takes back a background that the user chose, but not one that the editor filled in', () => {
  const paint = (color: string, mode: HistoryMode) =>
    editor.edit(
      (document) => ({
        ...document,
        settings: { ...document.settings, background: { ...document.settings.background, color } },
      }),
      { history: mode },
    );
  const colorAfter = (step: () => void) => {
    step();
    return editor.getDocument().settings.background.color;
  };
  cropAt(0.1);
  // Closes the crop step, so that two steps exist: the crop and the chosen colour.
  history.recordPendingStep();
  paint('filled in', 'none');
  paint('chosen', 'debounced');
  const steps = [history.undo, history.undo, history.redo, history.redo];
  // The filled-in background replaces the earlier one in the recorded states too. The second Undo
  // takes back the crop alone and still shows that colour, where it would otherwise bring back the
  // background from before.
  expect(steps.map(colorAfter)).toEqual(['filled in', 'filled in', 'filled in', 'chosen']);
});
