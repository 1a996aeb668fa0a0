import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { asFile, probeMedia, startFfmpeg } from './ffmpeg';

const WIDEST_PX = 1280;

async function grabStill(sourcePath: string, seconds: number): Promise<Buffer> {
  // JPEG has a matrix and a range of its own, which ffmpeg only converts to by way of RGB.
  const filters = `scale='min(${WIDEST_PX},iw)':-2,format=rgb24,format=yuvj420p`;
  const { output, ended } = startFfmpeg(
    ...['-ss', String(seconds), '-i', asFile(sourcePath), '-frames:v', '1', '-vf', filters],
    ...['-c:v', 'mjpeg', '-q:v', '3', '-f', 'image2pipe', 'pipe:1'],
  );
  const [still] = await Promise.all([buffer(output), ended]);
  return still;
}

/** A still from shortly after the start, where a title card has faded in. */
export async function writeThumbnail(sourcePath: string, outputPath: string): Promise<void> {
  const { seconds } = await probeMedia(sourcePath);
  // A recording of a screen that stood still may have no frame but its first.
  for (const time of [Math.min(1, seconds / 2), 0]) {
    const still = await grabStill(sourcePath, time);
    if (still.length > 0) return writeFile(outputPath, still);
  }
  throw new Error(`"${sourcePath}" has no picture.`);
}
