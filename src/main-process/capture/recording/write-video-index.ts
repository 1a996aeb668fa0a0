import { rm, stat } from 'node:fs/promises';
import { runMediaRequest } from '../../programs/media-runner';

/**
 * Stretches a camera recording to the time that really passed. Its own time stamps run a few percent fast or slow, so
 * it would drift away from the screen. Gives the new file, or null when the recorded one is to be kept.
 */
export async function normalizeCameraTimescale(
  inputPath: string,
  outputPath: string,
  wallDurationSeconds: number,
): Promise<string | null> {
  try {
    await runMediaRequest({ kind: 'normalize-camera', inputPath, outputPath, wallDurationSeconds });
    const { size } = await stat(outputPath);
    if (size === 0) throw new Error(`"${outputPath}" is empty.`);
    console.log(`Normalized camera timeline to ${wallDurationSeconds.toFixed(3)}s`);
    return outputPath;
  } catch (error) {
    console.warn('Camera timescale normalization failed; keeping original recording:', error);
    await rm(outputPath, { force: true }).catch(() => {});
    return null;
  }
}
