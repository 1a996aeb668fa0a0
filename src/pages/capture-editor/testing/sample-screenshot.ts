/*
 * Paints a fixed window-like picture on a canvas and derives the position of each word from the
 * same font measurements that place the text. Tests therefore get recognition results that match
 * the pixels without running any recognition. Boxes are painted first and texts after them,
 * because later drawing covers earlier drawing.
 */
import type { OcrTextRegion } from '#contracts/capture/screenshot';

export const SAMPLE_SIZE = { width: 1600, height: 1000 };

/**
 * A PNG starts with an 8-byte signature, followed by the length and type of the header chunk, 4
 * bytes each, so the big-endian width is at byte 16. `byteOffset` matters when the array is a view
 * into a larger buffer.
 */
export const widthOfPng = (png: Uint8Array): number => new DataView(png.buffer, png.byteOffset).getUint32(16);

const lines: [text: string, x: number, baseline: number, font: string, color: string][] = [
  ['Harbour Books', 48, 150, '700 30px', '#1b1d22'],
  ['Overview', 64, 236, '500 26px', '#5b616e'],
  ['Invoices', 64, 304, '600 26px', '#1b1d22'],
  ['Customers', 64, 372, '500 26px', '#5b616e'],
  ['Invoice 2041', 420, 180, '700 52px', '#1b1d22'],
  ['Sent to ada@example.com on 3 March', 420, 240, '400 28px', '#5b616e'],
  ['Charts of the northern coast', 460, 390, '500 30px', '#1b1d22'],
  ['Tide tables for the year', 460, 490, '500 30px', '#1b1d22'],
  ['Card 4242 4242 4242 4242', 460, 590, '500 30px', '#1b1d22'],
  ['Send reminder', 1266, 860, '600 28px', '#ffffff'],
];

/** Draws a picture like an application's window. Returns it with the words that text recognition would find. */
export async function drawSampleScreenshot(): Promise<{ url: string; regions: OcrTextRegion[] }> {
  // Canvas text is drawn at once in whatever font is ready, and the word boxes depend on the
  // measured widths.
  await document.fonts.load('16px Inter');
  const { width, height } = SAMPLE_SIZE;
  const canvas = Object.assign(document.createElement('canvas'), SAMPLE_SIZE);
  const context = canvas.getContext('2d')!;
  const fill = (color: string, ...box: [number, number, number, number, number]) => {
    context.fillStyle = color;
    context.beginPath();
    context.roundRect(...box);
    context.fill();
  };
  fill('#ffffff', 0, 0, width, height, 0);
  fill('#f1f2f5', 0, 0, 340, height, 0);
  fill('#dfe2e8', 32, 266, 276, 58, 12);
  // Three circles with their left edges at 40, 80 and 120: a radius of 12 rounds a box of 24
  // completely.
  for (const [index, color] of ['#ff5f57', '#febc2e', '#28c840'].entries())
    fill(color, 40 + 40 * index, 36, 24, 24, 12);
  for (const y of [336, 436, 536]) fill('#f6f7f9', 420, y, 1100, 86, 14);
  fill('#3b5bdb', 1200, 812, 320, 76, 16);

  // The position in `lines` becomes the line number that all words of one text share.
  const regions = lines.flatMap(([text, x, baseline, font, color], line) => {
    context.font = `${font} Inter`;
    context.fillStyle = color;
    context.fillText(text, x, baseline);
    return [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => {
      const {
        width: wordWidth,
        fontBoundingBoxAscent: above,
        fontBoundingBoxDescent: below,
      } = context.measureText(word);
      // Measures everything before the word, including spaces: "Books" starts at 48 plus the width
      // of "Harbour ".
      const left = x + context.measureText(text.slice(0, index)).width;
      // Bounds are fractions of the picture, so "Harbour" at x = 48 gets 48 / 1600 = 0.03.
      const bounds = {
        x: left / width,
        y: (baseline - above) / height,
        width: wordWidth / width,
        height: (above + below) / height,
      };
      return { text: word, line, bounds };
    });
  });
  return { url: canvas.toDataURL(), regions };
}
