/*
 * Draws single frames of title cards on a real canvas and checks the pixels. The card is blue, the
 * video before it red and the video after it green, so a pixel's colour tells which of them is
 * visible. `draw` fills in a default card and job, which each test overrides where needed; slide
 * offsets are checked without a canvas.
 */
import { expect, test } from 'vitest';
import type { FillerBlock } from '#contracts/project/filler-block';
import { createTestCanvas } from '../testing/canvas';
import { createTitleCardPainter, type TitleCardJob } from './title-card-drawing';
import { getTitleCardTransitionState } from './title-card-transition';

const [red, green, blue] = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
];
const edges = {
  startFrameSource: createTestCanvas(4, 4, '#FF0000').canvas,
  endFrameSource: createTestCanvas(4, 4, '#00FF00').canvas,
};

const draw = (card: Partial<FillerBlock>, frameIndex: number, job: Partial<TitleCardJob> = {}) => {
  const { layoutScale = 1 } = job;
  // The canvas grows with `layoutScale`, so the card's layout area stays 480 × 270 at any scale.
  const surface = createTestCanvas(480 * layoutScale, 270 * layoutScale, '#0000FF');
  // Slot 1 of 2 lies between two segments, so the card has a transition at both ends.
  const filler = { id: 'card', sequenceIndex: 1, duration: 2, backgroundColor: '#0000FF', ...card };
  createTitleCardPainter(surface.context, { filler, fps: 30, sequenceCount: 2, pictures: new Map(), ...edges, ...job })(
    frameIndex,
  );
  return surface;
};

// At 30 fps, 2 s make 60 frames, and frame 59 is the last. A card of 0.01 s still gets one frame,
// which counts as its end and so shows green. Cards at the start or end of the video have no
// transition on that side.
test.each<[Partial<FillerBlock>, number, number[] | undefined]>([
  [{}, 0, red],
  [{ animationDuration: 0.2 }, 30, blue],
  [{}, 59, green],
  [{ duration: 0.01 }, 0, green],
  [{ sequenceIndex: 0 }, 0, blue],
  [{ sequenceIndex: 2 }, 59, blue],
  [{ animationStyle: 'slide' }, 0, red],
  [{ animationStyle: 'none' }, 0, blue],
])('a blue card with %j between a red and a green video shows in frame %i as %j', (card, frameIndex, color) => {
  expect(draw(card, frameIndex).pixel(2, 2)).toEqual(color);
});

test('the first of two cards leaves over the video before them, not over what comes after the second', () => {
  expect(draw({}, 59, { isFollowedByCard: true }).pixel(2, 2)).toEqual(red);
  // Without a frame before the card, the one after it is the fallback.
  expect(draw({}, 59, { isFollowedByCard: true, startFrameSource: null }).pixel(2, 2)).toEqual(green);
});

test('a card slides in from the left and out to the right', () => {
  const card = { animationStyle: 'slide', duration: 5, animationDuration: 1 } as const;
  // The times 0.5 and 4.5 are halfway through the slide in and the slide out, so the offsets
  // mirror each other.
  const offsets = [0.5, 2, 4.5].map(
    (time) => getTitleCardTransitionState(card, time, 1920, { isFirst: false, isLast: false }).translateX,
  );
  expect(offsets.map(Math.round)).toEqual([-347, 0, 347]);
});

test('text keeps the padding and its blank lines, and grows with the resolution', () => {
  const card = { animationStyle: 'none', text: 'H\n\nH', textPositionX: 0, textAlign: 'left', padding: 40 } as const;
  const small = draw(card, 0).drawnBox()!;
  expect(small.left).toBeGreaterThanOrEqual(40);
  expect(small.left).toBeLessThan(48);
  // The blank line leaves two line heights between the letters, which a dropped line would
  // shorten.
  expect(small.bottom - small.top).toBeGreaterThan(2 * 58);
  const large = draw(card, 0, { layoutScale: 2 }).drawnBox()!;
  for (const side of ['left', 'top', 'right', 'bottom'] as const)
    expect(Math.abs(large[side] - 2 * small[side])).toBeLessThan(4);
});

test.each(['word', 'character'] as const)(
  'a text that runs from the right comes by the %s to where it stands at rest',
  (unit) => {
    const readPixels = (textAnimation: string) => {
      const text = {
        text: 'קניתי iPhone 15 עם سلام!',
        textFontSize: 24,
        textAnimation,
        textAnimationSettings: { unit },
      };
      // Frame 150 of 300 is about 5 s into the card, far from both ends, so the staggered pieces
      // should be at rest.
      const { context } = draw({ duration: 10, ...text }, 150);
      // Keeps the red channel only, which is 0 in the blue background.
      return context.getImageData(0, 0, 480, 270).data.filter((_, index) => index % 4 === 0);
    };
    const [still, staggered] = [readPixels('none'), readPixels('stagger')];
    const drawn = still.filter((red) => red > 128).length;
    const moved = still.filter((red, index) => Math.abs(red - staggered[index]!) > 128).length;
    // Guards the ratio below, which would mean little if hardly any text were drawn.
    expect(drawn).toBeGreaterThan(500);
    expect(moved / drawn).toBeLessThan(0.1);
  },
);

test('a list of layers replaces the text, and a picture needs both positions to leave its alignment', () => {
  const image = { id: 'logo', type: 'image', src: 'logo', width: 50, height: 40, positionX: 0.1 } as const;
  // Only `positionX` is set, so the alignment decides: the 50 px wide picture covers columns 406
  // to 455, 24 px from the right edge. The layer with the source "lost" has no picture and is
  // skipped.
  const layers = [image, { ...image, src: 'lost' }].map(
    (layer) => ({ ...layer, horizontalAlignment: 'right', verticalAlignment: 'top' }) as const,
  );
  const pictures = new Map([['logo', edges.startFrameSource]]);
  expect(draw({ animationStyle: 'none', text: 'Hidden', layers }, 0, { pictures }).drawnBox()).toEqual({
    left: 406,
    top: 24,
    right: 455,
    bottom: 63,
  });
});
