/**
 * Creates videos whose frames show their number. Each frame has its number and its source's as a row of black and white
 * cells, and the sound's pitch rises twice a second.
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
/**
 * Top of the row of cells, in fractions of the height. The row below has inverted cells, so that reading errors are
 * noticed.
 */
const ROW_TOP = 0.4;
const ROW_HEIGHT = 0.1;
const LEAST_CONTRAST = 100;

/** Background colours of the numbered videos, one for each source. */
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
  /** Number of the source from 0 to 3, which identifies its pictures and its sound. */
  source?: number;
  width?: number;
  height?: number;
  fps?: number;
  hasSound?: boolean;
  /** Factor by which the picture is smaller than the video. It is centred. */
  shrink?: number;
}

/** Writes H.264 and AAC with a key frame every ten frames, like the recorder. The tones repeat after 30 seconds. */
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
  // Each tone lasts for whole periods, so that it changes to the next one without a click.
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

/**
 * Position of a numbered video inside a larger or smaller picture, in fractions of that picture. Its cells must be
 * visible.
 */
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

/** Reads the frame number in a PNG or JPEG picture; null if there is none at this position. */
export async function readFrameNumber(picture: Buffer, at = WHOLE): Promise<FrameNumber | null> {
  const { data, info } = await sharp(picture).removeAlpha().grayscale().raw().toBuffer({ resolveWithObject: true });
  return readCells(data, info.width, info.height, at);
}

/** Reads the number of each frame in a video file. */
export async function readFrameNumbers(file: string, at = WHOLE): Promise<(FrameNumber | null)[]> {
  const [width, height] = [640, 360];
  // Reads only the rows with the cells, because reading pixels takes most of the time.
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

/** Recorded sound with one channel, from -1 to 1. */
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
  /** Time in the source video at which this tone starts. */
  sourceSeconds: number;
  /** Volume of the tone, 0.3 as recorded. */
  amplitude: number;
}

/** Measures a frequency with the Goertzel algorithm and a Hann window. */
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

/** Returns the loudest test tone around a time, of one video source or of any; null in silence. */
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
