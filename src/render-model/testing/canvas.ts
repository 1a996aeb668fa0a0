/** Creates a canvas of one colour, and functions to examine what is drawn on it. */
export const createTestCanvas = (width: number, height: number, color = '#FFFFFF') => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = color;
  context.fillRect(0, 0, width, height);
  return {
    canvas,
    context,
    /** Returns red, green and blue of a pixel. */
    pixel: (x: number, y: number): number[] => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)],
    /** Returns the bounds of all pixels that differ from the canvas's original colour. */
    drawnBox: () => {
      const { data } = context.getImageData(0, 0, width, height);
      const background = createPixel(color);
      let [left, top, right, bottom] = [width, height, -1, -1];
      for (let index = 0; index < data.length; index += 4) {
        if (background.every((level, channel) => data[index + channel] === level)) continue;
        const x = (index / 4) % width;
        const y = Math.floor(index / 4 / width);
        left = Math.min(left, x);
        right = Math.max(right, x);
        top = Math.min(top, y);
        bottom = Math.max(bottom, y);
      }
      return right < 0 ? null : { left, top, right, bottom };
    },
  };
};

const createPixel = (color: string): number[] => {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, 1, 1);
  return [...context.getImageData(0, 0, 1, 1).data.slice(0, 3)];
};

/** Returns the rows in which the pixels that pass the test aren't connected. */
export const findBrokenRows = ({ data, width }: ImageData, passes: (red: number) => boolean): number[] => {
  const reds = data.filter((_, index) => index % 4 === 0);
  return Array.from({ length: reds.length / width }, (_, row) => row).filter((row) => {
    const passing = [...reds.subarray(row * width, (row + 1) * width)].map(passes);
    return passing.slice(passing.indexOf(true), passing.lastIndexOf(true) + 1).includes(false);
  });
};
