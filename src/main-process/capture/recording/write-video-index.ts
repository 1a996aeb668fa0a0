import { rm, stat } from 'node:fs/promises';
import { runMediaRequest } from '../../programs/media-runner';
import { readVideoSeconds } from './video-times';

/**
 * A browser's recorder writes a video in parts without an index, and a player that opens half an hour of it reads for
 * minutes. The media helper writes it anew. It would also stretch it to another length, but a camera's own time stamps
 * are right. Gives the new file, or null when the recorded one is to be kept.
 */
export async function writeVideoIndex(inputPath: string): Promise<string | null> {
  const outputPath = inputPath.replace(/\.[A-Za-z0-9]+$/, '-normalized.mp4');
  try {
    const wallDurationSeconds = await readVideoSeconds(inputPath);
    await runMediaRequest({ kind: 'normalize-camera', inputPath, outputPath, wallDurationSeconds });
    const { size } = await stat(outputPath);
    if (size === 0) throw new Error(`"${outputPath}" is empty.`);
    return outputPath;
  } catch (error) {
    console.warn(`[recording] ${inputPath} stays without an index:`, error);
    await rm(outputPath, { force: true }).catch(() => {});
    return null;
  }
}
