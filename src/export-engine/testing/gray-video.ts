/** Small videos for browser tests. Each frame has a single grey level, which encodes its number. */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  CanvasSink,
  CanvasSource,
  EncodedPacketSink,
  Input,
  Output,
  WebMOutputFormat,
} from 'mediabunny';
import { createMp4Output } from '../encode/mp4-video-encoder';

const LEVELS_PER_FRAME = 8;
const FRAMES_PER_ROUND = 30;

export function drawGray(frame: number, canvas = new OffscreenCanvas(64, 36)): OffscreenCanvas {
  const context = canvas.getContext('2d')!;
  const level = LEVELS_PER_FRAME * (1 + (frame % FRAMES_PER_ROUND));
  context.fillStyle = `rgb(${level} ${level} ${level})`;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

/** Reads the number of a frame, modulo 30, at a position in fractions of the picture. */
export function readGray(picture: OffscreenCanvas | HTMLCanvasElement, x = 0.5, y = 0.5): number {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.drawImage(picture, -Math.floor(x * picture.width), -Math.floor(y * picture.height));
  return Math.round(context.getImageData(0, 0, 1, 1).data[1]! / LEVELS_PER_FRAME) - 1;
}

const CONTAINERS = {
  mp4: { createOutput: createMp4Output, codec: 'avc' },
  webm: {
    createOutput: () => new Output({ format: new WebMOutputFormat(), target: new BufferTarget() }),
    codec: 'vp8',
  },
} as const;

/** Creates a video without sound, with frames at the given times in seconds. */
export async function makeGrayVideo(
  times: readonly number[],
  endTime = times.at(-1)! + 1 / 30,
  container: keyof typeof CONTAINERS = 'mp4',
): Promise<Blob> {
  const canvas = drawGray(0);
  const { createOutput, codec } = CONTAINERS[container];
  const output = createOutput();
  const source = new CanvasSource(canvas, { codec, bitrate: 2_000_000, keyFrameInterval: 0.5 });
  output.addVideoTrack(source);
  await output.start();
  for (const [frame, time] of times.entries()) {
    drawGray(frame, canvas);
    await source.add(time, (times[frame + 1] ?? endTime) - time);
  }
  await output.finalize();
  return new Blob([output.target.buffer!], { type: `video/${container}` });
}

/** Returns the offset of a frame's data in the file. */
export async function findFrame(video: Blob, frame: number): Promise<number> {
  const input = new Input({ source: new BlobSource(video), formats: ALL_FORMATS });
  const sizes: number[] = [];
  const packets = new EncodedPacketSink((await input.getPrimaryVideoTrack())!).packets();
  for await (const { byteLength } of packets) sizes.push(byteLength);
  input.dispose();
  // Counts back from the end of the file, where the frames are stored.
  return video.size - sizes.slice(frame).reduce((sum, size) => sum + size, 0);
}

/** Adds an edit list to a video, which then plays only these parts, in seconds of the file. */
export async function addEditList(video: Blob, stretches: readonly (readonly [start: number, end: number])[]) {
  const file = new Uint8Array(await video.arrayBuffer());
  const text = new TextDecoder('latin1').decode(file);
  const findBox = (type: string) => text.indexOf(type) - 4;
  const readNumber = (position: number) => new DataView(file.buffer).getUint32(position);
  const readTimescale = (header: string) => readNumber(findBox(header) + 20);
  const toBytes = (...numbers: number[]) =>
    numbers.flatMap((number) => [24, 16, 8, 0].map((bit) => (number >>> bit) & 255));
  const toBox = (type: string, content: readonly number[]) => [
    ...toBytes(content.length + 8),
    ...new TextEncoder().encode(type),
    ...content,
  ];

  const edits = stretches.flatMap(([start, end]) => {
    const duration = Math.round((end - start) * readTimescale('mvhd'));
    return toBytes(duration, Math.round(start * readTimescale('mdhd')), 0x10000);
  });
  const list = toBox('edts', toBox('elst', [...toBytes(0, stretches.length), ...edits]));
  const movie = findBox('moov');
  const index = [...file.subarray(movie, movie + readNumber(movie))];
  index.splice(findBox('mdia') - movie, 0, ...list);
  for (const box of [movie, findBox('trak')]) index.splice(box - movie, 4, ...toBytes(readNumber(box) + list.length));
  // Turns the old index into unused space, so that the frames keep their offsets.
  file.set(new TextEncoder().encode('free'), movie + 4);
  return new Blob([file, new Uint8Array(index)], { type: video.type });
}

export const countTo = (length: number): number[] => Array.from({ length }, (_, index) => index);

export const makeGrayVideoUrl = async (frameCount: number): Promise<string> =>
  URL.createObjectURL(await makeGrayVideo(countTo(frameCount).map((frame) => frame / 30)));

/** Reads the number in each frame of a video, at a position in the picture. */
export async function readGrayVideo(video: Blob | ArrayBuffer, x?: number, y?: number): Promise<number[]> {
  const input = new Input({ source: new BlobSource(new Blob([video])), formats: ALL_FORMATS });
  const numbers: number[] = [];
  const sink = new CanvasSink((await input.getPrimaryVideoTrack())!, { poolSize: 1 });
  for await (const { canvas } of sink.canvases()) numbers.push(readGray(canvas, x, y));
  input.dispose();
  return numbers;
}
