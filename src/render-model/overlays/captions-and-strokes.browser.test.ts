/*
 * Draws captions and annotation strokes on a browser canvas and judges them mostly by the
 * resulting pixels, so fonts, filters and clipping take part. Each group has a `draw` helper that
 * renders one sample at a given time on a fresh surface, with changes to the sample as further
 * arguments. Tests then read single pixels, or the bounds from `drawnBox`, which are null when
 * nothing was drawn.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { createTestCanvas } from '../testing/canvas';
import { fitSubtitlePreset } from '../text/subtitle-fit';
import { getDefaultPreset } from '../text/subtitle-presets';
import { drawSubtitlesAtTime } from '../text/subtitle-render';
import { renderAnnotations } from './annotation-render';

describe('captions', () => {
  // Loads the font first, because a canvas doesn't wait for fonts, and the fallback font is wider.
  beforeAll(() => document.fonts.load('600 20px Inter'));

  const word = (text: string, timelineStart: number) => ({
    id: text,
    text,
    timelineStart,
    timelineEnd: timelineStart + 0.8,
  });
  const canvas = { width: 960, height: 540 };
  // The first word lasts from 1 to 1.8 and the second from 3 to 3.8. The gap between them gives
  // times at which no word is being spoken, though the caption is visible from 1 to 5.
  const caption = { id: 'caption', startTime: 1, endTime: 5, lines: [[word('IIII', 1)], [word('HHHH', 3)]] };
  const yellow = [255, 214, 10];
  const draw = (time: number, preset = {}, captions = [caption]) => {
    const surface = createTestCanvas(960, 540, '#336699');
    const style = { ...getDefaultPreset(), strokeEnabled: false, ...preset };
    drawSubtitlesAtTime(surface.context, captions, time, { canvas, preset: style });
    // Collects the exact colours in five pixel rows through the bottom caption. Blended pixels at
    // the edges of letters have other values, so a match needs pixels that a letter covers
    // completely.
    const colors = () => {
      const found = new Set<string>();
      for (let x = 300; x < 660; x++) for (let y = 490; y < 510; y += 4) found.add(surface.pixel(x, y).join());
      return found;
    };
    return { ...surface, colors };
  };

  test('mark the words as they are spoken, one at a time or all so far', () => {
    // At 2.5 the first word is over and the second hasn't begun, so only the progressive mode
    // still shows a mark. At 3.5 the second word is being spoken.
    const isMarked = (time: number, highlightMode: string) => draw(time, { highlightMode }).colors().has(yellow.join());
    expect([isMarked(2.5, 'progressive'), isMarked(2.5, 'single'), isMarked(3.5, 'single')]).toEqual([
      true,
      false,
      true,
    ]);
  });

  test('stand at the bottom, or where the user put them', () => {
    const bottom = draw(2).drawnBox()!;
    const middle = draw(2, { positionX: 0.25, positionY: 0.5 }).drawnBox()!;
    // A negative precision widens the tolerance, which is half of 10 to the power of minus the
    // precision: about 1.6 pixels for -0.5, and 5 pixels for -1.
    expect((bottom.left + bottom.right) / 2).toBeCloseTo(480, -0.5);
    expect(bottom.bottom).toBeGreaterThan(490);
    expect(bottom.bottom).toBeLessThan(516);
    expect((middle.left + middle.right) / 2).toBeCloseTo(240, -0.5);
    expect((middle.top + middle.bottom) / 2).toBeCloseTo(270, -1);
  });

  test('break into two even lines when they are too wide', () => {
    const heightOf = (maxWidth: number) => {
      const { top, bottom } = draw(2, { maxWidth }).drawnBox()!;
      return bottom - top;
    };
    // The 20 extra pixels rule out a difference from rounding, so the narrow block must really
    // have gained a line.
    expect(heightOf(200)).toBeGreaterThan(heightOf(2000) + 20);
  });

  test('are gone at their last moment and without words', () => {
    // The end time is exclusive: at exactly 5 the caption is already gone.
    expect([draw(5).drawnBox(), draw(5.1).drawnBox(), draw(2, {}, [{ ...caption, lines: [] }]).drawnBox()]) //
      .toEqual([null, null, null]);
  });

  test('all get smaller by as much as the widest needs to lie in its frame', () => {
    const vertical = { width: 540, height: 960 };
    const say = (text: string) => ({ ...caption, lines: [text.split(' ').map((each) => word(each, 1))] });
    const long = say('Unterlassungsverpflichtung der Wettbewerbszentrale beachten');
    const captions = [say('Nur kurz'), long];
    const preset = getDefaultPreset();
    const frameBox = (style: SubtitlePreset) => {
      // The surface is 200 pixels wider than the frame on each side, so text that leaves the frame
      // is measured instead of being cut off at the canvas edge. The returned bounds are relative
      // to the frame again.
      const surface = createTestCanvas(vertical.width + 400, vertical.height, '#336699');
      surface.context.translate(200, 0);
      drawSubtitlesAtTime(surface.context, [long], 2, { canvas: vertical, preset: style });
      const { left, right } = surface.drawnBox()!;
      return [left - 200, right - 200];
    };
    // Proves that the long caption overflows with the unchanged preset. Without this, the checks
    // of the fitted one would show nothing.
    expect(frameBox(preset)[0]).toBeLessThan(0);
    const [left, right] = frameBox(fitSubtitlePreset(captions, preset, vertical));
    expect(left).toBeGreaterThan(5);
    expect(left).toBeLessThan(40);
    expect(right).toBeLessThan(535);
    // Compares by identity: a preset that needs no change must come back as the same object, not
    // as an equal copy.
    expect(fitSubtitlePreset(captions, preset, canvas)).toBe(preset);
    expect(fitSubtitlePreset([captions[0]!], preset, vertical)).toBe(preset);

    // In a narrow frame, captions with a large `maxWidth` are broken into lines instead of getting a smaller font.
    const wide = { ...preset, maxWidth: 1600 };
    const sentence = say('these are quite a few words');
    expect(fitSubtitlePreset([sentence], wide, vertical).fontSize).toBe(preset.fontSize);
  });

  test('keep all letters when their block is nearly as wide as a vertical frame', () => {
    const frame = { width: 720, height: 1280 };
    const sentence = 'if it is so very extraordinarily unbelievable'.split(' ').map((each) => word(each, 1));
    const captions = [{ ...caption, lines: [sentence] }];
    // Gathers every failing width instead of stopping at the first, so that a failure lists them
    // all.
    const cut: number[] = [];
    for (let maxWidth = 500; maxWidth <= 567; maxWidth++) {
      const preset = fitSubtitlePreset(captions, { ...getDefaultPreset(), maxWidth }, frame);
      const surface = createTestCanvas(frame.width + 400, frame.height, '#336699');
      surface.context.translate(200, 0);
      drawSubtitlesAtTime(surface.context, captions, 2, { canvas: frame, preset });
      const { left, right } = surface.drawnBox()!;
      if (left < 200 || right >= 200 + frame.width) cut.push(maxWidth);
    }
    expect(cut).toEqual([]);
  });

  test('keep an emoji of several parts whole, and words with joined letters or from right to left', () => {
    const { context } = createTestCanvas(960, 540);
    const drawn: string[] = [];
    // Records the text of each call instead of painting it. Plain letters arrive one by one, while
    // the emoji and the Arabic and Hebrew words must arrive in one piece.
    context.fillText = (text) => void drawn.push(text);
    const lines = [[word('ok👩‍👩‍👧', 1), word('سلام', 1), word('שלום', 1)]];
    drawSubtitlesAtTime(context, [{ ...caption, lines }], 2, { canvas });
    expect(drawn).toEqual(['o', 'k', '👩‍👩‍👧', 'سلام', 'שלום']);
  });

  test('blur the picture behind their box', () => {
    const { context, pixel } = createTestCanvas(960, 540, '#000000');
    // White ends at row 498, so row 500 is black unless blurring mixes in white from above. The
    // box has no opacity of its own, which leaves the blur as the source of the grey, and the
    // pixel at 300 lies outside the box.
    context.fillStyle = '#FFFFFF';
    context.fillRect(0, 0, 960, 498);
    const style = { ...getDefaultPreset(), strokeEnabled: false, backgroundEnabled: true, backgroundOpacity: 0 };
    drawSubtitlesAtTime(context, [caption], 2, { canvas, preset: style });
    const insideBox = pixel(420, 500)[0]!;
    expect(insideBox).toBeGreaterThan(60);
    expect(insideBox).toBeLessThan(200);
    expect(pixel(300, 500)).toEqual([0, 0, 0]);
  });
});

describe('strokes', () => {
  // On the canvas of 400 by 200 pixels, the points lie at x = 80, 160, 240 and 320 in row 100, one
  // every 100 ms.
  const points = [0.2, 0.4, 0.6, 0.8].map((x, index) => ({ x, y: 0.5, timestamp: 100 * index }));
  const stroke = { id: 'a', color: '#00F', points, startedAt: 0, completedAt: 300 };
  const draw = (timeMs: number, change = {}, options: Parameters<typeof renderAnnotations>[4] = {}) => {
    const surface = createTestCanvas(400, 200);
    const document = { version: 1, coordinateSpace: 'video-normalized', strokes: [{ ...stroke, ...change }] } as const;
    renderAnnotations(surface.context, document, timeMs, { x: 0, y: 0, width: 400, height: 200 }, options);
    return surface;
  };

  test('come point by point, stay a moment and fade', () => {
    // The stroke is blue, so a red value of 0 means covered and 255 means bare ground. At 100 ms
    // the line reaches only x = 160.
    const redAt = (timeMs: number, x: number) => draw(timeMs).pixel(x, 100)[0]!;
    expect([redAt(100, 120), redAt(100, 230), redAt(350, 230), redAt(1399, 230)]).toEqual([0, 255, 0, 0]);
    // Fading starts 1100 ms after the end at 300 and takes 750 ms: at 1775 the opacity is 1 - 375
    // / 750 = 0.5, and at 2150 it is 0.
    expect(redAt(1775, 230)).toBeGreaterThan(40);
    expect(draw(2150).drawnBox()).toBeNull();
    expect(draw(2150, {}, { staticRender: true }).pixel(230, 100)).toEqual([0, 0, 255]);
  });

  test('move and grow with the crop of the picture', () => {
    const { left, top, bottom } = draw(350, {}, { cropRegion: { x: 0, y: 0.25, width: 0.5, height: 0.5 } }).drawnBox()!;
    // The first point moves to 0.2 / 0.5 * 400 = 160. The outermost pen pass reaches 2.65 * 4.25 /
    // 2, about 6 pixels, further left.
    expect(left).toBeCloseTo(160 - 6, -1);
    expect((top + bottom) / 2).toBeCloseTo(100, -0.5);
  });

  test('of a single point are a soft dot, in red when their colour is damaged', () => {
    // At time 0 only the first point counts. Its dot has a radius of 1.6 * 4.25 = 6.8, so it is
    // under 15 pixels wide.
    const { pixel, drawnBox } = draw(0, { color: 'no colour' });
    expect(pixel(80, 100)[1]).toBeLessThan(20);
    expect(drawnBox()!.right - drawnBox()!.left).toBeLessThan(15);
  });
});
