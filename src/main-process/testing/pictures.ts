import sharp from 'sharp';

/** Creates a PNG whose pixels contain their position: red is the column and green the row, each modulo 256. */
export async function makePicture(width: number, height: number): Promise<Buffer> {
  const pixels = Buffer.alloc(width * height * 3);
  for (let row = 0, at = 0; row < height; row += 1) {
    for (let column = 0; column < width; column += 1, at += 3) {
      pixels[at] = column % 256;
      pixels[at + 1] = row % 256;
    }
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer();
}

/** Returns the column and row that the first pixel had in the original test picture. */
export async function readPlace(png: Buffer): Promise<[column: number, row: number]> {
  const [column, row] = await sharp(png).raw().toBuffer();
  return [column!, row!];
}
