/**
 * Exports a scene with the helper and with all three renderers of the web engine, and compares each with the preview.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import path from 'node:path';
import sharp, { type Sharp } from 'sharp';
import type { Rectangle } from '../../src/contracts/base/geometry';
import type { ExportScene } from '../../src/contracts/export/export-scene';
import { placeInside } from '../../src/render-model/base/rounded-rectangle';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { checkShapes, makeClipsOfTwoShapes } from '../support/export/clips-of-two-shapes';
import {
  BUBBLE_PLACE,
  COLORS,
  makeEveryFeatureScene,
  PLACES,
  VIDEO_PLACE,
} from '../support/export/every-feature-scene';
import { runMediaTool } from '../support/export/export-helper';
import { ExportJobs, listTriedPaths, makeMediaFolder } from '../support/export/export-jobs';
import { describeStreams, distance, readFrames } from '../support/export/read-video';
import { showSceneInPreview } from '../support/export/scene-in-preview';
import type { Lumarek, Machine } from '../support/machine';
import { readCells, readFrameNumbers, readSound, SOURCE_COLORS, toneAt } from '../support/numbered-video';
import { scenario } from '../support/scenario';

/**
 * A quarter of the exported 1280 by 720 in each direction, so one compared pixel stands for 4 by 4
 * exported ones.
 */
const [WIDTH, HEIGHT] = [320, 180];
const FRAME_SECONDS = 1 / 30;
const CARD = { from: 30, to: 59 };
/** From this frame on, the zoom changes all positions. */
const FIRST_ZOOMED_FRAME = 141;
/**
 * Largest accepted colour difference between an export and the preview, whose different size moves edges to other
 * pixels.
 */
const MOST_PREVIEW_GAP = 55;
/**
 * Stricter than the limit for the preview, because two exports have the same size and their edges
 * fall on the same pixels.
 */
const MOST_ENGINE_GAP = 40;
/** A crop that contains the camera bubble and starts at whole pixels of the compared pictures. */
const CANVAS_CROP = { x: 0.25, y: 0.2, width: 0.75, height: 0.8 };

/**
 * Frame at the exact end of the camera's clip. The web engine still shows the camera's last picture in it, and the helper
 * no longer does.
 */
const CAMERA_END = 105;

/**
 * Both ends are included: `span(72, 75)` has four frames.
 */
const span = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
const EVERY_FRAME = span(0, 179);
/**
 * Frames without the camera's end and those in which the caption appears or disappears. That lasts as long as at normal speed when the helper
 * draws it, and half as long otherwise.
 */
const COMPARED_FRAMES = EVERY_FRAME.filter((frame) => ![...span(72, 75), ...span(81, 84), CAMERA_END].includes(frame));
const isCard = (frame: number) => frame >= CARD.from && frame <= CARD.to;
const isPlain = (frame: number) => !isCard(frame) && frame < FIRST_ZOOMED_FRAME;

/**
 * Gives the recording and its frame that belong to a frame of the export. Frame 100 is in the
 * double-speed segment and shows 2 * (100 - 60) = 80 of source 1; frame 121 is at half speed and
 * shows 30 of source 0, like frame 120. Callers must leave out the title card, for which the
 * result has no meaning.
 */
function sourceFrameAt(frame: number) {
  if (frame < 30) return { source: 0, frame: 150 + frame };
  return frame < 120
    ? { source: 1, frame: 2 * (frame - 60) }
    : { source: 0, frame: 30 + Math.floor((frame - 120) / 2) };
}

/** Returns red, green and blue of each pixel in a part of the canvas. */
function pixelsIn(picture: Buffer, { x, y, width, height }: Rectangle): Buffer {
  // Rounds inwards, so that pixels only partly inside the area, which mix in colours from beside
  // it, aren't returned. The right and lower limits are exclusive, hence the - 1 for the rows, as
  // `span` includes its end.
  const [left, right] = [Math.ceil(x * WIDTH), Math.floor((x + width) * WIDTH)];
  const rows = span(Math.ceil(y * HEIGHT), Math.floor((y + height) * HEIGHT) - 1);
  return Buffer.concat(rows.map((row) => picture.subarray(3 * (row * WIDTH + left), 3 * (row * WIDTH + right))));
}

/**
 * Takes the first whole pixel at or after the point. The area of 0.02 is 6.4 by 3.6 pixels, enough
 * to contain one after the rounding in `pixelsIn`.
 */
const colorAt = (picture: Buffer, x: number, y: number) =>
  pixelsIn(picture, { x, y, width: 0.02, height: 0.02 }).subarray(0, 3);

/** Reads an exported file. Frames are numbered as in the whole scene, even without its title card. */
async function readExport(file: string, { fillerBlocks, cameraSegments }: ExportScene) {
  const hasCard = fillerBlocks.length > 0;
  const frames = EVERY_FRAME.filter((frame) => hasCard || !isCard(frame));
  // Assigns values to frame numbers by their order, which is only right if no frame is missing or
  // extra, so the count is checked first. Without a card, the value at index 30 belongs to frame
  // 60.
  const byFrame = <Value>(values: Value[]) => {
    assert.equal(values.length, frames.length, 'the number of frames');
    return new Map(frames.map((frame, index) => [frame, values[index]!]));
  };
  const [streams, frameList, sound] = await Promise.all([
    describeStreams(file),
    readFrames(file, WIDTH, HEIGHT),
    readSound(file),
  ]);
  const pictures = byFrame(frameList);
  const greens = frameList.map((picture) => new Uint8Array(WIDTH * HEIGHT).map((_, index) => picture[3 * index + 1]!));
  const numbers = byFrame(greens.map((green) => readCells(green, WIDTH, HEIGHT, VIDEO_PLACE)));
  const bubbles = byFrame(greens.map((green) => readCells(green, WIDTH, HEIGHT, BUBBLE_PLACE)));
  // Takes times of the whole scene. Without the card, everything after it comes a second earlier,
  // so 5 s is looked up at 4 s.
  const tone = (seconds: number, source?: number) =>
    toneAt(sound, hasCard || seconds < 1 ? seconds : seconds - 1, source);
  return { file, frames, hasCard, hasCamera: cameraSegments.length > 0, streams, pictures, numbers, bubbles, tone };
}

type Exported = Awaited<ReturnType<typeof readExport>>;

function checkFormat({ file, frames, streams: [video, audio] }: Exported): void {
  const { codec_name, width, height, pix_fmt, color_space, color_primaries, color_transfer, color_range } = video;
  assert.deepEqual(
    [codec_name, width, height, pix_fmt, color_space, color_primaries, color_transfer, color_range],
    ['h264', 1280, 720, 'yuv420p', 'bt709', 'bt709', 'bt709', 'tv'],
  );
  assert.deepEqual([audio.codec_name, audio.channels, audio.sample_rate], ['aac', 2, '48000']);
  const seconds = frames.length * FRAME_SECONDS;
  assert(Math.abs(video.duration - seconds) < 0.001, `the picture lasts ${video.duration} s`);
  // The sound may be off by up to a frame, because AAC comes in blocks of 1,024 samples, about 21
  // ms at 48 kHz.
  assert(Math.abs(audio.duration - seconds) < FRAME_SECONDS, `the sound lasts ${audio.duration} s`);
  const bytes = readFileSync(file);
  assert(bytes.indexOf('moov') < bytes.indexOf('mdat'), 'the index is at the front');
}

function checkPicture({ pictures, numbers, bubbles, hasCard, hasCamera }: Exported): void {
  // Only these frames have the video and the overlays at their unzoomed places, on which all
  // checks below rely.
  const plain = EVERY_FRAME.filter(isPlain);
  assert.deepEqual(
    plain.map((frame) => numbers.get(frame)),
    plain.map(sourceFrameAt),
  );
  const besideCameraEnd = plain.filter((frame) => frame !== CAMERA_END);
  // The camera runs along with the double-speed segment: frame 90 shows its frame 90, and frame
  // 104 shows 118. Without a camera, null is expected throughout, so a bubble that shouldn't be
  // there is found too.
  assert.deepEqual(
    besideCameraEnd.map((frame) => bubbles.get(frame)),
    besideCameraEnd.map((frame) =>
      hasCamera && frame >= 90 && frame < CAMERA_END ? { source: 2, frame: 2 * frame - 90 } : null,
    ),
  );

  // Lists the frames in which something covers the recording's plain background at a place given
  // relative to the video. One channel of one pixel that is more than 25 levels off is enough, and
  // `index % 3` picks the channel to compare it with. The place must therefore be free of the
  // number cells.
  const framesThatShow = (place: Rectangle) =>
    plain.filter((frame) =>
      pixelsIn(pictures.get(frame)!, placeInside(VIDEO_PLACE, place)).some(
        (level, index) => Math.abs(level - SOURCE_COLORS[sourceFrameAt(frame).source]![index % 3]!) > 25,
      ),
    );
  assert.deepEqual(framesThatShow(PLACES.cursor), plain, 'the cursor');
  // Neighbouring lists share a frame: at 90 the image is still there while the text already
  // appears, and at 105 the same holds for text and blur.
  assert.deepEqual(framesThatShow(PLACES.image), span(75, 90), 'the image');
  assert.deepEqual(framesThatShow(PLACES.text), span(90, 105), 'the text');
  // Examines only a strip of the blurred area that has the background's colour until the blur
  // carries other colours into it.
  assert.deepEqual(framesThatShow({ ...PLACES.blur, y: 0.615, height: 0.08 }), span(105, 114), 'the blur');
  const belowVideo = (frame: number) => pixelsIn(pictures.get(frame)!, placeInside(VIDEO_PLACE, PLACES.caption));
  // Compares with frame 0 instead of a source colour, because the caption lies outside the
  // recording's own picture.
  const captioned = plain.filter((frame) => distance(belowVideo(frame), belowVideo(0)) > 25);
  assert.deepEqual(captioned, span(73, 83), 'the caption, which fades in and out');
  assert.deepEqual(framesThatShow(PLACES.stroke), span(66, 75), 'the stroke');

  const colors: [frame: number, x: number, y: number, color: readonly number[]][] = [
    [10, 0, 0, COLORS.wallpaper],
    [10, 0.5, 0.65, SOURCE_COLORS[0]],
    [80, 0.5, 0.65, SOURCE_COLORS[1]],
    [80, 0.18, 0.18, COLORS.image],
  ];
  if (hasCard) colors.push([45, 0.1, 0.1, COLORS.card]);
  for (const [frame, x, y, color] of colors) {
    const found = colorAt(pictures.get(frame)!, x, y);
    assert(distance(found, color) <= 8, `frame ${frame} has ${[...found]} for ${color}`);
  }
}

/** Checks the sound. Tones are only recognised at their own pitch, and must change within a frame of the picture. */
function checkSound({ tone, hasCard }: Exported): void {
  // Samples a frame before and after a moment at which the source's tone changes. At 3.75 s the
  // fast segment has reached (3.75 - 2) * 2 = 3.5, so the tone of 3 has to give way to that of
  // 3.5.
  const around = (seconds: number, source: number) =>
    [-FRAME_SECONDS, FRAME_SECONDS].map((offset) => tone(seconds + offset, source)?.sourceSeconds);
  assert.deepEqual(around(0.5, 0), [5, 5.5], 'the moved segment');
  assert.deepEqual(around(3.75, 1), [3, 3.5], 'double speed');
  assert.deepEqual(around(5, 0), [1, 1.5], 'half speed');
  assert.deepEqual(around(3, 2), [2, 2.5], 'the voiceover, from where it was trimmed');
  assert.deepEqual([tone(2.4, 2), tone(3.6, 2)], [null, null], 'around the voiceover');
  if (hasCard) assert.equal(tone(1.5), null, 'the title card');
  // Volumes are measured against the first segment, so the general level of an export doesn't
  // matter. The slow segment plays at half volume and is halfway through its fade at 5.5 s, which
  // leaves 0.25.
  for (const [seconds, share] of [
    [2.125, 1],
    [4.5, 0.5],
    [5.5, 0.25],
  ] as const) {
    const found = tone(seconds)!.amplitude / tone(0.25)!.amplitude;
    assert(Math.abs(found / share - 1) < 0.15, `the volume at ${seconds} s is ${found}, not ${share}`);
  }
}

/** Compares two exports in squares of 4 pixels, which is enough to find another font or a misplaced cursor. */
function checkAgreement(exported: Exported, reference: Exported, lastFrame: number): void {
  for (const frame of COMPARED_FRAMES.filter((each) => each <= lastFrame)) {
    // If only one of the two exports has a camera, the right part of the canvas is left out while
    // the bubble is visible. The remaining 0.74 of the width are still compared.
    const bubbleDiffers = exported.hasCamera !== reference.hasCamera && frame >= 90 && frame < CAMERA_END;
    const part = { x: 0, y: 0, width: bubbleDiffers ? 0.74 : 1, height: 1 };
    const [own, other] = [exported, reference].map(({ pictures }) => pixelsIn(pictures.get(frame)!, part));
    const gap = distance(own!, other!);
    assert(gap <= MOST_ENGINE_GAP, `frame ${frame} is up to ${gap} levels from the helper's`);
  }
}

/** Checks that a cropped canvas looks like that part of the whole canvas. */
async function checkCanvasCrop(file: string, { pictures }: Exported, lastFrame: number): Promise<void> {
  // Reads the cropped file at 240 by 144, so that its pixels have the same scale as the matching
  // part of the whole canvas and can be compared one by one.
  const frames = await readFrames(file, WIDTH * CANVAS_CROP.width, HEIGHT * CANVAS_CROP.height);
  assert.equal(frames.length, EVERY_FRAME.length);
  for (const frame of COMPARED_FRAMES.filter((each) => each <= lastFrame)) {
    const gap = distance(frames[frame]!, pixelsIn(pictures.get(frame)!, CANVAS_CROP));
    assert(gap <= MOST_ENGINE_GAP, `frame ${frame} of the cropped canvas is up to ${gap} levels away`);
  }
}

/**
 * Frames to compare with the preview: a click, the title card, a stroke, each word of the caption, image, text and
 * bubble, the blur, half speed, and the zoom after it has settled.
 */
const PREVIEWED: [frame: number, videoTime: number][] = [
  [16, 16 / 30],
  [45, 2],
  [70, 2 + 10 / 15],
  [76, 2 + 16 / 15],
  [80, 2 + 20 / 15],
  [87, 2 + 27 / 15],
  [100, 2 + 40 / 15],
  [110, 2 + 50 / 15],
  [140, 6 + 20 / 60],
  [179, 6 + 59 / 60],
];

async function checkShapesInFile(file: string): Promise<void> {
  const [{ width, height }] = await describeStreams(file);
  // Frames 15 and 45 are the middles of two clips of one second each, the same moments that the
  // preview is sent to.
  const [first, second] = await readFrames(file, width, height, [15, 45]);
  checkShapes({ pixels: first!, width, height }, 0);
  checkShapes({ pixels: second!, width, height }, 1);
}

async function checkShapesInPreview(machine: Machine, lumarek: Lumarek, shapes: ExportScene): Promise<void> {
  const preview = await showSceneInPreview(machine, lumarek, shapes);
  for (const clip of [0, 1] as const) {
    await preview.seek(clip + 0.5, clip + 0.5);
    await until(`the preview to show clip ${clip}`, async () => {
      const { data, info } = await sharp(await preview.picture())
        .removeAlpha()
        .raw()
        .toBuffer({ resolveWithObject: true });
      checkShapes({ pixels: data, width: info.width, height: info.height }, clip);
      return true;
    });
  }
}

/**
 * Brings an exported frame and a screenshot of the preview to the same size with the same filter,
 * whatever size the screenshot has. Without alpha, both have three bytes per pixel, as `distance`
 * needs to compare like with like.
 */
const shrink = (picture: Sharp) =>
  picture.resize(WIDTH, HEIGHT, { fit: 'fill', kernel: 'linear' }).removeAlpha().raw().toBuffer();

async function checkPreview(machine: Machine, lumarek: Lumarek, scene: ExportScene, { file, streams }: Exported) {
  const { width, height } = streams[0];
  const [preview, pictures] = await Promise.all([
    showSceneInPreview(machine, lumarek, scene),
    readFrames(
      file,
      width,
      height,
      PREVIEWED.map(([frame]) => frame),
    ),
  ]);
  // Declared outside the loop's callbacks so that the last picture taken is still at hand to be
  // kept when the comparison fails.
  let shown: Buffer = Buffer.alloc(0);
  for (const [index, [frame, videoTime]] of PREVIEWED.entries()) {
    const exported = await shrink(sharp(pictures[index]!, { raw: { width, height, channels: 3 } }));
    // The preview needs two times: that in the video's timeline and that in the output. For frame
    // 70 they are 2.667 s and 2.333 s, as the card and the double speed lie between them. The
    // small addition keeps a rounded time from falling just before the frame.
    await preview.seek(videoTime + 0.0001, frame * FRAME_SECONDS);
    await until(`the preview to show frame ${frame} of the export`, async () => {
      shown = await preview.picture();
      const gap = distance(await shrink(sharp(shown)), exported);
      assert(gap <= MOST_PREVIEW_GAP, `it is up to ${gap} levels away`);
      return true;
    }).catch((error) => {
      machine.keep(`preview-${frame}.png`, shown);
      throw error;
    });
  }
}

await scenario('export-paths', async (machine) => {
  const [lumarek, scene] = await Promise.all([machine.start(), makeEveryFeatureScene(makeMediaFolder(machine))]);
  const jobs = await ExportJobs.follow(lumarek);
  const folder = path.join(machine.home, 'Exports');
  mkdirSync(folder);
  await jobs.chooseOutput(path.join(folder, 'Clip.mp4'));

  // Without `triedPaths`, the helper has to do the export. With them, the web engine has to, and
  // must have tried exactly these renderers in this order, so a silent fallback to another one
  // fails the scenario.
  async function exportBy(name: string, variant: ExportScene, triedPaths?: readonly string[]): Promise<string> {
    const file = path.join(folder, `${name}.mp4`);
    const end = await jobs.complete(triedPaths ? 'renderer' : 'native-helper', variant, file);
    machine.keep(`${name}.mp4`, readFileSync(file));
    assert.deepEqual([end.filePath, end.fileSizeBytes], [file, readFileSync(file).length]);
    if (triedPaths) assert.deepEqual(listTriedPaths(end), triedPaths);
    const progress = (await jobs.updatesOf(end.jobId)).map((update) => update.progress);
    assert.deepEqual(
      progress,
      progress.toSorted((a, b) => a - b),
      'progress never goes back',
    );
    return file;
  }

  async function exportAndCheck(name: string, variant: ExportScene, triedPaths?: readonly string[]): Promise<Exported> {
    console.error(`Exporting by ${name}`);
    const exported = await readExport(await exportBy(name, variant, triedPaths), variant);
    checkFormat(exported);
    checkPicture(exported);
    checkSound(exported);
    return exported;
  }

  // Returns the expected renderer for a whole video: a single worker ("whole job") on machines with more than four
  // cores, or else `path`.
  const wholeJobOr = (path: string) => [availableParallelism() > 4 ? 'whole job' : path];
  // With the single worker switched off, the scene's content decides on the renderer: with the
  // camera, the main thread is expected, and without it, the streaming worker.
  const withoutWholeJob = { ...scene, exportWorkerJobMode: 'off' } as const;
  const withoutCamera = { ...withoutWholeJob, cameraSegments: [] };
  // Voiceover times are those of the output, so the clip moves forward by the one second that the
  // card took.
  const withoutCard = {
    ...scene,
    cameraSegments: [],
    fillerBlocks: [],
    voiceoverSegments: scene.voiceoverSegments.map((clip) => ({ ...clip, startTime: 1.5, endTime: 2.5 })),
  };
  // The helper comes first because its export is the reference for all others. Comparing it with
  // the preview ties the whole chain to what the editor shows.
  const helper = await exportAndCheck('helper', scene);
  await checkPreview(machine, lumarek, scene, helper);
  checkAgreement(await exportAndCheck('streaming', withoutCamera, ['worker-webcodecs']), helper, 179);
  checkAgreement(await exportAndCheck('whole-job', scene, wholeJobOr('main-thread-webcodecs')), helper, 179);
  // Rendering on the main thread uses another motion blur, so frames are compared only up to the zoom.
  const [mainThread, lastAlike] = [['main-thread-webcodecs'], FIRST_ZOOMED_FRAME - 1];
  checkAgreement(await exportAndCheck('main-thread', withoutWholeJob, mainThread), helper, lastAlike);

  const canvasCropRegion = CANVAS_CROP;
  for (const [name, variant, triedPaths] of [
    ['whole-job', scene, wholeJobOr('main-thread-webcodecs')],
    ['main-thread', withoutWholeJob, mainThread],
    ['helper', scene, undefined],
  ] as const) {
    // Each cropped export is held against the helper's uncropped one, which also shows that the
    // engines agree on the place of the crop.
    const file = await exportBy(`every-feature-cropped-by-${name}`, { ...variant, canvasCropRegion }, triedPaths);
    await checkCanvasCrop(file, helper, lastAlike);
  }

  const shapes = await makeClipsOfTwoShapes(makeMediaFolder(machine));
  const shapesByHelper = await exportBy('two-shapes-by-helper', shapes);
  await checkShapesInFile(shapesByHelper);
  await checkShapesInFile(await exportBy('two-shapes', shapes, wholeJobOr('worker-webcodecs')));
  await checkShapesInPreview(machine, lumarek, shapes);

  // Only the first segment, source seconds 5 to 6, remains. That keeps the following exports short
  // and their expected frames at 150 to 179.
  const short = { ...withoutCard, videoSources: [scene.videoSrc], videoSegments: scene.videoSegments.slice(0, 1) };
  const firstSecond = span(0, 29).map(sourceFrameAt);
  const cropped = {
    ...short,
    cropRegion: { x: 0, y: 0.25, width: 1, height: 0.5 },
    exportWorkerJobMode: 'off',
  } as const;
  const decoded = await exportBy('decoder', cropped, ['worker-webcodecs with decoder']);
  // The place that the uncropped recording would have: 1740 by 978.75 is 16:9, centred on the
  // canvas. Only its middle half is visible, because the crop removes a quarter at the top and at
  // the bottom, but the frame numbers are located relative to the whole.
  const croppedPlace = { x: 90 / 1920, y: 50.625 / 1080, width: 1740 / 1920, height: 978.75 / 1080 };
  assert.deepEqual(await readFrameNumbers(decoded, croppedPlace), firstSecond);

  const otherEncodings = {
    'b-frames.mov': ['-c:v', 'libx264', '-bf', '3', '-x264-params', 'b-adapt=0:scenecut=0', '-c:a', 'aac'],
    // Video encoded as the browser's own recorder does.
    'vp9.mp4': [
      '-c:v',
      'libvpx-vp9',
      '-deadline',
      'realtime',
      '-c:a',
      'libopus',
      '-movflags',
      'frag_keyframe+empty_moov',
    ],
  };
  for (const [name, encoding] of Object.entries(otherEncodings)) {
    const videoSrc = path.join(path.dirname(scene.videoSrc), name);
    // A key frame comes at least every 60 frames, but the segment starts at frame 150. Decoding
    // thus has to begin at an earlier key frame and drop what precedes the segment. With B-frames,
    // the stored order also differs from the displayed one, so frames taken as they come would
    // have wrong numbers.
    await runMediaTool('ffmpeg', '-i', scene.videoSrc, '-t', '6.5', '-g', '60', ...encoding, videoSrc);
    const paths = wholeJobOr('worker-webcodecs with decoder');
    const file = await exportBy(
      `from-${path.parse(name).name}`,
      { ...short, videoSrc, videoSources: [videoSrc] },
      paths,
    );
    assert.deepEqual(await readFrameNumbers(file, VIDEO_PLACE), firstSecond, name);
    const sound = await readSound(file);
    const heard = [-FRAME_SECONDS, FRAME_SECONDS].map((offset) => toneAt(sound, 0.5 + offset, 0)?.sourceSeconds);
    assert.deepEqual(heard, [5, 5.5], name);
  }

  const band = { ...short, canvasCropRegion: { x: 0, y: 0.3, width: 1, height: 0.4 }, includeAudioTrack: false };
  // Converts the video's place from the whole canvas to the band: the band's top at 0.3 is
  // subtracted, and lengths are divided by its height of 0.4. Widths stay as they are.
  const bandPlace = { ...VIDEO_PLACE, y: (VIDEO_PLACE.y - 0.3) / 0.4, height: VIDEO_PLACE.height / 0.4 };
  const bandedFrames: Buffer[][] = [];
  for (const triedPaths of [wholeJobOr('main-thread-webcodecs'), undefined]) {
    const banded = await exportBy(`canvas-crop${triedPaths ? '' : '-by-helper'}`, band, triedPaths);
    assert.deepEqual(
      (await describeStreams(banded)).map(({ width, height }: Rectangle) => [width, height]),
      [[1280, 288]],
    );
    assert.deepEqual(await readFrameNumbers(banded, bandPlace), firstSecond);
    // 72 rows are 0.4 of the usual 180, so the band keeps its proportions.
    bandedFrames.push(await readFrames(banded, WIDTH, 72));
  }
  const bandGap = distance(Buffer.concat(bandedFrames[0]!), Buffer.concat(bandedFrames[1]!));
  assert(bandGap <= MOST_ENGINE_GAP, `the cropped canvas differs by up to ${bandGap} levels`);

  assert.deepEqual(
    readdirSync(folder).filter((name) => name.startsWith('.')),
    [],
  );
});
