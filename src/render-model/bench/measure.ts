import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';

/** A row of the benchmark table. */
export interface BenchRow {
  name: string;
  /** Duration relative to drawing one picture of the same size, unless the name says otherwise. */
  ratio: number;
  limit: number;
}

export const FRAME_WIDTH = 1920;
export const FRAME_HEIGHT = 1080;

/** Creates a canvas in main memory, as exports use it on a machine without a graphics card. */
export const createSoftwareCanvas = (): OffscreenCanvasRenderingContext2D =>
  new OffscreenCanvas(FRAME_WIDTH, FRAME_HEIGHT).getContext('2d', { willReadFrequently: true })!;

/** Creates a picture like a recorded screen, with many edges and colours. */
export const createPicture = (): OffscreenCanvas => {
  const context = createSoftwareCanvas();
  for (let index = 0; index < 300; index++) {
    context.fillStyle = `hsl(${(index * 47) % 360} 60% ${30 + (index % 5) * 12}%)`;
    context.fillRect((index * 197) % FRAME_WIDTH, (index * 131) % FRAME_HEIGHT, 220, 60);
  }
  return context.canvas;
};

export const HOUR_MS = 60 * 60 * 1000;
const SAMPLE_MS = 16;

/** Creates a cursor track of an hour with movements, pauses and clicks. */
export const recordAnHour = (): CursorData => {
  const positions: CursorPoint[] = [];
  for (let timestamp = 0; timestamp <= HOUR_MS; timestamp += SAMPLE_MS) {
    const stay = Math.floor(timestamp / 1700);
    const share = Math.min(1, (timestamp % 1700) / 600);
    const place = (step: number, stride: number) => ((step * stride) % 89) / 89;
    const between = (stride: number) => place(stay, stride) + (place(stay + 1, stride) - place(stay, stride)) * share;
    positions.push({ x: between(37), y: between(53), timestamp, pressed: stay % 2 === 0 && timestamp % 1700 > 1500 });
  }
  return { positions };
};

/** Returns the median duration of several runs in milliseconds. `finish` waits for deferred work of a canvas. */
export const measureMs = (run: () => void, runs: number, finish: () => void = () => undefined): number => {
  run();
  finish();
  const durations = Array.from({ length: runs }, () => {
    const start = performance.now();
    run();
    finish();
    return performance.now() - start;
  });
  return durations.sort((a, b) => a - b)[runs >> 1]!;
};

/** Measures the time for drawing one plain picture, which is the unit of all ratios. */
export const measurePlainPictureMs = (): number => {
  const picture = createPicture();
  const context = createSoftwareCanvas();
  const drawTen = () => {
    for (let index = 0; index < 10; index++) context.drawImage(picture, 0, 0);
  };
  return measureMs(drawTen, 15, () => context.getImageData(0, 0, 1, 1)) / 10;
};
