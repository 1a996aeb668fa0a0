import sharp from 'sharp';

/** A PNG whose pixels tell their place: red counts the columns, green the rows, both from 0 again after 255. */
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

/** The column and the row that the first pixel of a part of such a picture came from. */
export async function readPlace(png: Buffer): Promise<[column: number, row: number]> {
  const [column, row] = await sharp(png).raw().toBuffer();
  return [column!, row!];
}
