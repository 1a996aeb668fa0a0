import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import type { ExportQualityPlan } from '#contracts/export/native-export-manifest';
import type { RenderPlan } from '#export-engine/plan/render-plan';
import { asFile, startFfmpeg } from './ffmpeg';
import type { H264Encoding, PixelFormat } from './render-job';
import { feedParts, type PixelEncoding, type VideoPart } from './video-parts';

/** Chromium's encoder refuses frames with more pixels than this, or with a side below 16. */
const MOST_BROWSER_PIXELS = 4096 * 2304;
const LEAST_BROWSER_SIDE = 16;
/** The editor offers a GIF as "640px". It is composed at twice that size. */
const GIF_SCALE = 0.5;

const BT709_TAGS = ['-color_primaries', 'bt709', '-color_trc', 'bt709', '-colorspace', 'bt709', '-color_range', 'tv'];

/** Exactly one of the two encodes the frames. */
export function chooseEncoders(
  { format, estimatedVideoBitrateMbps, keyFrameIntervalSeconds }: ExportQualityPlan,
  { encodedSize: size, fps }: RenderPlan,
): { inBrowser: H264Encoding | null; inFfmpeg: PixelEncoding | null } {
  const inFfmpeg = (pixelFormat: PixelFormat, ...encoderArguments: string[]) => ({
    inBrowser: null,
    inFfmpeg: { format: pixelFormat, size, fps, encoderArguments },
  });
  if (format === 'gif') {
    const shrink = `scale='ceil(iw*${GIF_SCALE})':'ceil(ih*${GIF_SCALE})':flags=lanczos+full_chroma_inp+full_chroma_int`;
    return inFfmpeg('RGBX', '-vf', shrink, '-c:v', 'libx264rgb', '-preset', 'ultrafast', '-qp', '0');
  }
  const bitrate = Math.round(1_000_000 * estimatedVideoBitrateMbps);
  const keyFrameInterval = Math.max(1, Math.round(keyFrameIntervalSeconds * fps));
  if (size.width * size.height <= MOST_BROWSER_PIXELS && Math.min(size.width, size.height) >= LEAST_BROWSER_SIDE) {
    return { inBrowser: { bitrate, keyFrameInterval }, inFfmpeg: null };
  }
  return inFfmpeg(
    'I420',
    ...['-c:v', 'libx264', '-preset', 'superfast'],
    // The same settings give every range the same parameter sets.
    ...['-crf', '18', '-maxrate', String(bitrate), '-bufsize', String(2 * bitrate), '-x264-params', 'stitchable=1'],
    ...['-g', String(keyFrameInterval), ...BT709_TAGS],
  );
}

interface Joining {
  parts: readonly VideoPart[];
  fps: number;
  outputPath: string;
  onProgress: (share: number) => void;
}

const readParts = (fps: number) => ['-f', 'h264', '-r', String(fps), '-i', 'pipe:0'];

export function joinMp4({ parts, fps, outputPath, onProgress }: Joining, soundPath: string | null): Promise<void> {
  const tags =
    'h264_metadata=colour_primaries=1:transfer_characteristics=1:matrix_coefficients=1:video_full_range_flag=0';
  const program = startFfmpeg(
    // Without it, ffmpeg ends well even when the disk had no room for the index.
    '-xerror',
    ...readParts(fps),
    ...(soundPath ? ['-i', asFile(soundPath)] : []),
    ...['-c', 'copy', '-bsf:v', tags, '-video_track_timescale', String(fps * 1000), ...BT709_TAGS],
    ...['-movflags', '+faststart', '-f', 'mp4', asFile(outputPath)],
  );
  return feedParts(program, parts, onProgress);
}

/** Reads the frames twice: once for their colours, and once to draw them in those. */
export async function joinGif({ parts, fps, outputPath, onProgress }: Joining, scratchPath: string): Promise<void> {
  const colors = startFfmpeg(...readParts(fps), '-vf', 'palettegen', '-c:v', 'png', '-f', 'image2pipe', 'pipe:1');
  const [palette] = await Promise.all([
    buffer(colors.output),
    feedParts(colors, parts, (share) => onProgress(share / 3)),
  ]);
  await writeFile(scratchPath, palette);
  // An ordered dither leaves what stands still unchanged, which keeps the file small.
  const program = startFfmpeg(
    ...['-xerror', ...readParts(fps), '-f', 'png_pipe', '-i', asFile(scratchPath)],
    ...[
      '-lavfi',
      'paletteuse=dither=bayer:bayer_scale=4:diff_mode=rectangle',
      '-loop',
      '0',
      '-f',
      'gif',
      asFile(outputPath),
    ],
  );
  await feedParts(program, parts, (share) => onProgress((1 + 2 * share) / 3));
}
