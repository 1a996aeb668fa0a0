/**
 * A video that tells where it is. Each frame shows its own number and that of its source as a row of black and white
 * cells, and its sound is a tone that steps up twice a second.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import sharp from 'sharp';
import type { Rectangle } from '../../src/contracts/base/geometry';

const run = promisify(execFile);
const ffmpeg = async (...args: string[]) =>
  (await run('ffmpeg', ['-v', 'error', '-nostdin', '-y', ...args], { encoding: 'buffer', maxBuffer: 2 ** 31 - 1 }))
    .stdout;

const FRAME_BITS = 14;
const SOURCE_BITS = 2;
const CELLS = FRAME_BITS + SOURCE_BITS;
/** As fractions of the height. A second row below it is the negative of the first, so that a misreading shows. */
const ROW_TOP = 0.4;
const ROW_HEIGHT = 0.1;
const LEAST_CONTRAST = 100;

/** What fills the rest of the picture, by source. */
export const SOURCE_COLORS = [
  [40, 90, 200],
  [200, 70, 40],
  [40, 170, 90],
  [190, 170, 40],
] as const;

export const TONE_STEP_SECONDS = 0.5;
const TONE_STEP_HZ = 40;
const TONE_STEPS = 60;
const LOWEST_TONE_HZ = 400;
const SOURCE_TONES_HZ = TONE_STEPS * TONE_STEP_HZ;
const TONE_WINDOW_SECONDS = 0.05;
const SAMPLE_RATE = 48_000;
const SILENCE = 0.01;

interface NumberedVideoOptions {
  seconds: number;
  /** 0 to 3: tells several videos apart, by picture and by sound. */
  source?: number;
  width?: number;
  height?: number;
  fps?: number;
  hasSound?: boolean;
  /** How often the picture fits into the video's width, in the middle of which it lies. */
  shrink?: number;
}

/** Writes H.264 and AAC with a key frame every ten frames, like the recorder. The tone repeats after 30 seconds. */
export async function makeNumberedVideo(file: string, options: NumberedVideoOptions): Promise<string> {
  const { seconds, source = 0, width = 1280, height = 720, fps = 30, hasSound = true, shrink = 1 } = options;
  const color = Buffer.from(SOURCE_COLORS[source]!).toString('hex');
  const pad = shrink > 1 ? `pad=iw*${shrink}:ih*${shrink}:-1:-1:0x${color},` : '';
  const bit = `mod(floor((N+${source * 2 ** FRAME_BITS})/pow(2,X))+Y,2)`;
  const picture = [
    `color=c=0x${color}:s=${width}x${height}:r=${fps}:d=${seconds},format=rgb24[ground]`,
    `color=s=${CELLS}x2:r=${fps}:d=${seconds},format=gray,geq=lum='255*${bit}',scale=${width}:${Math.round(2 * ROW_HEIGHT * height)}:flags=neighbor,format=rgb24[cells]`,
    `[ground][cells]overlay=y=${Math.round(ROW_TOP * height)}:format=rgb,${pad}scale=out_color_matrix=bt709:out_range=tv,format=yuv420p`,
  ];
  // Every step holds whole periods, so the tone changes without a click.
  const pitch = `${LOWEST_TONE_HZ + source * SOURCE_TONES_HZ}+${TONE_STEP_HZ}*mod(floor(t/${TONE_STEP_SECONDS}),${TONE_STEPS})`;
  const sound = `aevalsrc='0.3*sin(2*PI*t*(${pitch}))':s=${SAMPLE_RATE}:d=${seconds}`;
  await ffmpeg(
    ...['-filter_complex', [...picture, ...(hasSound ? [sound] : [])].join(';')],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '18', '-g', '10', '-c:a', 'aac', '-b:a', '128k'],
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'],
    ...['-movflags', '+faststart', '-f', 'mp4', `file:${file}`],
  );
  return file;
}

export interface FrameNumber {
  source: number;
  frame: number;
}

/** Where the whole source picture lies, as fractions of what is read. Its rows of cells must be in view. */
type Placement = Rectangle & { isMirrored?: boolean };

const WHOLE: Placement = { x: 0, y: 0, width: 1, height: 1 };

export function readCells(gray: Uint8Array, width: number, height: number, at: Placement): FrameNumber | null {
  const brightness = (cell: number, row: number) => {
    const across = (cell + 0.5) / CELLS;
    const x = at.x + at.width * (at.isMirrored ? 1 - across : across);
    const y = at.y + at.height * (ROW_TOP + (row + 0.5) * ROW_HEIGHT);
    return gray[Math.floor(y * height) * width + Math.floor(x * width)] ?? 0;
  };
  let value = 0;
  for (let cell = 0; cell < CELLS; cell++) {
    const contrast = brightness(cell, 0) - brightness(cell, 1);
    if (Math.abs(contrast) < LEAST_CONTRAST) return null;
    if (contrast > 0) value += 2 ** cell;
  }
  return { source: value >> FRAME_BITS, frame: value % 2 ** FRAME_BITS };
}

/** Of a PNG or JPEG picture; null when it shows no numbered frame there. */
export async function readFrameNumber(picture: Buffer, at = WHOLE): Promise<FrameNumber | null> {
  const { data, info } = await sharp(picture).removeAlpha().grayscale().raw().toBuffer({ resolveWithObject: true });
  return readCells(data, info.width, info.height, at);
}

/** One entry for each frame of a video file. */
export async function readFrameNumbers(file: string, at = WHOLE): Promise<(FrameNumber | null)[]> {
  const [width, height] = [640, 360];
  // Only the band with the cells is read, which is most of the work.
  const toRow = (share: number) => Math.max(0, Math.min(height, Math.floor(height * (at.y + at.height * share))));
  const top = Math.min(height - 1, toRow(ROW_TOP));
  const rows = Math.max(1, toRow(ROW_TOP + 2 * ROW_HEIGHT) - top);
  const inBand = { ...at, y: (at.y * height - top) / rows, height: (at.height * height) / rows };
  const filters = `scale=${width}:${height}:flags=area,format=gray,crop=${width}:${rows}:0:${top}`;
  const gray = await ffmpeg(
    ...['-i', `file:${file}`, '-vf', filters, '-fps_mode', 'passthrough'],
    ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
  );
  const size = width * rows;
  return Array.from({ length: gray.length / size }, (_, index) =>
    readCells(gray.subarray(index * size, (index + 1) * size), width, rows, inBand),
  );
}

/** One channel, -1 to 1. */
export interface Sound {
  samples: Float32Array;
  sampleRate: number;
}

export async function readSound(file: string): Promise<Sound> {
  const bytes = await ffmpeg('-i', `file:${file}`, '-vn', '-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', '-');
  return { samples: new Float32Array(new Uint8Array(bytes).buffer), sampleRate: SAMPLE_RATE };
}

interface Tone {
  source: number;
  /** Where in the source its step begins. */
  sourceSeconds: number;
  /** 0.3 as recorded. */
  amplitude: number;
}

/** The Goertzel filter under a Hann window. */
function amplitudeAt(samples: Float32Array, cyclesPerSample: number): number {
  const coefficient = 2 * Math.cos(2 * Math.PI * cyclesPerSample);
  let [last, beforeLast] = [0, 0];
  for (let index = 0; index < samples.length; index++) {
    const weighted = samples[index]! * (1 - Math.cos((2 * Math.PI * index) / samples.length));
    const next = weighted + coefficient * last - beforeLast;
    beforeLast = last;
    last = next;
  }
  return (2 * Math.sqrt(last ** 2 + beforeLast ** 2 - coefficient * last * beforeLast)) / samples.length;
}

/** The loudest tone around this moment, of one source or of any; null in silence. */
export function toneAt({ samples, sampleRate }: Sound, seconds: number, ofSource?: number): Tone | null {
  const start = Math.max(0, Math.round((seconds - TONE_WINDOW_SECONDS / 2) * sampleRate));
  const window = samples.subarray(start, start + TONE_WINDOW_SECONDS * sampleRate);
  let loudest: Tone | null = null;
  for (const source of ofSource === undefined ? SOURCE_COLORS.keys() : [ofSource]) {
    for (let step = 0; step < TONE_STEPS; step++) {
      const pitchHz = LOWEST_TONE_HZ + source * SOURCE_TONES_HZ + step * TONE_STEP_HZ;
      const amplitude = amplitudeAt(window, pitchHz / sampleRate);
      if (amplitude > (loudest?.amplitude ?? SILENCE)) {
        loudest = { source, sourceSeconds: step * TONE_STEP_SECONDS, amplitude };
      }
    }
  }
  return loudest;
}
