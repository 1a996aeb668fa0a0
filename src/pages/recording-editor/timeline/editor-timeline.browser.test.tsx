/*
 * Runs the whole timeline in a real browser, with real pointer and key input, against a sample
 * editor whose project can be read directly. A test builds a sample, hands it to `show`, acts
 * through the helpers for pointing, pressing and dragging, and then compares the project, the
 * playback state or the measured pixels. The arithmetic rests on a fixed viewport, in which the
 * fitted timeline is 1000 px wide and starts at x = 20. Because rendering and animations lag
 * behind the input, screen positions are mostly polled, while the project is read at once.
 */
import { flushSync } from 'react-dom';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import type { Point } from '#contracts/base/geometry';
import { collectEditorPerformanceSamples } from '#page-services/diagnostics/editor-performance';
import {
  cancelEditorPerformanceCapture,
  startEditorPerformanceCapture,
} from '#page-services/diagnostics/performance-capture';
import { centreOf, createPointer } from '#ui-kit/testing/pointer.ts';
import type { RecordingProjectState } from '../document/recording-project';
import { hasSelection } from '../editor/selection';
import { createEditHistory } from '../session/history/edit-history';
import { createSampleEditor, type Range, rangesOf } from '../testing/sample-editor';
import { item, span } from './testing/sample-scale';
import { SampleTimeline } from './testing/sample-timeline';

type Sample = ReturnType<typeof createSampleEditor>;

/**
 * Two segments that meet at 10 s, which is 500 px into the timeline. The sample editor names them
 * 'a' and 'b'.
 */
const HALVES: Range[] = [
  [0, 10],
  [10, 20],
];
/**
 * Moves the pointer in one jump. Tests that need a movement with a point in between pass their own
 * steps.
 */
const AT_ONCE = { steps: 1, durationMs: 0 };

const pointer = createPointer();
/**
 * `exact` matters because the names are prefixes of each other: "Audio 2" must not find "Audio 2,
 * muted", nor "Video segment 1" find "Video segment 10".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const menuItem = (name: string) => page.getByRole('menuitem', { name, exact: true });
const block = (name: string) => button(name).element();
/**
 * A handle is a sibling of the block's button, not its child, so the search starts at their common
 * parent.
 */
const handle = (name: string, side: string) => block(name).parentElement!.querySelector(`[data-handle="${side}"]`)!;
const part = (name: string) => document.querySelector(`[data-part="${name}"]`)!;
const row = (name: string) => page.getByRole('region', { name: `${name} track` }).element();
const widthOf = (element: Element) => element.getBoundingClientRect().width;
/**
 * A precision of 1 allows an error below 0.05. For a time that is 2.5 px at 50 px per second, but
 * for a width in pixels it is a twentieth of a pixel.
 */
const near = (value: number) => expect.closeTo(value, 1);
/** Returns a point at this distance from the start of the timeline. In 20 s of video, a second is 50 px wide. */
const at = (offsetPx: number, element: Element): Point => ({ x: 20 + offsetPx, y: centreOf(element).y });

// The fixed size gives the timeline 1040 px less a margin of 20 px on either side. Moving the
// pointer into the corner keeps a hover left over from the previous test from opening a cut or
// showing a preview.
beforeEach(async () => {
  await page.viewport(1040, 720);
  await pointer.moveTo({ x: 1, y: 1 }, AT_ONCE);
});

/** Renders synchronously. A busy machine may otherwise render only after the test has looked. */
const wheel = (init: WheelEventInit) =>
  flushSync(() => part('content').dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, ...init })));

/** Shows the timeline, with the playhead at a place where its grip covers no handle. */
async function show(sample: Sample) {
  // Puts the grip at 20 + 3.3 * 50 = 185 px when the timeline is 20 s long. The tests that expect
  // an untouched playhead compare with this 3.3.
  sample.transport.seek(3.3);
  await render(<SampleTimeline editor={sample.editor} />);
  // The timeline has to be laid out before a test measures or presses something in it.
  await expect.poll(() => widthOf(part('content'))).toBe(1000);
  // `playback` and `selection` are functions, so a test reads the present state with each call and
  // not a copy from before its action.
  return { ...sample, playback: sample.editor.store.getSnapshot, selection: sample.editor.getSelection };
}

/** Waits until all blocks have reached their places, where a press must find them. */
const untilStill = () => expect.poll(() => document.getAnimations().length).toBe(0);

async function pointAt(target: Point | Element): Promise<Point> {
  // Must come before the centre is read. A block that is still sliding would be somewhere else by
  // the time the press arrives.
  await untilStill();
  const point = target instanceof Element ? centreOf(target) : target;
  await pointer.moveTo(point, AT_ONCE);
  return point;
}

async function pressAt(target: Point | Element) {
  const start = await pointAt(target);
  await pointer.press();
  // The returned function counts from the point of the press, not from the last position. Calling
  // it with 74 and then 76 moves the pointer by 2 px the second time, and 0 brings it back to
  // where it was pressed.
  return (byPx: number) => pointer.moveTo({ x: start.x + byPx, y: start.y }, { steps: 2, durationMs: 0 });
}

async function drag(target: Point | Element, byPx: number) {
  // The inner await yields the move function and the outer one waits for the move, so the release
  // cannot overtake it.
  await (await pressAt(target))(byPx);
  await pointer.release();
}

/** Press and release are sent together. With a delay between them, as on a busy machine, a segment is picked up. */
async function click(target: Point | Element) {
  await pointAt(target);
  await Promise.all([pointer.press(), pointer.release()]);
}

describe('segments', () => {
  test('a trim shows its edge while it is dragged, and changes the project only at the release', async () => {
    const { project, playback, selection } = await show(createSampleEditor(HALVES));
    const before = project();
    // At 50 px per second, -150 px are 3 s, which takes the end from 10 to 7.
    await (await pressAt(handle('Video segment 1', 'end')))(-150);
    await expect.poll(() => playback().currentTime).toEqual(near(7));
    // The audio block is measured as well, because it has to shrink with the video while the trim
    // is still a draft: 7 s are 350 px.
    await expect.poll(() => widthOf(block('Audio 1'))).toEqual(near(350));
    // `toBe` compares identity, so even an equal copy of the project would count as a change made
    // too early.
    expect(project()).toBe(before);

    await pointer.release();
    // The second segment keeps its range. A trim closes the row up without changing what its
    // neighbours show.
    expect(rangesOf(project().videoSegments)).toEqual([[0, 7], HALVES[1]]);
    expect([playback().currentTime, selection().selectedSegmentId]).toEqual([near(7), 'a']);
  });

  test.each([
    [1, 'a', 5],
    [2, 'b', 15],
  ])('the end of segment %d, dragged back out towards a title card, shows the video', async (slot, id, endTime) => {
    // Both cases leave 15 s of video, and the card adds its default 5 s, so the timeline starts
    // out at 20 s and 50 px per second. The card comes right after the trimmed end, where dragging
    // outwards could be mistaken for entering the card.
    const sample = createSampleEditor(HALVES);
    sample.segments.update(id, { endTime });
    sample.addCard(slot);
    const { project, playback } = await show(sample);
    // With room for 5 more seconds, 25 s share 1000 px, or 40 px per second. The 100 px are
    // therefore 2.5 s and not 2.
    await (await pressAt(handle(`Video segment ${slot}`, 'end')))(100);
    // During the drag, the row has made room for the 5 trimmed seconds, and the edge follows the pointer.
    await expect.poll(playback).toMatchObject({ currentTime: near(endTime + 2.5), isInFillerPeriod: false });
    await pointer.release();
    // The release keeps what the drag showed: 7.5 for the first case and 17.5 for the second.
    expect(project().videoSegments[slot - 1]!.endTime).toEqual(near(endTime + 2.5));
  });

  test.each([
    ['start', 1, { startTime: 6 }, 156],
    ['end', 2, { endTime: 16 }, -156],
    ['end', 1, { endTime: 5 }, 156],
    ['end', 1, { endTime: 5 }, -156],
    ['end', 1, { endTime: 5 }, 0],
  ] as const)(
    'in an enlarged timeline, the %s of segment %d stays under the pointer that trims it again',
    async (side, number, trim, byPx) => {
      // The segment is trimmed beforehand so that the press makes the row open up again for the
      // cut-off part. This changes the scale and the place of the edge at the moment the pointer
      // takes hold of it.
      const sample = createSampleEditor(HALVES);
      sample.segments.update(sample.segmentIds()[number - 1]!, trim);
      await show(sample);
      // Eight steps of a quarter would pass the largest zoom, so the width stops at 3 * 1040 =
      // 3120 px. With room for the full 20 s, a second is then 156 px, the distance that the cases
      // drag.
      await userEvent.keyboard('++++++++');
      await expect.poll(() => widthOf(part('content'))).toBe(3120);
      await untilStill();
      // Finds the handle anew on each call, since a render may have replaced the element.
      const getX = () => centreOf(handle(`Video segment ${number}`, side)).x;
      // Scrolls the handle towards the middle of the viewport, which leaves room to drag 156 px
      // either way. Where the scroll stops early, the test still holds, because `pressedAt` is
      // measured afterwards.
      wheel({ deltaX: getX() - 520 });
      await untilStill();
      const pressedAt = getX();
      // Distance between the edge and the place to which the pointer has carried it.
      const getErrorPx = (travelPx: number) => Math.abs(getX() - pressedAt - travelPx);
      const moveBy = await pressAt(handle(`Video segment ${number}`, side));
      // Checks the press by itself, before there is a movement, because opening the row for the
      // trimmed part must not shift the edge away.
      await expect.poll(() => getErrorPx(0)).toBeLessThan(2);
      await moveBy(byPx);
      await expect.poll(() => getErrorPx(byPx)).toBeLessThan(2);
      await pointer.release();
      // Checked without waiting, because the block must not slide to its place.
      expect(getErrorPx(byPx)).toBeLessThan(2);
    },
  );

  test("an edge stays under the pointer at its segment's speed", async () => {
    const sample = createSampleEditor([[0, 20]]);
    // At double speed, 20 s of video fill 10 s of timeline, so a second of timeline is 100 px.
    // Dragging by -300 px removes 3 s there, which are 6 s of video, and the end lands at 14.
    sample.segments.update('a', { speed: 2 });
    const { project } = await show(sample);
    await (await pressAt(handle('Video segment 1', 'end')))(-300);
    await expect.poll(() => widthOf(block('Audio 1'))).toEqual(near(700));
    await pointer.release();
    expect(project().videoSegments[0]!.endTime).toEqual(near(14));
  });

  test('while a trim waits, the ruler reaches the trimmed-away video and the title card behind it', async () => {
    // The project holds 10 s of video and a card of 5 s, while the waiting trim has a draft end of
    // 11 and can reach 15. The row makes room for the whole baseline, 15 + 5 = 20 s, so a second
    // is 50 px.
    const sample = createSampleEditor([[0, 15]]);
    sample.segments.update('a', { endTime: 10 });
    sample.addCard(1);
    const times = { draftStartTime: 0, draftEndTime: 11, baselineStartTime: 0, baselineEndTime: 15 };
    sample.segments.requestTrim({ segmentId: 'a', side: 'end', ...times });
    const { playback } = await show(sample);
    // 700 px are 14 s. This lies behind the draft end at 11 but still in the baseline, so the
    // video there can be shown.
    await click(at(700, part('ruler')));
    expect(playback()).toMatchObject({ currentTime: near(14), isInFillerPeriod: false });
    // 900 px are 18 s on the widened row, 3 s into the card that begins at 15. In the project the
    // card still begins at 10, so the expected place is 10 + 3 = 13, while the grip is drawn under
    // the pointer at 20 + 900.
    await click(at(900, part('ruler')));
    expect(playback()).toMatchObject({ seekTimelinePos: near(13), isInFillerPeriod: true });
    await expect.poll(() => centreOf(part('grip')).x).toEqual(near(920));
  });

  test("a second trim at the content's edge waits to be applied, and meanwhile nothing else responds", async () => {
    const sample = createSampleEditor(HALVES, { duration: 22 });
    sample.segments.update('a', { startTime: 4 });
    const { editor, project, selection } = await show(sample);
    // During the trim the row has room for the 4 s that were cut off, which makes it 20 s long.
    // The 125 px are thus 2.5 s, from 4 to 6.5.
    await drag(handle('Video segment 1', 'start'), 125);
    const pending = { segmentId: 'a', side: 'start', draftStartTime: near(6.5), baselineStartTime: 0 };
    // The baseline start of 0 is how far the edge may go back, which is further than the 4 that
    // the project still holds.
    expect(editor.getView().pendingSegmentTrim).toMatchObject(pending);
    expect(rangesOf(project().videoSegments)[0]).toEqual([4, 10]);
    await expect.element(button('Add Zoom')).toBeDisabled();

    // None of these clicks may get through: the selection stays on 'a', and the draft is the same
    // afterwards.
    for (const name of ['Video segment 2', 'Audio 2']) await click(block(name));
    await click(at(900, part('ruler')));
    expect([selection().selectedSegmentId, editor.getView().pendingSegmentTrim]).toMatchObject(['a', pending]);

    // The next drag continues from the draft and not from the project: 6.5 - 5 gives 1.5, whereas
    // starting from 4 would give a negative time.
    await drag(handle('Video segment 1', 'start'), -250);
    expect(editor.getView().pendingSegmentTrim?.draftStartTime).toEqual(near(1.5));
  });

  test('a double click on the end of the only segment restores it', async () => {
    const sample = createSampleEditor();
    // Both ends are trimmed, because the double click on the end is expected to bring back the
    // start as well.
    sample.segments.update('a', { startTime: 2, endTime: 12 });
    const { project } = await show(sample);
    const { x: clientX } = centreOf(handle('Video segment 1', 'end'));
    // Sent as an event, because a busy machine may be too slow for a real double click.
    handle('Video segment 1', 'end').dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail: 2, clientX }));
    // Ends the press. The restoring belongs to a second press without a drag, which the next test
    // tells apart.
    dispatchEvent(new PointerEvent('pointerup'));
    expect(rangesOf(project().videoSegments)).toEqual([[0, 20]]);
  });

  test('a drag with the second press on an end moves the playhead, and neither trims nor restores', async () => {
    const sample = createSampleEditor();
    sample.segments.update('a', { startTime: 2, endTime: 12 });
    const { project, playback } = await show(sample);
    const end = handle('Video segment 1', 'end');
    // `detail: 2` marks the second press of a double click. The same values serve the pointer and
    // the mouse event, which are sent in the order in which a browser fires them.
    const press = { bubbles: true, detail: 2, clientX: Math.round(centreOf(end).x) };
    end.dispatchEvent(new PointerEvent('pointerdown', press));
    end.dispatchEvent(new MouseEvent('mousedown', press));
    // The segment of 10 s fills 1000 px, so 500 px are 5 s into it, and the playhead lands at 2 +
    // 5 = 7.
    dispatchEvent(new PointerEvent('pointermove', { buttons: 1, clientX: at(500, part('ruler')).x }));
    dispatchEvent(new PointerEvent('pointerup'));
    expect(rangesOf(project().videoSegments)).toEqual([[2, 12]]);
    expect(playback().currentTime).toEqual(near(7));
  });

  test('a held segment is carried, also outside the timeline, and stays selected where it is dropped', async () => {
    const { segmentIds, selection, playback } = await show(createSampleEditor(HALVES));
    await pressAt(block('Video segment 1'));
    // The pointer rests until the hold time has passed and the segment is picked up. Moving
    // earlier would test a different gesture.
    await expect.poll(() => document.querySelector('[data-dragged]')).not.toBeNull();
    await pointer.moveTo({ x: 900, y: 100 }, { steps: 3, durationMs: 0 });
    // The order in the project stays as it was while the segment is carried, and changes with the
    // release.
    expect(segmentIds()).toEqual(['a', 'b']);
    await pointer.release();
    expect([segmentIds(), selection().selectedSegmentId]).toEqual([['b', 'a'], 'a']);

    // At 300 px, 6 s into the row, segment 'b' now comes first. The expected time is 6, counted in
    // the new order, although 'b' began at 10 before the move.
    await click(at(300, row('Video')));
    expect([selection().selectedSegmentId, playback().currentTime]).toEqual(['b', near(6)]);
  });

  test('a cut opens under a resting pointer, to be joined or to take a title card', async () => {
    const sample = createSampleEditor();
    // Cuts at 8 and 14 s lie 400 and 700 px into the row.
    sample.segments.split(8);
    sample.segments.split(14);
    const { project, readCards } = await show(sample);
    // The buttons of a cut can be pressed once it has opened, so this waits for the state and then
    // for the animation.
    const open = async (offsetPx: number) => {
      await pointer.moveTo(at(offsetPx, row('Video')), AT_ONCE);
      await expect.poll(() => document.querySelector('[data-state="expanded"]')).not.toBeNull();
      await untilStill();
    };
    await open(400);
    await click(block('Connect segments 1 and 2'));
    expect(rangesOf(project().videoSegments)[0]).toEqual([0, 14]);
    // After the join, the cut at 14 s is the one behind segment 1, which is why the card is
    // expected in slot 1 and not 2.
    await open(700);
    await click(block('Add title card after segment 1'));
    expect(readCards()).toEqual([expect.stringMatching(/^1:/)]);
  });

  test('an open cut closes when zooming out makes its segments too short for it', async () => {
    await show(
      createSampleEditor([
        [0, 10],
        [10, 10.2],
        [10.2, 20],
      ]),
    );
    // The middle segment lasts 0.2 s. It is 10 px wide in the fitted timeline and 13 px after this
    // step, enough for the cut beside it to open.
    await userEvent.keyboard('+');
    await expect.poll(() => widthOf(part('content'))).toBe(1.25 * 1040);
    const gap = block('Add title card after segment 1').closest('[data-state]')!;
    await pointer.moveTo(centreOf(gap), AT_ONCE);
    await expect.poll(() => gap.getAttribute('data-state')).toBe('expanded');
    // The pointer does not move again, so the cut has to close through the change of scale alone.
    // The first segment then has its 500 px back, less the 2 px that it gives up to the closed
    // gap.
    await userEvent.keyboard('-');
    await expect.poll(() => widthOf(block('Video segment 1'))).toEqual(near(498));
  });

  test('the narrow blocks of a crowded row stay in place, and each can be selected', async () => {
    // Eighty segments of a quarter of a second are 12.5 px wide each, so block number `index`
    // should span from 20 + 12.5 * index to 32.5 + 12.5 * index.
    const videoSegments = Array.from({ length: 80 }, (_, index) => ({
      ...item(`segment ${index}`, index / 4, (index + 1) / 4),
      speed: 1,
    }));
    const { selection } = await show(createSampleEditor(undefined, { videoSegments }));
    /** Returns the largest error in the positions of the unselected blocks, including the gaps between them. */
    const getErrorPx = (selected: number) => {
      const errorsPx = ['Video', 'Audio'].flatMap((name) =>
        [...row(name).querySelectorAll(`button[aria-label^="${name} "]`)].flatMap((element, index) => {
          const { left, right } = element.getBoundingClientRect();
          // The selected block is left out, because it is widened and has no place of its own to
          // compare with.
          return index === selected ? [] : [Math.abs(left - 20 - index * 12.5), Math.abs(right - 32.5 - index * 12.5)];
        }),
      );
      // Guards against a selector that finds too little: two rows with 79 unselected blocks and
      // two edges each make 316 values. With none, the largest error would be -Infinity and pass.
      expect(errorsPx.length).toBe(4 * 79);
      return Math.max(...errorsPx);
    };
    // Selects one block near the start and one in the middle. The second round also shows that the
    // first block shrinks back when it loses the selection.
    for (const selected of [5, 40]) {
      await click(block(`Video segment ${selected + 1}`));
      // Growing beyond its 12.5 px shows that the block was widened, and the 3 px allowed below
      // show that its neighbours did not make way for it.
      await expect.poll(() => widthOf(block(`Video segment ${selected + 1}`))).toBeGreaterThan(14);
      expect(selection().selectedSegmentId).toBe(`segment ${selected}`);
      expect(getErrorPx(selected)).toBeLessThanOrEqual(3);
    }
  });

  test('blocks of a crowded row that an edit only moves look as in a timeline that opens after it', async () => {
    // The last segment is long, so its block is rendered in a group of its own.
    const videoSegments = Array.from({ length: 81 }, (_, index) => ({
      ...item(`segment ${index}`, index / 8, index === 80 ? 20 : (index + 1) / 8),
      ...{ speed: 1, splitBoundaryLeft: `cut ${index}`, splitBoundaryRight: `cut ${index + 1}` },
    }));
    const sample = createSampleEditor(undefined, { videoSegments });
    // Reads what a stale block would get wrong: its number, its muted state, its corners and its
    // two edges.
    const readBlocks = () =>
      [...row('Video').querySelectorAll('button'), ...row('Audio').querySelectorAll('button')].map((element) => {
        const { left, right } = element.getBoundingClientRect();
        return { look: `${element.ariaLabel} ${getComputedStyle(element).borderRadius}`, left, right };
      });
    await show(sample);
    // The edits shorten one segment by 0.1 s, give one a new id, mute the audio of one, and
    // stretch one of 0.125 s to 1.25 s by slowing it down. The blocks behind them move without
    // changing otherwise.
    const changes: ((project: RecordingProjectState) => Partial<RecordingProjectState>)[] = [
      ({ videoSegments: all }) => ({ videoSegments: all.with(20, { ...all[20]!, endTime: all[20]!.endTime - 0.1 }) }),
      ({ videoSegments: all }) => ({ videoSegments: all.toSpliced(41, 1, { ...all[41]!, id: 'other' }) }),
      () => ({ removedVideoAudioSegmentIds: ['segment 50'] }),
      ({ videoSegments: all }) => ({ videoSegments: all.with(60, { ...all[60]!, speed: 0.1 }) }),
    ];
    for (const change of changes) {
      sample.editor.edit((project) => ({ ...project, ...change(project) }));
      // Lets a frame pass after an edit, so that the mounted timeline updates four times and not
      // once for all the changes together.
      await new Promise(requestAnimationFrame);
    }
    await expect.poll(() => readBlocks().length).toBe(162);
    const kept = readBlocks();
    // Unmounts the timeline but keeps the editor, so the second `show` draws the same project from
    // nothing and serves as the reference.
    await cleanup();
    await show(sample);
    const opened = readBlocks();
    // Labels and corners have to match exactly, whereas the edges may differ by up to 1.5 px.
    expect(kept.map(({ look }) => look)).toEqual(opened.map(({ look }) => look));
    const errorsPx = kept.flatMap(({ left, right }, index) => [
      Math.abs(left - opened[index]!.left),
      Math.abs(right - opened[index]!.right),
    ]);
    expect(Math.max(...errorsPx)).toBeLessThanOrEqual(1.5);
  });

  test('an open cut closes when it is taken away from under the pointer', async () => {
    const { segments } = await show(createSampleEditor(HALVES));
    await pointer.moveTo(at(500, row('Video')), AT_ONCE);
    await expect.poll(() => document.querySelector('[data-state="expanded"]')).not.toBeNull();
    // Removes the segment through the editor and not through the pointer, which stays over the
    // open cut. The remaining segment fills the timeline, and the exact width of 1000 px shows
    // that no inset for the cut is left.
    segments.remove('b');
    await expect.poll(() => widthOf(block('Video segment 1'))).toBe(1000);
  });
});

describe('title cards', () => {
  test('a press that moves less than 8 px is a click, and one that moves more carries the card', async () => {
    const sample = createSampleEditor([
      [0, 10],
      [10, 15],
    ]);
    // The card takes 5 s from 10 s on, which is 500 to 750 px, and the timeline is 20 s long.
    sample.addCard(1, 'card');
    const { readCards, playback } = await show(sample);
    // Ends at 600 px, and the expected 12 s belong to that point. The place of the press would be
    // 11.86 s, too far off for `near`.
    await drag(at(593, row('Video')), 7);
    expect([readCards(), playback().isInFillerPeriod, playback().seekTimelinePos]).toEqual([
      ['1:card'],
      true,
      near(12),
    ]);
    // Ends at 250 px, halfway through the first segment, which does not yet take the card to the
    // slot before it.
    await drag(at(650, row('Video')), -400);
    expect(readCards()).toEqual(['1:card']);
    // Ends at 950 px, past the middle of the second segment, which spans 750 to 1000 px, so the
    // card moves behind it.
    await drag(at(650, row('Video')), 300);
    expect(readCards()).toEqual(['2:card']);
  });

  test('the length changes in whole seconds, down to one', async () => {
    const sample = createSampleEditor([[0, 15]]);
    sample.addCard(0);
    const { project } = await show(sample);
    // The card starts with 5 s and a second is 50 px. A drag of 74 px gives 6.48, rounded to 6,
    // and 76 px give 6.52, rounded to 7. With -240 px only 0.2 s would be left, so the length
    // stops at 1.
    const moveBy = await pressAt(handle('Title card 1', 'end'));
    for (const [byPx, seconds] of [
      [74, 6],
      [76, 7],
      [-240, 1],
    ] as const) {
      await moveBy(byPx);
      // Read before the release: unlike the trim of a segment, the resize of a card changes the
      // project during the drag.
      await expect.poll(() => project().fillerBlocks[0]!.duration).toBe(seconds);
    }
    await pointer.release();
  });
});

// The targets are functions because the elements exist only after `show`. With the card, the
// timeline lasts 25 s at 40 px per second, so the zoom from 1 to 4 s has its middle at 100 px.
test.each<[string, () => Point | Element]>([
  ['the trim of a segment', () => handle('Video segment 1', 'end')],
  ['the resize of a title card', () => handle('Title card 1', 'end')],
  ['the trim of a zoom', () => handle('Zoom 1', 'end')],
  ['the move of a zoom', () => at(100, row('Zoom'))],
  ['a scrub', () => part('grip')],
])('Escape during %s leaves the project, the playhead and the undo steps as they were', async (_what, find) => {
  const sample = createSampleEditor(HALVES);
  const history = createEditHistory(sample.editor);
  sample.addCard(2);
  sample.zooms.add(span(1, 4));
  // Forgets the steps that set up the sample. Without it, `canUndo` would be true before the
  // gesture has begun.
  history.restart();
  const { project, playback, editor } = await show(sample);
  const before = [project(), playback().currentTime];
  const moveBy = await pressAt(find());
  const pressed = part('content').innerHTML;
  await moveBy(90);
  // Waits until the drag is visible. Otherwise Escape could arrive before there is something to
  // take back, and the test would pass without proving anything.
  await expect.poll(() => part('content').innerHTML).not.toBe(pressed);
  await userEvent.keyboard('{Escape}');
  // The button is still down after Escape, so the rest of the movement and the release must not
  // start the gesture again or apply it.
  await moveBy(150);
  await pointer.release();
  expect([project(), playback().currentTime, editor.getView().canUndo]).toEqual([...before, false]);
});

test.each<[string, () => Element]>([
  ['the end of a segment', () => handle('Video segment 1', 'end')],
  ['the end of a title card', () => handle('Title card 1', 'end')],
  ['a zoom', () => block('Zoom 1')],
  ['the end of a zoom', () => handle('Zoom 1', 'end')],
  ['a voiceover', () => block('Voiceover 1')],
  ['the end of a voiceover', () => handle('Voiceover 1', 'end')],
  ['a blur', () => block('blur overlay')],
])('a click on %s may move by 5 px, and a drag can return to a single one or to its start', async (_what, find) => {
  // A pixel is more than a second.
  const voiceoverSegments = [{ ...item('clip', 100, 300), audioUrl: 'voice.webm' }];
  // With the card of 200 s, 1200 s share 1000 px, so each pixel is 1.2 s. A movement of 1 px is
  // then large enough to be seen in the project.
  const sample = createSampleEditor([[0, 1000]], { duration: 1000, voiceoverSegments });
  sample.cards.update(sample.addCard(1), { duration: 200 });
  sample.zooms.add(span(500, 700));
  sample.overlays.blur.addAtPlayhead();
  sample.overlays.blur.update(sample.project().blurOverlays[0]!.id, span(400, 600));
  const { project, transport } = await show(sample);
  const before = project();
  await drag(find(), -5);
  // A movement within the tolerance must not touch the project, hence the check for identity.
  expect(project()).toBe(before);
  // The press on an edge has moved the playhead over it.
  transport.seek(3.3);
  // The browser rounds the press to whole pixels, but not the movement.
  const start = centreOf(find());
  const moveBack = await pressAt({ x: Math.floor(start.x) + 0.6, y: start.y });
  // Goes beyond the tolerance first, so that a real drag has begun, and then returns to the start.
  // The project may be a new object afterwards, so it is compared by value.
  await moveBack(-6);
  await moveBack(0);
  await pointer.release();
  expect(project()).toEqual(before);
  // Moves the grip away again, as it could cover the edge that the next press needs.
  transport.seek(3.3);
  const moveBy = await pressAt(find());
  // Once a drag has begun, the tolerance no longer applies, and the remaining single pixel counts
  // as a change.
  await moveBy(-6);
  await moveBy(-1);
  await pointer.release();
  expect(project()).not.toBe(before);
});

describe('the other blocks', () => {
  test('a zoom is added at the pointer or the playhead, moved and trimmed', async () => {
    const { editor, project, playback, selection } = await show(createSampleEditor());
    // 600 px are 12 s, where the new zoom starts with a length of 5 s. The click leaves the
    // playhead at 3.3, so the button adds its zoom there, from 3.3 to 8.3.
    await click(at(600, row('Zoom')));
    await button('Add Zoom').click();
    expect(rangesOf(project().zoomPoints)).toEqual([
      [3.3, 8.3],
      [12, 17],
    ]);

    // A drag of -400 px would bring the zoom from 12 to 4, into the one that ends at 8.3. It is
    // placed right behind that one and keeps its 5 s.
    await drag(at(720, row('Zoom')), -400);
    const moved = project().zoomPoints.find(({ id }) => id === selection().selectedZoomId)!;
    expect([rangesOf([moved]), playback().currentTime]).toEqual([[[8.3, 13.3]], 3.3]);
    // The zoom now ends at 13.3 s, or 665 px, so this point is 10 px inside it, on the handle.
    // Another 100 px are 2 s and take the end to 15.3.
    const moveBy = await pressAt(at(655, row('Zoom')));
    await moveBy(100);
    // The preview shows the dragged edge instead of the hovered time.
    await expect.poll(() => [playback().currentTime, editor.getView().hoverPreview]).toEqual([near(15.3), null]);
    await pointer.release();
    expect(rangesOf(project().zoomPoints)[1]).toEqual([8.3, 15.3]);

    // Unlike the first click in this row, this one is expected to clear the selection and to seek,
    // to 900 / 50 = 18 s.
    await click(at(900, row('Zoom')));
    expect([hasSelection(selection()), playback().currentTime]).toEqual([false, near(18)]);
  });

  test('a drag that leaves the timeline goes on until the release', async () => {
    const sample = createSampleEditor();
    sample.zooms.add(span(1, 4));
    const { project } = await show(sample);
    const { x } = centreOf(handle('Zoom 1', 'end'));
    await pressAt(handle('Zoom 1', 'end'));
    // The first position is far beyond the right end, where the zoom has to stop growing. The
    // second is 300 px, or 6 s, from the press and brings the end to 4 + 6 = 10, so the drag still
    // follows the pointer.
    for (const byPx of [800, 300]) await pointer.moveTo({ x: x + byPx, y: 50 }, AT_ONCE);
    await expect.poll(() => widthOf(block('Zoom 1'))).toEqual(near(450));
    await pointer.release();
    expect(rangesOf(project().zoomPoints)).toEqual([[1, 10]]);
  });

  test('in a long recording, the button adds a zoom that is too narrow for the pointer', async () => {
    // An hour on 1000 px is 3.6 s per pixel. The click at 500 px adds nothing but moves the
    // playhead to 1800 s, which is where the button then adds the zoom. Its 24 s are less than 7
    // px wide.
    const { project } = await show(createSampleEditor([[0, 3600]], { duration: 3600 }));
    await click(at(500, row('Zoom')));
    expect(project().zoomPoints).toEqual([]);
    await button('Add Zoom').click();
    expect(rangesOf(project().zoomPoints)).toEqual([[1800, 1824]]);
  });

  test('blocks count from left to right, however they came there, and only cameras that meet are joined', async () => {
    const sample = createSampleEditor(undefined, { cameraOffset: 0 });
    for (const time of [8, 14]) sample.segments.split(time);
    // Takes the last 6 s of the video to the front. The row now shows 14 to 20, 0 to 8 and 8 to
    // 14, so the blocks begin at 0, 6 and 14 s, which are 0, 300 and 700 px.
    sample.segments.move(sample.segmentIds()[2]!, 0);
    // The later zoom is added first, so numbering by the order of adding would fail. The zoom at 1
    // s lies in the block that begins at 6 s, hence 350 px, and the one at 10 s is 2 s into the
    // last block, hence 800 px.
    for (const zoom of [span(10, 13), span(1, 4)]) sample.zooms.add(zoom);
    await show(sample);
    const leftsOf = (kind: string, count: number) =>
      Array.from({ length: count }, (_, index) =>
        Math.round(block(`${kind} ${index + 1}`).getBoundingClientRect().left - 20),
      );
    expect([leftsOf('Camera', 3), leftsOf('Zoom', 2)]).toEqual([
      [0, 300, 700],
      [350, 800],
    ]);
    // The shapes that join two cameras are the paths in this row. One is expected at 700 px, where
    // 0 to 8 meets 8 to 14. At 300 px the footage jumps from 20 back to 0, so nothing joins the
    // blocks there.
    const cuts = [...row('Camera').querySelectorAll('path')].map((path) => Math.round(centreOf(path).x - 20));
    expect(cuts).toEqual([700]);
  });

  test('a click above a title card in the zoom row puts the playhead there', async () => {
    const sample = createSampleEditor(HALVES);
    // The timeline lasts 25 s, so a second is 40 px. The card covers 10 to 15 s, and 480 px are 12
    // s, inside it.
    sample.cards.update(sample.addCard(1), { duration: 5 });
    sample.zooms.add(span(1, 4));
    const { playback } = await show(sample);
    await click(at(480, row('Zoom')));
    expect(playback()).toMatchObject({ isInFillerPeriod: true, seekTimelinePos: near(12) });
  });

  test('the end of a drag of an overlay does not seek; its handles come with its settings', async () => {
    const sample = createSampleEditor();
    sample.overlays.blur.addAtPlayhead();
    const { id } = sample.project().blurOverlays[0]!;
    sample.overlays.blur.update(id, span(6, 10));
    // Adding the overlay may have selected it, and the test needs to see that the drag does.
    sample.overlays.blur.select(null);
    const { project, playback, selection } = await show(sample);
    // 100 px are 2 s, from 6 to 8. The playhead stays at 3.3, because the click that follows the
    // release of a drag must not count.
    await drag(block('blur overlay'), 100);
    expect([rangesOf(project().blurOverlays), playback().currentTime]).toEqual([[[8, 12]], 3.3]);
    expect(selection().selectedBlurOverlayId).toBe(id);
    await expect.element(button('Trim end of blur overlay')).not.toBeInTheDocument();

    // Enter clicks the focused button, which brings the handles. The drag of the end by 150 px
    // then adds 3 s, from 12 to 15.
    (block('blur overlay') as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
    await drag(block('Trim end of blur overlay'), 150);
    expect(rangesOf(project().blurOverlays)).toEqual([[8, 15]]);
  });

  test('a click on an overlay selects the segment below the pointer, which its panel changes', async () => {
    const sample = createSampleEditor(HALVES);
    sample.overlays.blur.addAtPlayhead();
    // The blur spans the cut at 10 s, and its own middle lies exactly there. The clicks therefore
    // use fixed points at 16 s and 5 s, clearly inside one segment.
    sample.overlays.blur.update(sample.project().blurOverlays[0]!.id, span(2, 18));
    const { selection } = await show(sample);
    for (const [offsetPx, id] of [
      [800, 'b'],
      [250, 'a'],
    ] as const) {
      await click(at(offsetPx, block('blur overlay')));
      expect(selection().selectedSegmentId).toBe(id);
    }
  });

  test('beside the true length of a short block, a click goes to the middle of what it shows', async () => {
    // In an hour of video, a pixel is 3.6 s wide. The blur begins in footage that was cut out.
    const cuts = [0, 300, 320, 1220, 2400, 3600];
    const videoSegments = cuts
      .slice(1)
      .map((endTime, index) => ({ ...item(`${index}`, cuts[index]!, endTime), speed: 1 }));
    // Shortening the third segment cuts out the footage from 1200 to 1220, where the blur begins.
    videoSegments[2]!.endTime = 1200;
    const sample = createSampleEditor([], { duration: 3600, videoSegments });
    sample.overlays.text.addAtPlayhead();
    sample.overlays.blur.addAtPlayhead();
    sample.editor.edit(({ textOverlays: [text], blurOverlays: [blur], ...project }) => ({
      ...project,
      textOverlays: [{ ...text!, ...span(600, 604) }],
      blurOverlays: [{ ...blur!, ...span(1210, 1224) }],
    }));
    sample.cards.update(sample.addCard(4), { duration: 4 });
    const { project, playback } = await show(sample);
    await click(block('text overlay'));
    // The text lasts 4 s, about one pixel, but its block is wider. `near` allows 0.05 s, far less
    // than a pixel, so only a jump to the exact middle, 602, can pass.
    expect(playback().currentTime).toEqual(near(602));
    await click(block('blur overlay'));
    // Of the blur's 1210 to 1224, the part from 1220 on is still shown, and its middle is 1222.
    // The middle of the whole range would be 1217.
    expect(playback().currentTime).toEqual(near(1222));
    // The fourth segment ends at 2380 on the timeline, since 20 s were cut out before it. The card
    // lasts 4 s, so its middle is 2382, and a click on its handle has to lead there as well.
    for (const card of [block('Title card 1'), handle('Title card 1', 'end')]) {
      await click(card);
      expect(playback()).toMatchObject({ isInFillerPeriod: true, seekTimelinePos: near(2382) });
    }

    // The block is drawn wider once it is selected.
    await click(block('Video segment 2'));
    await expect.poll(() => widthOf(block('Video segment 2'))).toBeGreaterThan(20);
    await button('Video segment 2').click({ button: 'right' });
    await menuItem('Split').click();
    // The menu was opened beside the true 20 s of the segment, and the split is expected at their
    // middle, 310.
    expect(rangesOf(project().videoSegments)[1]).toEqual([300, 310]);
  });

  test.each([
    ['two clips', 0, false],
    ['two clips, one of them selected', 0, true],
    ['two among many clips', 48, false],
  ])(
    'a blur over %s can be moved where it covers their cut, and their trim handles can be used below the blur',
    async (_name, count, isSelected) => {
      // The 48 short clips fill 14 to 20 s. They make the row crowded and change the scale from
      // about 71 to 50 px per second.
      const others = Array.from({ length: count }, (_, index) =>
        item(`${index}`, 14 + index / 8, 14 + (index + 1) / 8),
      );
      const sample = createSampleEditor([], { videoSegments: [item('a', 0, 10), item('b', 10, 14), ...others] });
      sample.overlays.blur.addAtPlayhead();
      sample.overlays.blur.update(sample.project().blurOverlays[0]!.id, span(8, 12));
      sample.overlays.blur.select(null);
      if (isSelected) sample.segments.select('a');
      const { project } = await show(sample);
      const end = centreOf(handle('Video segment 1', 'end'));
      // Presses 4 px below the blur, where the segment's handle is free. The -7 px are about 0.1 s
      // at one scale and 0.14 s at the other, both within the tolerance around 9.9.
      await drag({ x: end.x, y: block('blur overlay').getBoundingClientRect().bottom + 4 }, -7);
      expect([project().videoSegments[0]!.endTime, rangesOf(project().blurOverlays)]).toEqual([near(9.9), [[8, 12]]]);
      // The trim has moved the playhead over the cut.
      sample.transport.seek(3.3);
      // A point in the gap just before the second segment, at the height of the blur. The drag has
      // to move the blur there and not open or grab the cut.
      const cut = block('Video segment 2').getBoundingClientRect().left - 2;
      await drag({ x: cut, y: centreOf(block('blur overlay')).y }, 50);
      expect(project().blurOverlays[0]!.startTime).toBeGreaterThan(8.5);
    },
  );

  test('a press on the end of a text moves the text, not the trim handle below it', async () => {
    const sample = createSampleEditor(HALVES);
    sample.overlays.text.addAtPlayhead();
    sample.overlays.text.update(sample.project().textOverlays[0]!.id, span(8, 9.9));
    sample.overlays.text.select(null);
    const { project } = await show(sample);
    const { right } = block('text overlay').parentElement!.getBoundingClientRect();
    // Lies 8 px inside the end of the text, with the end of the first segment close by. The -100
    // px are 2 s, and the text keeps its length of 1.9 s.
    await drag({ x: right - 8, y: centreOf(block('text overlay')).y }, -100);
    expect([rangesOf(project().videoSegments), rangesOf(project().textOverlays)]).toEqual([HALVES, [[6, 7.9]]]);
  });

  test('while the settings of a text are open, a click on the end of another one selects that', async () => {
    const sample = createSampleEditor();
    // Adds both texts through the playhead and then gives them their places. `at(-1)` picks the
    // newest one, whose id is needed afterwards.
    const ids = [span(5, 7), span(10, 12)].map((range) => {
      sample.overlays.text.addAtPlayhead();
      const { id } = sample.project().textOverlays.at(-1)!;
      sample.overlays.text.update(id, range);
      return id;
    });
    sample.overlays.text.openSettings(ids[0]!);
    const { selection, playback } = await show(sample);
    // The point is 11.9 s, 5 px before the end of the second text.
    await pressAt(at(595, row('Video')));
    // The press has selected the text, whose handle now lies below the pointer.
    await expect.poll(() => centreOf(block('Trim end of text overlay')).x).toBeGreaterThan(600);
    await pointer.release();
    expect([selection().selectedTextOverlayId, playback().currentTime]).toEqual([ids[1], near(11.9)]);
  });

  test('a voiceover behind the end of a video that has become shorter can be dragged back into it', async () => {
    const voiceoverSegments = [{ ...item('clip', 12, 18), audioUrl: 'voice.webm' }];
    const { project } = await show(createSampleEditor([[0, 10]], { voiceoverSegments }));
    // The clip lies outside the video, which ends at 10. It keeps its 6 s and is held at the end,
    // so it begins at 4.
    await drag(block('Voiceover 1'), -100);
    expect(project().voiceoverSegments).toMatchObject([span(near(4), near(10))]);
  });

  test('a voiceover that was trimmed and moved opens again only as far as it was recorded', async () => {
    const voiceoverSegments = [{ ...item('clip', 6, 12), audioUrl: 'voice.webm' }];
    const { project } = await show(createSampleEditor(undefined, { voiceoverSegments }));
    // The trim removes 2 s, which leaves 8 to 12 and a source offset of 2. The move by 200 px then
    // adds 4 s and must not touch the offset.
    await drag(handle('Voiceover 1', 'start'), 100);
    await drag(block('Voiceover 1'), 200);
    expect(project().voiceoverSegments).toMatchObject([{ ...span(near(12), near(16)), sourceOffset: near(2) }]);
    // -300 px would be 6 s, from 12 back to 6. Only the 2 s of the offset are there to be opened,
    // so the start stops at 10.
    await drag(handle('Voiceover 1', 'start'), -300);
    expect(project().voiceoverSegments).toMatchObject([span(near(10), near(16))]);
  });
});

describe('the playhead', () => {
  test('scrubbing follows the pointer beyond the timeline, and ends with the release', async () => {
    const { editor, playback, selection } = await show(createSampleEditor(HALVES));
    // The grip is at 165 px, and 435 more make 600 px, or 12 s.
    await (await pressAt(part('grip')))(435);
    await expect.poll(() => playback().currentTime).toEqual(near(12));
    // x = 1035 is beyond the content's end at 1020, so the time stops at 20. After the release,
    // moving the pointer changes the preview and no longer the playhead.
    await pointer.moveTo({ x: 1035, y: 50 }, AT_ONCE);
    await pointer.release();
    await pointer.moveTo(at(100, part('ruler')), AT_ONCE);
    expect([playback().currentTime, hasSelection(selection())]).toEqual([20, false]);
    await expect.poll(() => editor.getView().hoverPreview?.timelinePos).toEqual(near(2));
  });

  test('right after a click has put it there, it lets a right click through, and its label can be dragged', async () => {
    const sample = createSampleEditor();
    sample.overlays.text.addAtPlayhead();
    const { playback } = await show(sample);
    // The click moves the playhead onto the overlay. Its label is then dragged right away, and 100
    // px add 2 s.
    await click(block('text overlay'));
    const time = playback().currentTime;
    await drag(part('label'), 100);
    expect(playback().currentTime).toEqual(near(time + 2));

    await click(at(700, row('Video')));
    await expect.poll(() => centreOf(part('grip')).x).toEqual(near(720));
    // The grip lies over the segment here. The menu with Split shows that the right click reached
    // the segment below it.
    await page.elementLocator(part('grip')).click({ button: 'right' });
    await expect.element(menuItem('Split')).toBeVisible();
  });

  test('a click near the end of a segment puts it there, where the next press drags it and not the end', async () => {
    await show(createSampleEditor([[0, 20]]));
    const end = handle('Video segment 1', 'end');
    const { x: clientX, y: clientY } = centreOf(end);
    // Registered before the timers are replaced, so a failure in between cannot leave fake timers
    // to the following tests.
    onTestFinished(() => void vi.useRealTimers());
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    end.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail: 1, clientX, clientY }));
    dispatchEvent(new PointerEvent('pointerup'));
    // Fires timers of up to 250 ms at once, without depending on the speed of the machine. The
    // real timers have to be back before the poll below, which waits by them.
    vi.advanceTimersByTime(250);
    vi.useRealTimers();
    await expect.poll(() => document.elementFromPoint(clientX, clientY)).toBe(part('grip'));
  });

  test('hovering previews a time without rendering the timeline; a click on the ruler goes there', async () => {
    const { editor, playback, segments, selection } = await show(createSampleEditor(HALVES));
    await expect.element(button('Add zoom at cursor')).toBeVisible();
    // Enters the ruler before the capture starts, so that a render caused by entering it is not
    // counted.
    await pointer.moveTo(at(600, part('ruler')), AT_ONCE);
    await untilStill();
    const metrics: string[] = [];
    onTestFinished(cancelEditorPerformanceCapture);
    startEditorPerformanceCapture({ durationMs: null });
    onTestFinished(collectEditorPerformanceSamples(({ metric }) => metrics.push(metric)));
    await pointer.moveTo(at(750, part('ruler')), { steps: 6, durationMs: 0 });
    await expect.poll(() => editor.getView().hoverPreview?.timelinePos).toEqual(near(15));
    expect([playback().currentTime, metrics.includes('timeline-render')]).toEqual([3.3, false]);

    segments.select('a');
    // 750 px are 15 s. The selection made just before has to be gone, as a click on the ruler
    // clears it.
    await click(at(750, part('ruler')));
    expect([playback().currentTime, hasSelection(selection())]).toEqual([near(15), false]);
    // Shows that the capture does record renders, without which their absence above would mean
    // nothing.
    expect(metrics).toContain('timeline-render');
  });

  test('keys and wheel zoom around it, the wheel scrolls, and playback brings it back into view', async () => {
    const { editor, playback } = await show(createSampleEditor());
    const playheadX = () => centreOf(part('grip')).x;
    // The minus has no effect in the fitted timeline. Plus and equals count alike, and four steps
    // of 0.25 lead to 2 * 1040 px. The playhead stays at 185 px, the fixed point of the zoom.
    await userEvent.keyboard('-++==');
    await expect.poll(() => [widthOf(part('content')), playheadX()]).toEqual([2080, near(185)]);
    // Far more than the largest zoom needs, so the width stops at 3 * 1040.
    wheel({ ctrlKey: true, deltaY: -5000 });
    await expect.poll(() => [widthOf(part('content')), playheadX()]).toEqual([3120, near(185)]);

    wheel({ deltaX: 9000 });
    await expect.poll(() => part('content').getBoundingClientRect().right).toEqual(near(1020));
    // A second is 156 px wide now, so this point is one second before the end, at 19.
    await click({ x: 1020 - 156, y: centreOf(part('ruler')).y });
    expect(playback().currentTime).toEqual(near(19));

    // At 10 s the playhead is 1560 px into the content. The view is expected to scroll until it
    // stands at 12 percent of the viewport's width, about 125 px.
    editor.store.patch({ currentTime: 10, seekTimelinePos: 10, isPlaying: true });
    await expect.poll(() => part('content').getBoundingClientRect().left).toEqual(near(0.12 * 1040 - 1560));
  });

  test.each([
    [
      'a pinch',
      700,
      1.5 * Math.exp(0.4),
      () => [-10, -30].map((deltaY) => wheel({ ctrlKey: true, deltaY, clientX: 700 })),
    ],
    ['the wheel', 700, 1.65, () => wheel({ metaKey: true, deltaY: -100, clientX: 700 })],
    ['a key', 520, 1.75, () => userEvent.keyboard('+')],
  ])('while it is out of view, %s zooms around what lies at %d px', async (_what, x, zoom, change) => {
    await show(createSampleEditor());
    await userEvent.keyboard('++');
    await expect.poll(() => widthOf(part('content'))).toBe(1.5 * 1040);
    // Scrolls to the right end. The content then begins at 1020 - 1560 = -540 px, which puts the
    // playhead at 3.3 s left of the viewport, so it cannot serve as the fixed point.
    wheel({ deltaX: 9000 });
    // Share of the content that lies left of x. If it is the same before and after, the zoom has
    // kept that place still.
    const fractionAtX = () => (x - part('content').getBoundingClientRect().left) / widthOf(part('content'));
    await expect.poll(() => part('content').getBoundingClientRect().right).toEqual(near(1020));
    const before = fractionAtX();
    // The two pinch events add up to -40, a factor of e to the 0.4. The wheel with the Meta key
    // adds 0.15 for -100, and a key adds 0.25 and zooms around the middle, 520 px.
    await change();
    await expect
      .poll(() => [widthOf(part('content')), fractionAtX()])
      .toEqual([near(zoom * 1040), expect.closeTo(before, 3)]);
  });

  test('the ruler hides a label that its time would cover half', async () => {
    const { transport } = await show(createSampleEditor());
    // A hidden label stays in the document with an opacity of 0, so the computed style tells it
    // apart and not its absence.
    const readHidden = () =>
      [...part('ruler').children].flatMap((element) =>
        getComputedStyle(element).opacity === '0' ? element.textContent : [],
      );
    // At 9.4 s the playhead's time is 30 px from the 10 s mark and covers its label. At 8.4 s it
    // is 80 px away and covers none. The last case checks the end of the ruler.
    for (const [time, labels] of [
      [9.4, ['10s']],
      [8.4, []],
      [20, ['20s']],
    ] as const) {
      transport.seek(time);
      await expect.poll(readHidden).toEqual(labels);
    }
  });

  test('it goes back with a title card that plays from its start', async () => {
    const { editor, cards, transport } = await show(createSampleEditor([[0, 15]]));
    cards.addAtPlayhead();
    transport.seek(3.3);
    // The card of 5 s now comes before the video, so 3.3 s of video are shown at 8.3 s of the
    // timeline.
    await expect.poll(() => centreOf(part('grip')).x).toEqual(near(20 + 8.3 * 50));
    editor.store.patch({ isPlaying: true, isInFillerPeriod: true, seekTimelinePos: 4 });
    await expect.element(page.getByRole('slider')).toHaveAttribute('aria-valuenow', '4');
    // The playback begins at 4 s, before the last paused place at 8.3 s. The grip must go back and
    // not wait there until the time has caught up.
    await expect.poll(() => centreOf(part('grip')).x).toBeLessThan(20 + 4.3 * 50);
  });

  test('a block that the keyboard reaches is scrolled into view', async () => {
    await show(createSampleEditor(HALVES));
    await userEvent.keyboard('++++++++');
    // Makes sure that the block is out of view to the right at first. Otherwise the check after
    // the Tab key would pass without a scroll.
    await expect.poll(() => block('Audio 2').getBoundingClientRect().left).toBeGreaterThan(1040);
    (block('Audio 1') as HTMLElement).focus();
    await userEvent.keyboard('{Tab}');
    await expect.poll(() => block('Audio 2').getBoundingClientRect().left).toBeLessThan(1000);
  });
});

describe('menus', () => {
  // The position is relative to the button. The default of 250 px is the middle of a block of 500
  // px, as the halves have.
  const openMenu = (name: string, x = 250) => button(name).click({ button: 'right', position: { x, y: 20 } });

  test("a segment's menu splits at the pointer, and offers only what can be done", async () => {
    const { project } = await show(createSampleEditor());
    // 400 px into the only segment are 8 s, where the split is expected later. The menu must keep
    // that time while the pointer moves to its item.
    await openMenu('Video segment 1', 400);
    for (const name of ['Delete Block', 'Reset Trim', 'Paste Properties', 'Reset Properties']) {
      await expect.element(menuItem(name)).toHaveAttribute('aria-disabled', 'true');
    }
    await menuItem('Split').click();
    expect(project().videoSegments[0]!.endTime).toEqual(near(8));
    await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  });

  test('a press with Control opens the menu of a zoom, as on a Mac, and drags nothing', async () => {
    const { project, zooms } = await show(createSampleEditor());
    zooms.add(span(5, 10));
    await expect.element(button('Zoom 1')).toBeVisible();
    // Lets go of the Control key even if the test fails, so that it does not change the presses of
    // later tests.
    onTestFinished(() => pointer.hold());
    pointer.hold('Control');
    const moveBy = await pressAt(block('Zoom 1'));
    // Sends the event that a Mac adds to a press with Control.
    block('Zoom 1').dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ctrlKey: true }));
    await expect.element(menuItem('Delete Zoom')).toBeVisible();
    // The button is still down, so without the menu this would move the zoom by 2 s.
    await moveBy(100);
    await pointer.release();
    expect(rangesOf(project().zoomPoints)).toEqual([[5, 10]]);
  });

  test("the keys work the open menu, and don't reach the editor behind it", async () => {
    const { project, playback, selection } = await show(createSampleEditor(HALVES, { cameraOffset: 0 }));
    await openMenu('Audio 2');
    await expect.element(page.getByRole('menu')).toHaveFocus();
    // The arrow could move the playhead and Backspace delete the selected block. Escape closes the
    // menu but leaves the selection on 'b'.
    await userEvent.keyboard('{ArrowRight}{Backspace}{Escape}');
    await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
    expect([playback().currentTime, selection().selectedAudioSegmentId]).toEqual([3.3, 'b']);

    await openMenu('Audio 2');
    await expect.element(page.getByRole('menu')).toHaveFocus();
    // End goes to the last item and Enter carries it out. It mutes the block, which is then found
    // under a label that says so.
    await userEvent.keyboard('{End}{Enter}');
    expect(project().removedVideoAudioSegmentIds).toEqual(['b']);
    await openMenu('Audio 2, muted');
    await expect.element(menuItem('Unmute Audio Block')).toBeVisible();

    // A click outside closes the menu. This has to be seen before the next one is opened, because
    // the check for a menu could otherwise find the old one.
    await click(at(100, row('Zoom')));
    await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
    await openMenu('Camera 1');
    await menuItem('Hide Camera').click();
    await expect.element(button('Camera 1, hidden')).toBeVisible();
  });

  test('the asset menu adds at the playhead and chooses the devices of a voiceover', async () => {
    const { editor, project } = await show(createSampleEditor());
    // The label doubles as the device id, so the choice can be read back by its name.
    editor.setView({ microphones: ['Built-in', 'Headset'].map((label) => ({ deviceId: label, label })) });
    await button('Add new asset').click();
    await expect.element(button('Voiceover')).toBeDisabled();
    await button('Microphone settings').click();
    await expect.element(button('Built-in')).toHaveAttribute('aria-pressed', 'true');
    await button('Headset').click();
    // Choosing an asset adds it at the playhead, 3.3, and closes the dialog, whereas choosing a
    // microphone has left it open.
    await button('Text Overlay').click();
    expect([editor.getView().selectedMicrophoneId, project().textOverlays[0]?.startTime]).toEqual(['Headset', 3.3]);
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  });
});
