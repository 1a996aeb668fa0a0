/*
 * Checks in a real browser which pictures `VideoDecoderSource` returns, using videos that are
 * mostly encoded on the spot. Many tests number the frames by their gray level, so that a returned
 * picture tells which frame it holds. Some damage the file's bytes or make `VideoDecoder` throw,
 * and expect decoding to go on where it can. For colours, rotation and mirroring, a media element
 * that loads the same file sets the expected result.
 */
import { BufferTarget, CanvasSource, type EncodedPacket, Output, WebMOutputFormat } from 'mediabunny';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createMp4Output } from '../encode/mp4-video-encoder';
import { countTo, findFrame, makeGrayVideo, readGray } from '../testing/gray-video';
import { isDecoderPoisonError } from './frame-decoder';
import { VideoDecoderSource } from './video-decoder-source';

/**
 * Gray numbers start again after 30 frames, so the 150 frames of these five seconds read 0 to 29
 * five times.
 */
const EVEN_TIMES = countTo(150).map((frame) => frame / 30);

async function open(video: number[] | Blob, crop: Parameters<typeof VideoDecoderSource.create>[1] = null) {
  const file = Array.isArray(video) ? await makeGrayVideo(video) : video;
  const decoder = (await VideoDecoderSource.create(URL.createObjectURL(file), crop))!;
  onTestFinished(() => {
    decoder.close();
    vi.restoreAllMocks();
  });
  async function framesAt(...seconds: number[]): Promise<number[]> {
    const numbers: number[] = [];
    // Reads the number at once, because the next request draws on the same canvas.
    for (const time of seconds) numbers.push(readGray((await decoder.getFrameAtTime(time, Infinity)).picture));
    return numbers;
  }
  return { decoder, framesAt };
}

test('frames are found in any order, and rising times decode each sample once', async () => {
  const { decoder, framesAt } = await open(EVEN_TIMES);
  expect(await framesAt(-1, ...EVEN_TIMES.slice(0, 40))).toEqual([0, ...countTo(30), ...countTo(10)]);
  expect(decoder.getDebugSnapshot().runtime.resetCount).toBe(0);
  // At 4.1 seconds comes frame 123, which reads 123 - 4 × 30 = 3. Time 99 is past the end and gets
  // the last frame, 149, which reads 29.
  expect(await framesAt(4.1, 99, 4.9, 0.2, 3.5, 3.1)).toEqual([3, 29, 27, 6, 15, 3]);
});

test('a screen that stood still changes when it did, not halfway there', async () => {
  const { framesAt } = await open([0, 0.1, 4, 4.1]);
  // Time 3 is nearer to the frame at 4 than to the one at 0.1, and 3.9 is just 100 ms before it.
  // Both still get frame 1, because a frame may be shown early by less than 16 ms.
  expect(await framesAt(0.1, 3, 3.9, 4, 4.1)).toEqual([1, 1, 1, 2, 3]);
});

test('a picture is cropped, and the same frame is not handed out twice', async () => {
  const { decoder } = await open([0, 0.1], { x: 0.25, y: 0, width: 0.5, height: 0.001 });
  const { bitmap, sourceTimestampUs } = await decoder.getFrameAtTimeDetailed(0, Infinity);
  expect([bitmap!.width, bitmap!.height]).toEqual([32, 1]);
  const again = await decoder.getFrameAtTimeDetailed(0.01, Infinity, {
    skipBitmapIfSourceTimestampUs: sourceTimestampUs,
  });
  expect(again).toEqual({ bitmap: null, sourceTimestampUs });
  decoder.close();
  await expect(decoder.getFrameAtTime(0, Infinity)).rejects.toThrow('called after close()');
});

test('a decoder that fails starts again at a key frame, but not for ever', async () => {
  const { framesAt } = await open(EVEN_TIMES);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const fail = () => {
    throw new Error('Cannot call decode on a closed codec.');
  };
  const decode = vi.spyOn(VideoDecoder.prototype, 'decode').mockImplementationOnce(fail);
  expect(await framesAt(0.2)).toEqual([6]);
  // From here on each call fails, so restarting can't help, and the request must end with an error
  // instead of trying again endlessly.
  decode.mockImplementation(fail);
  await expect(framesAt(4)).rejects.toSatisfy(isDecoderPoisonError);
});

test('a recording that was cut off in its last frame goes on showing the one before', async () => {
  const video = await makeGrayVideo(EVEN_TIMES.slice(0, 30));
  const { framesAt } = await open(new Blob([video.slice(0, -12), new Uint8Array(12)]));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Frame 29 is the damaged one, and the times 30/30 and 31/30 lie after it. All three repeat
  // frame 28.
  expect(await framesAt(...EVEN_TIMES.slice(20, 32))).toEqual([20, 21, 22, 23, 24, 25, 26, 27, 28, 28, 28, 28]);
});

const HEADER_BYTES = 8;

/** Returns a copy of the file in which one frame has invalid data after its header. */
async function damageFrame(video: Blob, frame: number): Promise<Blob> {
  const start = (await findFrame(video, frame)) + HEADER_BYTES;
  // Needs a following frame, whose start marks where the damage ends. The replacement has the same
  // length, so no later byte moves.
  const length = (await findFrame(video, frame + 1)) - start;
  return new Blob([video.slice(0, start), new Uint8Array(length).fill(0xff), video.slice(start + length)]);
}

test.each([0, 35, 140])('when frame %d is damaged, only those up to the next key frame are lost', async (damaged) => {
  const { framesAt } = await open(await damageFrame(await makeGrayVideo(EVEN_TIMES), damaged));
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // The damaged frame's whole group of 15 is left out of the comparison: for frame 35, those from
  // 30 to 44.
  const isIntact = (_: number, frame: number) => Math.floor(frame / 15) !== Math.floor(damaged / 15);
  const numbers = countTo(150).map((frame) => frame % 30);
  expect((await framesAt(...EVEN_TIMES)).filter(isIntact)).toEqual(numbers.filter(isIntact));
});

// A height of 720 is the lowest that `guessColors` leaves as HD, while 360 gets the SD colours.
test.each([
  [1280, 720],
  [640, 360],
])('a video of %d × %d that names no colours has those that a media element shows', async (width, height) => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  // Gray would look the same with either colour matrix, but a strong green shows a wrong one.
  context.fillStyle = 'rgb(0 191 0)';
  context.fillRect(0, 0, width, height);
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() });
  const onEncodedPacket = (_: EncodedPacket, metadata: EncodedVideoChunkMetadata | undefined) => {
    // Takes the colours out of the metadata for the file, so that both the element and
    // `guessColors` have to choose.
    delete metadata?.decoderConfig?.colorSpace;
  };
  const source = new CanvasSource(canvas, { codec: 'vp8', bitrate: 1_000_000, onEncodedPacket });
  output.addVideoTrack(source);
  await output.start();
  await source.add(0, 1);
  await output.finalize();
  const file = new Blob([output.target.buffer!]);

  const video = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  // Without a loaded frame, `drawImage` would draw nothing, and the canvas would keep its original
  // green.
  await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  context.drawImage(video, 0, 0);
  const { decoder } = await open(file);
  const { picture } = await decoder.getFrameAtTime(0, 1);
  expect([...picture.getContext('2d')!.getImageData(9, 9, 1, 1).data]).toEqual([
    ...context.getImageData(9, 9, 1, 1).data,
  ]);
});

/** Returns for each corner of the picture whether it is light. */
function readCorners(picture: CanvasImageSource, width: number, height: number): boolean[] {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(picture, 0, 0, width, height);
  const isLight = (x: number, y: number) => context.getImageData(x * width, y * height, 1, 1).data[1]! > 128;
  return [isLight(0.1, 0.1), isLight(0.9, 0.1), isLight(0.1, 0.9), isLight(0.9, 0.9)];
}

test.each([
  ['turned', [0, 1, -1, 0]],
  ['mirrored', [-1, 0, 0, 1]],
  ['turned and mirrored', [0, 1, 1, 0]],
])('a video that is to be shown %s is so in a media element and here', async (_, [a, b, c, d]) => {
  const canvas = new OffscreenCanvas(128, 72);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, 64, 36);
  const output = createMp4Output();
  const source = new CanvasSource(canvas, { codec: 'avc', bitrate: 1_000_000 });
  output.addVideoTrack(source);
  await output.start();
  await source.add(0, 1);
  await output.finalize();
  const bytes = output.target.buffer!;
  // The decoder turns each byte into one character, so an index in the text is also a byte offset.
  const matrixAt = new TextDecoder('latin1').decode(bytes).indexOf('tkhd') + 44;
  // The matrix holds fixed-point numbers, in which 1 is written as 0x10000.
  for (const [index, value] of [a!, b!, 0, c!, d!].entries())
    new DataView(bytes).setInt32(matrixAt + 4 * index, value * 0x10000);

  const file = new Blob([bytes], { type: 'video/mp4' });
  const video = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  const { decoder } = await open(file);
  const { picture } = await decoder.getFrameAtTime(0, 1);
  const describe = (shown: CanvasImageSource, width: number, height: number) => ({
    ...{ width, height },
    corners: readCorners(shown, width, height),
  });
  const expected = describe(video, video.videoWidth, video.videoHeight);
  // Proves that the element applied the matrix. In the last case the corners alone wouldn't show
  // it: the white one stays at the top left, and just width and height are swapped.
  expect(expected).not.toEqual(describe(canvas, 128, 72));
  expect(describe(picture, picture.width, picture.height)).toEqual(expected);
});

/** Records a canvas as a browser does: its files are marked as possibly transparent, whatever they show. */
function recordCanvas(alpha: boolean): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 128, height: 72 });
  const context = canvas.getContext('2d', { alpha })!;
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm;codecs=vp8' });
  // A captured canvas gives new frames only when something is drawn. Clearing leaves an opaque
  // canvas black, but one with alpha transparent.
  const drawing = setInterval(() => context.clearRect(0, 0, 128, 72), 20);
  recorder.start(300);
  return new Promise((resolve) => {
    recorder.ondataavailable = ({ data }) => {
      // Stopping delivers another piece of data, but the first one, which has the file's header,
      // is enough.
      recorder.ondataavailable = null;
      recorder.stop();
      clearInterval(drawing);
      resolve(data);
    };
  });
}

test('of the videos that a browser records, only transparent ones are left to a media element', async () => {
  for (const alpha of [false, true]) {
    const decoder = await VideoDecoderSource.create(URL.createObjectURL(await recordCanvas(alpha)), null);
    decoder?.close();
    expect(decoder === null).toBe(alpha);
  }
});

test('what is no video gives no decoder', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(await VideoDecoderSource.create(URL.createObjectURL(new Blob(['no video at all'])), null)).toBeNull();
  warn.mockRestore();
});
