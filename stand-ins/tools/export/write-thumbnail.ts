import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { asFile, probeMedia, startFfmpeg } from './ffmpeg';

const WIDEST_PX = 1280;

async function grabStill(sourcePath: string, seconds: number): Promise<Buffer> {
  // Converts by way of RGB, because JPEG uses another colour matrix and range than video. ffmpeg makes mistakes when it
  // converts directly.
  const filters = `scale='min(${WIDEST_PX},iw)':-2,format=rgb24,format=yuvj420p`;
  const { output, ended } = startFfmpeg(
    ...['-ss', String(seconds), '-i', asFile(sourcePath), '-frames:v', '1', '-vf', filters],
    ...['-c:v', 'mjpeg', '-q:v', '3', '-f', 'image2pipe', 'pipe:1'],
  );
  const [still] = await Promise.all([buffer(output), ended]);
  return still;
}

/** Writes a frame from shortly after the start, when a title card has faded in. */
export async function writeThumbnail(sourcePath: string, outputPath: string): Promise<void> {
  const { seconds } = await probeMedia(sourcePath);
  // Tries time 0 as well, because a recording of a still screen may have only one frame.
  for (const time of [Math.min(1, seconds / 2), 0]) {
    const still = await grabStill(sourcePath, time);
    if (still.length > 0) return writeFile(outputPath, still);
  }
  throw new Error(`"${sourcePath}" has no picture.`);
}
