import { rm, stat } from 'node:fs/promises';
import { runHelper } from '../../programs/helper-programs';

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
    if (!(wallDurationSeconds > 0)) throw new Error('wallDurationSeconds must be a positive finite number.');
    const paths = ['--input-path', inputPath, '--output-path', outputPath];
    await runHelper('lumarek-media-helper', [
      'normalize-camera',
      ...paths,
      '--wall-duration',
      wallDurationSeconds.toFixed(6),
    ]);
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
