/*
 * Checks in a real browser which part of a timeline block a press would reach, by asking the
 * document for the topmost element at given points. The tests build a sample project, render the
 * timeline at a fixed viewport, wait until its width and animations have settled, and then probe
 * the blocks. Sizes are mostly chosen so that a second is a pixel wide, which lets times in the
 * project stand for pixels on screen. Failures are gathered in lists, so that a message names the
 * blocks concerned.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import type { Span } from '#render-model/timeline/timeline-spans';
import { centreOf } from '#ui-kit/testing/pointer.ts';
import { createSampleEditor } from '../testing/sample-editor';
import { card, item, span } from './testing/sample-scale';
import { SampleTimeline } from './testing/sample-timeline';

/** Widths of blocks in pixels, from the shortest that a trim leaves. A second of these projects is a pixel wide. */
const WIDTHS = [16, 18, 20, 24, 30, 36, 44, 54, 66, 80, 96, 112, 130];
/**
 * Both the length of the projects in seconds and the width of the timeline's content in pixels,
 * which gives the scale of one to one.
 */
const SECONDS = 1000;
/** Gap that keeps short blocks, which are drawn wider, away from the next one. */
const GAP = 16;

/** Returns a range of each width. */
function placeRanges(gap: number, start = 0) {
  // Holds the end of the last range. With a gap of 16, the first ranges are 16 to 32 and 48 to 66,
  // and the last one ends at 934, within SECONDS.
  let time = start;
  return WIDTHS.map((width) => {
    time += gap + width;
    return item(`${width}`, time - width, time);
  });
}

const clipsOf = (ranges: readonly Span[]) =>
  ranges.map(({ startTime, endTime }, index) => ({ ...item(`clip ${index}`, startTime, endTime), speed: 1 }));

const zoomOf = (range: Span & { id: string }): ZoomPoint => ({
  ...range,
  ...{ zoomLevel: 2, mode: 'auto', centerX: 0.5, centerY: 0.5 },
});

/** Returns the part of a block that a press would reach at each of its pixels, from left to right. */
function readParts(button: Element): string[] {
  const block = button.parentElement!;
  const { left, width } = block.getBoundingClientRect();
  // Probes whole pixels at half the block's height. Rounding the left edge up keeps the first
  // point inside the block.
  return Array.from({ length: Math.floor(width) }, (_, index) => {
    const reached = document.elementFromPoint(Math.ceil(left) + index, centreOf(block).y);
    // Handles and button are siblings within the block, so the child that contains the reached
    // element tells the part. A child without data-handle counts as the middle, and an element
    // outside the block as "other".
    const part = [...block.children].find((child) => child.contains(reached));
    return part?.getAttribute('data-handle') ?? (part ? 'middle' : 'other');
  });
}

/**
 * Whether a block has a handle at each end, and at least a third of it between them. One pixel at each handle may be
 * lost by rounding.
 */
function isReachable(parts: readonly string[]): boolean {
  // Runs of the same part shrink to one entry, so start, start, middle, end becomes
  // "start,middle,end". A part that is interrupted by another one appears twice and fails the
  // comparison.
  const order = parts.filter((part, index) => part !== 'other' && part !== parts[index - 1]);
  const middle = parts.filter((part) => part === 'middle');
  // The 2 is the pixel lost at either handle. For 16 pixels the limit is 3.33, so at least 4 of
  // them must belong to the middle.
  return String(order) === 'start,middle,end' && middle.length >= parts.length / 3 - 2;
}

const describeParts = (parts: readonly string[]) =>
  parts
    .map((part, index) => (part === parts[index - 1] ? '' : `${part} from ${index}`))
    .filter(Boolean)
    .join(', ');

// Without gaps the widths add up to 726, which is why one more clip fills the row from there to
// SECONDS. For the title cards, 13 clips of 21 seconds make 273, and 726 for the cards brings the
// total to 999. Text overlays have no pieces here because the test adds them through the editor's
// actions.
test.each<[string, NonNullable<Parameters<typeof createSampleEditor>[1]>]>([
  ['Zoom', { zoomPoints: placeRanges(GAP).map(zoomOf) }],
  ['Video segment', { videoSegments: clipsOf([...placeRanges(0), { startTime: 726, endTime: SECONDS }]) }],
  ['Voiceover', { voiceoverSegments: placeRanges(GAP).map((range) => ({ ...range, audioUrl: '' })) }],
  [
    'Title card',
    {
      videoSegments: clipsOf(WIDTHS.map((_, index) => ({ startTime: 21 * index, endTime: 21 * (index + 1) }))),
      fillerBlocks: WIDTHS.map((width, index) => card(index + 1, width)),
    },
  ],
  ['text overlay', {}],
])('the middle of a block moves it and its ends change it, at every width: %s', async (kind, pieces) => {
  await page.viewport(SECONDS + 40, 720);
  const sample = createSampleEditor([[0, SECONDS]], { duration: SECONDS, ...pieces });
  for (const range of kind === 'text overlay' ? placeRanges(GAP) : []) {
    sample.transport.seek(range.startTime);
    sample.overlays.text.addAtPlayhead();
    sample.overlays.text.update(sample.project().textOverlays.at(-1)!.id, range);
  }
  sample.transport.seek(SECONDS);
  await render(<SampleTimeline editor={sample.editor} />);
  // Pixels match seconds only once the content has this width, so nothing is measured earlier.
  await expect.poll(() => document.querySelector('[data-part="content"]')?.clientWidth).toBe(SECONDS);

  const wrong: string[] = [];
  for (const [index, width] of WIDTHS.entries()) {
    // An overlay has handles only while its settings are open.
    const overlay = sample.project().textOverlays[index];
    if (overlay) sample.overlays.text.openSettings(overlay.id);
    // A running animation could still move or resize the parts while they are read.
    await expect.poll(() => document.getAnimations().length).toBe(0);
    const buttons = document.querySelectorAll(`button[aria-label^="${kind}"]`);
    const parts = readParts(buttons[index]!);
    if (!isReachable(parts)) wrong.push(`${width} px: ${describeParts(parts)}`);
  }
  expect(wrong).toEqual([]);
});

test('in a crowded row, each text and title card is pressed at its middle, and each clip below or beside them', async () => {
  await page.viewport(SECONDS + 40, 720);
  // Neighbouring values bound a clip, so these 11 cuts make 10 clips, some of them only 9 to 12
  // seconds long. The last one ends 10 seconds early, which leaves room for two cards of 5.
  const cuts = [0, 100, 109, 200, 212, 300, 340, 360, 460, 470, SECONDS - 10];
  const videoSegments = clipsOf(cuts.slice(1).map((endTime, index) => ({ startTime: cuts[index]!, endTime })));
  const sample = createSampleEditor([], {
    duration: SECONDS,
    videoSegments,
    fillerBlocks: [card(2, 5), card(9, 5)],
  });
  // Over a cut, over a whole clip, beside a title card, and over the handles of a clip.
  for (const startTime of [97, 199, 295, 465, 455, 341]) {
    sample.transport.seek(startTime);
    sample.overlays.text.addAtPlayhead();
    sample.overlays.text.update(sample.project().textOverlays.at(-1)!.id, { startTime, endTime: startTime + 5 });
  }
  sample.overlays.text.select(null);
  sample.transport.seek(SECONDS);
  await render(<SampleTimeline editor={sample.editor} />);
  await expect.poll(() => document.querySelector('[data-part="content"]')?.clientWidth).toBe(SECONDS);
  await expect.poll(() => document.getAnimations().length).toBe(0);

  const blocks = [
    ...document.querySelectorAll('button:is([aria-label^="Video"], [aria-label^="Title"], [aria-label^="text"])'),
  ];
  const hidden = blocks.filter((button) => {
    const { left, width, top, height } = button.parentElement!.getBoundingClientRect();
    // Clips are probed near their lower edge, because texts and cards may cover the upper part.
    // Those are probed at their centre.
    const down = button.ariaLabel!.startsWith('Video') ? 0.85 : 0.5;
    const reached = document.elementFromPoint(left + width / 2, top + down * height);
    return !button.parentElement!.contains(reached);
  });
  // The 18 blocks are 10 clips, 2 title cards and 6 texts. Checking the count keeps an empty query
  // from passing.
  expect([blocks.length, hidden.map((button) => button.ariaLabel)]).toEqual([18, []]);
});

// At 700 px, the share of a 6-second clip is at most 3.5 px, and at 2400 px at most 12 px.
test.each([700, SECONDS, 2400])(
  'among clips that a clean-up has left, all cards, texts and clips can be pressed in %d px',
  async (contentWidth) => {
    await page.viewport(contentWidth + 40, 720);
    const slots = [0, 30, 70, 110, 112, 200];
    const sample = createSampleEditor([], {
      duration: 1200,
      videoSegments: clipsOf(Array.from({ length: 200 }, (_, index) => span(6 * index, 6 * index + 6))),
      fillerBlocks: [...slots.map((slot) => card(slot, 5)), { ...card(70, 5), id: 'second' }],
    });
    for (const startTime of [0, 180, 415, 420, 672, 1195]) {
      sample.transport.seek(startTime);
      sample.overlays.text.addAtPlayhead();
      sample.overlays.text.update(sample.project().textOverlays.at(-1)!.id, span(startTime, startTime + 5));
    }
    sample.segments.select(null);
    await render(<SampleTimeline editor={sample.editor} />);
    await expect.poll(() => document.querySelector('[data-part="content"]')?.clientWidth).toBe(contentWidth);
    await expect.poll(() => document.getAnimations().length).toBe(0);
    // elementFromPoint skips elements without pointer events, so the grip can't hide a block
    // beneath it.
    document.querySelector<HTMLElement>('[data-part="grip"]')!.style.pointerEvents = 'none';

    const find = (kind: string) => [...document.querySelectorAll(`button[aria-label^="${kind}"]`)];
    const cards = find('Title card').map(readParts);
    // Six slots and a second card in slot 70 make 7. Each must span at least 20 px, far more than
    // 5 seconds take up at 700 px.
    expect([cards.length, cards.filter((parts) => parts.length < 20 || !isReachable(parts))]).toEqual([7, []]);
    const texts = find('text overlay').map(readParts);
    expect([texts.length, texts.filter((parts) => parts.includes('other'))]).toEqual([6, []]);
    const hidden = find('Video segment').filter((button) => {
      const { left, width, top, height } = button.getBoundingClientRect();
      return !button.parentElement!.contains(document.elementFromPoint(left + width / 2, top + 0.85 * height));
    });
    expect(hidden.map((button) => button.ariaLabel)).toEqual([]);
  },
);

test('a trim handle that an overlay covers has its bar below the overlay', async () => {
  await page.viewport(SECONDS + 40, 720);
  const sample = createSampleEditor([[0, SECONDS]], { duration: SECONDS });
  const readCovered = () =>
    [...document.querySelectorAll('[data-handle][data-covered]')].map((each) => each.getAttribute('data-handle'));
  sample.overlays.text.addAtPlayhead();
  const { id } = sample.project().textOverlays[0]!;
  await render(<SampleTimeline editor={sample.editor} />);
  for (const [startTime, endTime, covered] of [
    [0, 100, ['start']],
    [100, 900, []],
    [900, SECONDS, ['end']],
  ] as const) {
    // The same overlay moves after rendering, so the middle case also checks that the mark on the
    // start handle is taken away again.
    sample.overlays.text.update(id, { startTime, endTime });
    await expect.poll(readCovered).toEqual(covered);
  }
});
