import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import type { ExportQualityPlan } from '#contracts/export/native-export-manifest';
import type { RenderPlan } from '#export-engine/plan/render-plan';
import { asFile, startFfmpeg } from './ffmpeg';
import { feedParts, type PixelEncoding, type VideoPart } from './video-parts';

/** Scale of the finished GIF, which is composed at twice its size. The editor offers it as "640px". */
const GIF_SCALE = 0.5;

const BT709_TAGS = ['-color_primaries', 'bt709', '-color_trc', 'bt709', '-colorspace', 'bt709', '-color_range', 'tv'];

export function chooseEncoding(
  { format, estimatedVideoBitrateMbps, keyFrameIntervalSeconds }: ExportQualityPlan,
  { encodedSize: size, fps }: RenderPlan,
): PixelEncoding {
  if (format === 'gif') {
    const shrink = `scale='ceil(iw*${GIF_SCALE})':'ceil(ih*${GIF_SCALE})':flags=lanczos+full_chroma_inp+full_chroma_int`;
    const encoderArguments = ['-vf', shrink, '-c:v', 'libx264rgb', '-preset', 'ultrafast', '-qp', '0'];
    return { pixelFormat: 'RGBX', size, fps, encoderArguments };
  }
  const bitrate = String(Math.round(1_000_000 * estimatedVideoBitrateMbps));
  const keyFrameInterval = String(Math.max(1, Math.round(keyFrameIntervalSeconds * fps)));
  const encoderArguments = [
    // Encodes with x264 instead of the browser's encoder, which gives key frames four times their share of the bits and
    // the frames after them too little.
    ...['-c:v', 'libx264', '-preset', 'superfast', '-crf', '20', '-maxrate', bitrate, '-bufsize', bitrate],
    // Uses equal encoder settings for all parts of the video, so that they can be joined. Encoding without CABAC takes
    // 5 % less time.
    ...['-x264-params', 'stitchable=1:cabac=0', '-g', keyFrameInterval, ...BT709_TAGS],
  ];
  return { pixelFormat: 'I420', size, fps, encoderArguments };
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
    // Makes ffmpeg fail if the disk has no room for the index. Without this option, it reports success.
    '-xerror',
    ...readParts(fps),
    ...(soundPath ? ['-i', asFile(soundPath)] : []),
    ...['-c', 'copy', '-bsf:v', tags, '-video_track_timescale', String(fps * 1000), ...BT709_TAGS],
    ...['-movflags', '+faststart', '-f', 'mp4', asFile(outputPath)],
  );
  return feedParts(program, parts, onProgress);
}

/** Writes a GIF. The frames are read twice: first to choose the palette, then to draw them. */
export async function joinGif({ parts, fps, outputPath, onProgress }: Joining, scratchPath: string): Promise<void> {
  const colors = startFfmpeg(...readParts(fps), '-vf', 'palettegen', '-c:v', 'png', '-f', 'image2pipe', 'pipe:1');
  const [palette] = await Promise.all([
    buffer(colors.output),
    feedParts(colors, parts, (share) => onProgress(share / 3)),
  ]);
  await writeFile(scratchPath, palette);
  // Draws the GIF with the dithering that comes closest to the original colours, and stores only the rectangle that
  // changes in each frame.
  const program = startFfmpeg(
    ...['-xerror', ...readParts(fps), '-f', 'png_pipe', '-i', asFile(scratchPath)],
    ...[
      '-lavfi',
      'paletteuse=dither=floyd_steinberg:diff_mode=rectangle',
      '-loop',
      '0',
      '-f',
      'gif',
      asFile(outputPath),
    ],
  );
  await feedParts(program, parts, (share) => onProgress((1 + 2 * share) / 3));
}
