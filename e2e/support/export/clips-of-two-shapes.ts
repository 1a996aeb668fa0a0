/** Creates two cropped clips, the second wider than the first, with a picture and a text over both. */
import assert from 'node:assert/strict';
import path from 'node:path';
import sharp from 'sharp';
import type { Rectangle, Size } from '../../../src/contracts/base/geometry';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import { createSampleScene, createSampleSettings } from '../../../src/export-engine/testing/sample-scene';
import { createRecordingProject } from '../../../src/pages/recording-editor/document/recording-project';
import { createEditor } from '../../../src/pages/recording-editor/editor/editor';
import { getExportInput } from '../../../src/pages/recording-editor/output/export-input';
import { buildExportScene } from '../../../src/pages/recording-editor/output/start/export-scene';
import { runMediaTool } from './export-helper';

type Color = readonly [red: number, green: number, blue: number];

/**
 * Any two of these colours differ by at least 150 in one channel. `findColor` accepts a difference
 * of 40 per channel, so no pixel can count as two of them. A new colour has to keep that distance.
 */
const COLORS = {
  clips: [
    [40, 90, 200],
    [200, 70, 40],
  ],
  picture: [250, 250, 30],
  box: [0, 130, 50],
  text: [255, 255, 255],
} as const;
const PICTURE: Size = { width: 400, height: 300 };
/** Sizes of the clips. With the first one, a rounding error leaves more than a pixel of the canvas beside it. */
const CLIPS: Size[] = [
  { width: 620, height: 408 },
  { width: 600, height: 240 },
];

/**
 * Writes each channel as two digits: [0, 130, 50] becomes `#008232`.
 */
const toHex = (color: Color) => `#${Buffer.from(color).toString('hex')}`;

/** Creates the scene that the editor exports after a person has placed the picture and the text on the first clip. */
export async function makeClipsOfTwoShapes(folder: string): Promise<ExportScene> {
  const sources = await Promise.all(
    CLIPS.map(async ({ width, height }, index) => {
      const file = path.join(folder, `shape-${index}.mp4`);
      // One second at 30 frames per second in a single colour. FFmpeg gets the colour with `0x` in
      // place of `#`, so the first clip has `0x285ac8`.
      const color = `color=c=0x${toHex(COLORS.clips[index]!).slice(1)}:s=${width}x${height}:r=30:d=1`;
      // Converts to BT.709 and also labels the stream with it. If the two differed, a decoder
      // would use another matrix, and the colours that `checkShapes` looks for would shift.
      const picture = ['-vf', 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p', '-colorspace', 'bt709'];
      await runMediaTool('ffmpeg', '-f', 'lavfi', '-i', color, ...picture, '-color_primaries', 'bt709', file);
      return file;
    }),
  );
  const src = path.join(folder, 'shape.png');
  await sharp({ create: { ...PICTURE, channels: 3, background: toHex(COLORS.picture) } }).toFile(src);

  const span = { startTime: 0, endTime: 2 };
  const text = { text: 'Figures', fontSize: 90, backgroundEnabled: true, backgroundColor: toHex(COLORS.box) };
  const editor = createEditor();
  // The callback ignores the current document and returns a complete one. The clips take the
  // seconds 0 to 1 and 1 to 2, and `span` puts both overlays over the two. The crop keeps the
  // right half, so the clips become 310 by 408 and 300 by 240. The picture's size is given in
  // fractions of the first cropped clip: 160 by 120 pixels, which is the 4:3 shape of `PICTURE`.
  editor.edit(() => ({
    ...createRecordingProject(),
    videoSrc: sources[0]!,
    videoSources: sources,
    videoSourcePaths: sources,
    duration: 2,
    sourceDimensions: CLIPS,
    videoSegments: CLIPS.map((_, sourceIndex) => ({
      ...{ id: `clip ${sourceIndex}`, sourceIndex, startTime: sourceIndex, endTime: sourceIndex + 1 },
      ...{ sourceStartTime: 0, sourceEndTime: 1 },
    })),
    settings: createSampleSettings({ aspectRatio: 'fit' }),
    cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 },
    imageOverlays: [
      {
        ...{ id: 'picture', ...span, src, sourceWidth: PICTURE.width, sourceHeight: PICTURE.height },
        ...{ x: 0.1, y: 0.1, width: 160 / 310, height: 120 / 408 },
      },
    ],
    textOverlays: [{ id: 'text', ...span, ...text, animationStyle: 'none', x: 0.1, y: 0.7, width: 0.5, height: 0.1 }],
  }));
  const { exportSettings } = createSampleScene([]);
  // The generated clips have no sound, so the scene is exported without an audio track.
  return { ...buildExportScene(getExportInput(editor.getState(), exportSettings)), includeAudioTrack: false };
}

/** A frame with red, green and blue of each pixel. */
interface Frame extends Size {
  pixels: Buffer;
}

/** Returns the bounds of all pixels with approximately this colour. */
function findColor({ pixels, width, height }: Frame, color: Color): Rectangle {
  const [columns, rows]: [number[], number[]] = [[], []];
  for (let index = 0; index < width * height; index++) {
    // Skips the pixel as soon as one channel is more than 40 levels off. The tolerance leaves room
    // for the small changes that video compression makes.
    if (color.some((level, channel) => Math.abs(pixels[3 * index + channel]! - level) > 40)) continue;
    columns.push(index % width);
    rows.push(Math.floor(index / width));
  }
  // Uses `reduce` because spreading an array with an entry per pixel into `Math.min` can exceed
  // the limit for arguments. Without a match, the results are `Infinity` here and -1 below.
  const [x, y] = [columns, rows].map((places) => places.reduce((a, b) => Math.min(a, b), Infinity));
  const [right, bottom] = [columns, rows].map((places) => places.reduce((a, b) => Math.max(a, b), -1));
  // `right` and `bottom` are the last matching pixels, hence the 1: columns 10 to 19 give a width
  // of 10. Without a match, width and height are `-Infinity`.
  return { x: x!, y: y!, width: right! + 1 - x!, height: bottom! + 1 - y! };
}

/**
 * The check of the width rejects a colour that wasn't found. Touching edges count as inside.
 */
const isInside = (inner: Rectangle, outer: Rectangle): boolean =>
  inner.width > 0 &&
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;

/** Checks the shapes and positions of the overlays in a frame. Throws if one is wrong. */
export function checkShapes(frame: Frame, clip: 0 | 1): void {
  const [video, picture, box, text] = [COLORS.clips[clip]!, COLORS.picture, COLORS.box, COLORS.text].map((color) =>
    findColor(frame, color),
  ) as [Rectangle, Rectangle, Rectangle, Rectangle];
  const { width, height } = frame;
  // The found shape relative to the original 4:3. A picture of 160 by 120 gives 1, and one of 160
  // by 100 gives 1.2, which fails. If the picture wasn't found, this is `NaN`, which fails too.
  const shape = picture.width / picture.height / (PICTURE.width / PICTURE.height);
  // Goes into the failure messages. A colour that wasn't found shows up with `null` values,
  // because JSON has no `Infinity`.
  const found = JSON.stringify({ clip, width, height, video, picture, box, text });
  assert(Math.abs(shape - 1) < 0.02, `the picture is squeezed to ${shape}: ${found}`);
  assert(isInside(picture, video) && isInside(box, video), `the overlays lie on the clip: ${found}`);
  assert(isInside(text, box), `the text lies in its box: ${found}`);
  // An exact comparison, so even one missing column or row at an edge fails. It applies to the
  // first clip only; the second has another shape.
  if (clip === 0) assert.deepEqual(video, { x: 0, y: 0, width, height }, 'the clip fills its canvas');
}
