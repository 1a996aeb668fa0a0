/** A screenshot with a word at each of several places, which shows how an editor has changed each place. */
import sharp from 'sharp';
import type { Size } from '../../src/contracts/base/geometry';

export const GRID_SIZE: Size = { width: 640, height: 480 };
const COLUMNS = 4;
const WORDS =
  'harbour lantern meadow thunder velvet copper orchard whisper marble saffron glacier timber pepper canyon willow ember';

/** Content of a place: its word (' '), a red mark over it ('m'), or a blur ('b'). */
export type Place = ' ' | 'm' | 'b';

const cell = { width: GRID_SIZE.width / COLUMNS, height: GRID_SIZE.height / COLUMNS };
export const PLACE_COUNT = COLUMNS ** 2;
const cornerOf = (place: number) => ({
  x: (place % COLUMNS) * cell.width,
  y: Math.floor(place / COLUMNS) * cell.height,
});

/**
 * Returns a position inside one of the grid's places, in fractions of the picture with its margin. The centre of the
 * place is at 0.5, 0.5.
 */
export function pointIn(place: number, across: number, down: number, marginPx = 0): readonly [x: number, y: number] {
  const { x, y } = cornerOf(place);
  return [
    (marginPx + x + across * cell.width) / (GRID_SIZE.width + 2 * marginPx),
    (marginPx + y + down * cell.height) / (GRID_SIZE.height + 2 * marginPx),
  ];
}

export function drawWordGrid(): Promise<Buffer> {
  const words = WORDS.split(' ').map((word, place) => {
    const { x, y } = cornerOf(place);
    return `<text x="${x + cell.width / 2}" y="${y + cell.height / 2 + 10}">${word}</text>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${GRID_SIZE.width}" height="${GRID_SIZE.height}">
    <rect width="100%" height="100%" fill="white"/>
    <g font-family="DejaVu Sans" font-size="26" text-anchor="middle">${words.join('')}</g></svg>`;
  return sharp(Buffer.from(svg)).png().toBuffer();
}

const LEAST_PIXELS = 40;
/** Maximum number of dark pixels in a place. More mean that the page doesn't show its picture. */
const MOST_DARK_PIXELS = 2000;
/** Space around each place, because the background is visible at the picture's round corners. */
const GAP_PX = 12;

function readPlace(pixels: Buffer, place: number): Place {
  const { x: left, y: top } = cornerOf(place);
  let [red, dark] = [0, 0];
  for (let y = top + GAP_PX; y < top + cell.height - GAP_PX; y++) {
    for (let x = left + GAP_PX; x < left + cell.width - GAP_PX; x++) {
      const at = 3 * (y * GRID_SIZE.width + x);
      const isFaint = pixels[at + 1]! > 90 || pixels[at + 2]! > 90;
      if (!isFaint && pixels[at]! > 200) red++;
      if (!isFaint && pixels[at]! < 90) dark++;
    }
  }
  if (red > LEAST_PIXELS) return 'm';
  return dark > LEAST_PIXELS && dark < MOST_DARK_PIXELS ? ' ' : 'b';
}

const withMargin = (marginPx: number): Size => ({
  width: GRID_SIZE.width + 2 * marginPx,
  height: GRID_SIZE.height + 2 * marginPx,
});

/** Whether the picture's aspect ratio fits a margin of this width. */
export async function hasMargin(picture: Buffer, marginPx: number): Promise<boolean> {
  const [shown, expected] = [await sharp(picture).metadata(), withMargin(marginPx)];
  return Math.abs((shown.width * expected.height) / (shown.height * expected.width) - 1) < 0.02;
}

/**
 * Returns a letter for the content of each place in a picture of any size. The margin is given for the picture's
 * original size.
 */
export async function readWordGrid(picture: Buffer, marginPx = 0): Promise<string> {
  const { width, height } = GRID_SIZE;
  const whole = withMargin(marginPx);
  const pixels = await sharp(picture)
    .removeAlpha()
    .resize({ ...whole, fit: 'fill' })
    .extract({ left: marginPx, top: marginPx, width, height })
    .raw()
    .toBuffer();
  return Array.from({ length: PLACE_COUNT }, (_, place) => readPlace(pixels, place)).join('');
}
