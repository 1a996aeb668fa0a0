/*
 * Composes real files in the browser and checks their decoded pixels. Most tests go through
 * `compose`, which lays overrides over one plain document of 300 × 200 pixels, encodes it, decodes
 * the bytes again and returns pixel readers. Pictures have vertical stripes or flat colours, so an
 * expected colour follows from the x position and the scale. Blurred black and white stripes must
 * average to about 128.
 */
import { expect, test } from 'vitest';
import { readPixelsPerPoint } from '#contracts/editing/png-resolution';
import type { CaptureExportSettings, CaptureManifest } from '#contracts/project/capture-manifest';
import type { FrameSettings } from '#contracts/project/project-settings';
import { buildInitialDocument } from '../document/initial-document';
import { createBlurLayer, createImageLayer, createShapeLayer } from '../document/new-layers';
import { sampleLaunch } from '../testing/sample-launch';
import { composeCaptureExport } from './compose-capture-export';

/**
 * Eight digits including alpha, the same form that `row` returns, so colours compare as strings.
 */
const [RED, GREEN, BLUE, WHITE] = ['#ff0000ff', '#00ff00ff', '#0000ffff', '#ffffffff'];

async function paint(width: number, height: number, colorAt: (x: number) => string): Promise<string> {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  for (let x = 0; x < width; x++) {
    context.fillStyle = colorAt(x);
    context.fillRect(x, 0, 1, height);
  }
  return URL.createObjectURL(await context.canvas.convertToBlob());
}

/** Picture that is red on the left and has black and white stripes on the right. */
const pngPath = await paint(300, 200, (x) => (x < 150 ? RED : x % 2 ? WHITE : '#000'));
const bare = buildInitialDocument(sampleLaunch({ pngPath, pngDimensions: { width: 300, height: 200 } }));

/**
 * `changes` is spread last and replaces whole top-level fields, whereas `video` and `output` are
 * merged into the defaults.
 */
async function compose(
  video: Partial<FrameSettings>,
  output: Partial<CaptureExportSettings> = {},
  changes: Partial<CaptureManifest> = {},
) {
  // The wallpaper address can't be loaded, so wherever the background is painted, it shows as
  // plain blue.
  const { bytes } = await composeCaptureExport({
    ...bare,
    settings: {
      video: { ...bare.settings.video, ...video },
      background: { ...bare.settings.background, color: '#0000FF', wallpaperUploadUrl: 'blob:gone' },
    },
    exportSettings: { ...bare.exportSettings, ...output },
    ...changes,
  });
  const bitmap = await createImageBitmap(new Blob([bytes.slice()]));
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(bitmap, 0, 0);
  const channelsAt = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data];
  // Each channel is padded to two digits, so 0 becomes "00" and the string keeps its eight digits.
  const colorAt = (x: number, y: number) =>
    `#${channelsAt(x, y)
      .map((channel) => channel.toString(16).padStart(2, '0'))
      .join('')}`;
  return {
    bytes,
    size: [bitmap.width, bitmap.height],
    channelsAt,
    // Takes y first, then any number of x positions in that row.
    row: (y: number, ...xs: number[]) => xs.map((x) => colorAt(x, y)),
  };
}

// 2 pixels per point at export scale 2 give 4. If the 2 was guessed, the file carries no
// resolution, but the returned object still has the 4 together with the flag.
test.each([
  ['names its resolution, as the screenshot does', false, 4],
  ['names no resolution where that was guessed for blurs', true, null],
])('a picture %s', async (_, isResolutionGuessed, named) => {
  const pngDimensions = { ...bare.pngDimensions!, pixelsPerPoint: 2, isResolutionGuessed };
  const exportSettings = { ...bare.exportSettings, scale: 2 as const };
  const { bytes, ...size } = await composeCaptureExport({ ...bare, pngDimensions, exportSettings });
  expect(readPixelsPerPoint(bytes)).toBe(named);
  // After a Save, the editor continues with this size and resolution.
  expect(size).toMatchObject({ pixelsPerPoint: 4, ...(isResolutionGuessed && { isResolutionGuessed }) });
});

test("padding, stroke and inset grow with the scale, over the colour of a wallpaper that doesn't load", async () => {
  const { size, row } = await compose(
    {
      padding: 64,
      inset: { enabled: true, width: 12, color: '#00FF00' },
      stroke: { enabled: true, width: 2, color: '#FFFFFF' },
    },
    { scale: 3 },
  );
  // At scale 3, padding is 192 pixels and inset 36 on each side: 900 + 2 × 228 = 1356 and 600 + 2
  // × 228 = 1056. The stroke adds nothing to the size, because its 6 pixels lie in the padding, at
  // 186 to 191. The inset follows from 192 to 227, and the picture starts at 228.
  expect(size).toEqual([1356, 1056]);
  expect(row(500, 185, 186, 191, 192, 227, 228)).toEqual([BLUE, WHITE, WHITE, GREEN, GREEN, RED]);
});

test('both crops leave their pixels out of the file', async () => {
  const cropRegion = { x: 0, y: 0, width: 0.5, height: 1 };
  const { size, row } = await compose(
    { padding: 25 },
    { scale: 2 },
    { cropRegion, canvasCropRegion: { x: 0.5, y: 0, width: 0.5, height: 0.5 } },
  );
  // Half the picture is 150 × 200, with padding 200 × 250, at scale 2 400 × 500. The canvas crop
  // keeps the upper right quarter. The picture ends at canvas column 349, which is column 149 in
  // the file, so 150 is already padding.
  expect(size).toEqual([200, 250]);
  expect(row(100, 0, 148, 150)).toEqual([RED, RED, BLUE]);
});

test('a blur leaves nothing of the stripes, and pictures and shapes lie over it in that order', async () => {
  const green = await paint(4, 4, () => GREEN);
  const layers = {
    blurOverlays: [createBlurLayer({ x: 0.5, y: 0, width: 0.5, height: 1 }, 1)],
    imageOverlays: [
      createImageLayer('blob:gone', { x: 0, y: 0, width: 1, height: 1 }),
      createImageLayer(green, { x: 0.6, y: 0.5, width: 0.4, height: 0.5 }),
    ],
    shapeOverlays: [
      { ...createShapeLayer(bare, 'rectangle', { x: 0.8, y: 0.5, width: 0.2, height: 0.5 }), fillColor: '#0000FF' },
    ],
  };
  const { row, channelsAt } = await compose({}, { scale: 2 }, layers);
  // The missing picture would cover everything and is left out, so red stays visible at 100. The
  // green picture starts at column 360 and the blue rectangle at 480, both from row 200 down.
  expect(row(300, 100, 400, 550)).toEqual([RED, GREEN, BLUE]);
  // Measures the green channel, which is 0 in red and black and 255 in white. The columns from 300
  // to 339 are skipped, as they lie next to the red half.
  for (let x = 340; x < 600; x++) expect(Math.abs(channelsAt(x, 100)[1]! - 128)).toBeLessThan(24);

  const without = await compose({ padding: 10 }, { includeOverlays: false, includeBackground: false }, layers);
  // Column 5 is padding and stays transparent. Columns 290 and 291 are columns 280 and 281 of the
  // picture, one black and one white, at a spot that the blur, the green picture and the rectangle
  // would otherwise cover.
  expect(without.row(160, 5, 290, 291)).toEqual(['#00000000', '#000000ff', WHITE]);
});

test('a blur hides the pictures that were there when it was drawn, and later ones lie over it', async () => {
  const stripes = await paint(300, 200, (x) => (x % 2 ? WHITE : '#000'));
  const whole = { x: 0, y: 0, width: 1, height: 1 };
  // The order of creation is what this test is about: stripes, a blur over them, a green picture
  // on the left half, then a second blur on the left quarter.
  const imageOverlays = [createImageLayer(stripes, whole)];
  const blurOverlays = [createBlurLayer(whole, 1)];
  imageOverlays.push(createImageLayer(await paint(4, 4, () => GREEN), { ...whole, width: 0.5 }));
  blurOverlays.push(createBlurLayer({ ...whole, width: 0.25 }, 1));
  const { row, channelsAt } = await compose({}, {}, { imageOverlays, blurOverlays });
  // Column 10 lies under the second blur, which must take up just the green above the stripes.
  // Column 100 shows the green picture over the first blur.
  expect(row(100, 10, 100)).toEqual([GREEN, GREEN]);
  for (let x = 160; x < 300; x++) expect(Math.abs(channelsAt(x, 100)[1]! - 128)).toBeLessThan(24);
});

test.each([
  ['nothing in a PNG', {}, {}, 0],
  ['the background in a JPG', {}, { format: 'jpg' }, 255],
  ['the background inside a padding', { padding: 10 }, {}, 255],
  ['the background inside round corners', { borderRadius: 10 }, {}, 255],
] as const)('behind the transparent parts of a screenshot lies %s', async (_, video, output, blue) => {
  const pngPath = await paint(300, 200, (x) => (x < 150 ? '#0000' : RED));
  const { channelsAt } = await compose(video, output, { pngPath });
  // A precision of -1 accepts a difference below 5, which leaves room for the losses of JPG.
  expect(channelsAt(100, 100)[2]).toBeCloseTo(blue, -1);
});

test('a blur hides what only its transparency shows, and fills no corner that is transparent', async () => {
  const pngPath = await paint(300, 200, (x) => (x > 100 && x % 2 ? RED : '#0000'));
  const blurOverlays = [createBlurLayer({ x: 0, y: 0, width: 1, height: 1 }, 1)];
  const { row, channelsAt } = await compose({}, {}, { pngPath, blurOverlays });
  // Both columns are far from the red stripes, which begin at 101, so the blur has nothing to
  // spread there.
  expect(row(100, 0, 80)).toEqual(['#00000000', '#00000000']);
  for (let x = 120; x < 300; x++) {
    // Half of the columns are transparent, so alpha averages to about 128. Red must stay near 255:
    // averaging without regard to alpha would mix in the black of transparent pixels and darken
    // it.
    const [red, , , alpha] = channelsAt(x, 100);
    expect(red).toBeGreaterThan(250);
    expect(Math.abs(alpha! - 128)).toBeLessThan(24);
  }
});

test('blurs that overlap, with edges between pixels and round corners, leave no gap and add no light', async () => {
  const pngPath = await paint(300, 200, () => '#808080');
  // At scale 2 the first blur spans columns 60.78 to 300.78 and the second starts at 200.82, so
  // edges fall within pixels and the two overlap.
  const [one, other] = [0.1013, 0.3347].map((x) => createBlurLayer({ x, y: 0.1013, width: 0.4, height: 0.5 }, 1));
  const blurOverlays = [one!, { ...other!, cornerRadius: 20 }];
  const { row } = await compose({}, { scale: 2 }, { pngPath, blurOverlays });
  const across = Array.from({ length: 600 }, (_, x) => x);
  // On a flat grey, any gap, doubled edge or lost alpha shows up as a second colour in the set.
  for (let y = 0; y < 400; y += 5) expect(new Set(row(y, ...across))).toEqual(new Set(['#808080ff']));
});

test('a blur hides as much at every scale, up to its round corners', async () => {
  // Smooth waves instead of stripes: a shade changes by at most about 11 per pixel (127.5 / 12),
  // so slight shifts between the scales stay below the limit of 12.
  const waves = await paint(300, 200, (x) => `hsl(0 0% ${50 + 50 * Math.sin(x / 12)}%)`);
  const blur = { ...createBlurLayer({ x: 0.1, y: 0.1, width: 0.8, height: 0.8 }, 1), cornerRadius: 40 };
  const composeAt = (scale: 1 | 3) => compose({}, { scale }, { pngPath: waves, blurOverlays: [blur] });
  const [single, triple] = [await composeAt(1), await composeAt(3)];
  let largestDifference = 0;
  // Checks a row at the blur's round corners, where the picture shows, and a row further down, which has only mosaic
  // cells.
  for (const y of [24, 100]) {
    for (let x = 34; x < 266; x++) {
      const shade = single.channelsAt(x, y)[0]!;
      // One pixel at scale 1 covers three columns at scale 3. Compares the first and last of them,
      // in the middle row: x 34 is checked against 102 and 104.
      const shades = [0, 2].map((part) => triple.channelsAt(3 * x + part, 3 * y + 1)[0]!);
      largestDifference = Math.max(largestDifference, ...shades.map((each) => Math.abs(each - shade)));
    }
  }
  expect(largestDifference).toBeLessThan(12);
});

test("a marker's number stays inside its disc, however small that is", async () => {
  const marker = { ...createShapeLayer(bare, 'numbered', { x: 0.2, y: 0.2, width: 0.03, height: 0.045 }), number: 10 };
  const { row } = await compose({}, { scale: 3 }, { shapeOverlays: [{ ...marker, fillColor: '#0000FF' }] });
  // The disc covers columns 180 to 206 (0.2 × 900, 27 wide) and rows 120 to 146, so row 133 runs
  // through its middle.
  const disc = Array.from({ length: 27 }, (_, step) => 180 + step);
  expect(row(133, ...disc)).toContain(WHITE);
  // These columns lie on both sides of the disc, where a number that is too wide would leave white
  // or blue traces on the red.
  expect(new Set(row(133, 165, 170, 175, 178, 209, 212, 217, 222))).toEqual(new Set([RED]));
});

test('a blur that a crop has cut through hides the pixels up to the very edge', async () => {
  // Starts at column 213 and reaches beyond the top, right and bottom of the picture, so rows 0
  // and 199 and column 299 test its cut edges.
  const blurOverlays = [createBlurLayer({ x: 0.71, y: -0.217, width: 0.523, height: 1.3 }, 4)];
  const { channelsAt } = await compose({}, {}, { blurOverlays });
  for (let x = 220; x < 300; x++) {
    for (const y of [0, 100, 199]) expect(Math.abs(channelsAt(x, y)[1]! - 128)).toBeLessThan(24);
  }
});

test('a JPG is one, and a screenshot that is gone fails the export', async () => {
  // A JPEG file starts with the bytes FF D8.
  expect([...(await compose({}, { format: 'jpg' })).bytes.slice(0, 2)]).toEqual([0xff, 0xd8]);
  await expect(compose({}, {}, { pngPath: 'blob:gone' })).rejects.toThrow();
});

test('the stretched shadow of a large frame is that of a small one, without seams', async () => {
  const shadow = { enabled: true, size: 30, opacity: 100 };
  const frame = { padding: 60, borderRadius: 10, shadow };
  const large = await compose(frame, { includeBackground: false }, { pngPath: await paint(900, 700, () => RED) });
  // Picture so flat that its shadow is drawn in full size, and not stretched from a smaller one.
  const flat = await compose(frame, { includeBackground: false }, { pngPath: await paint(900, 130, () => RED) });
  // Reads alpha 55 rows above the lower end. The padding is 60, so this row lies 5 pixels below
  // the picture, in the shadow alone.
  const below = (picture: typeof flat, x: number) => picture.channelsAt(x, picture.size[1]! - 55)[3]!;
  // Makes sure that there is a shadow at all, since two empty rows would pass the comparison
  // below.
  expect(below(large, 500)).toBeGreaterThan(20);
  for (let x = 0; x < 1020; x++) expect(Math.abs(below(large, x) - below(flat, x))).toBeLessThan(4);
});
