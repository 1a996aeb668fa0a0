import { rm, stat } from 'node:fs/promises';
import { runMediaRequest } from '../../programs/media-runner';
import { readVideoSeconds } from './video-times';

/**
 * Rewrites a browser's recording with an index, and returns the new file or null if the original must be kept. Without
 * an index, players take minutes to open a recording of half an hour.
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
