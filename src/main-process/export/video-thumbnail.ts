/*
 * Runs the helper program for a single thumbnail and turns its outcome, including a failed start,
 * into a result that callers can check without catching errors.
 */
import { messageOf } from '#contracts/base/message-of';
import { runHelper } from '../programs/helper-programs';

export type ThumbnailResult = { succeeded: true } | { succeeded: false; errorMessage: string };

/** Creates a JPEG thumbnail of a video with the native export helper. Never rejects. */
export async function extractShareThumbnail(sourceVideoPath: string, outputPath: string): Promise<ThumbnailResult> {
  const args = ['thumbnail', '--source-path', sourceVideoPath, '--output-path', outputPath];
  try {
    await runHelper('lumarek-export-helper', args);
    return { succeeded: true };
  } catch (error) {
    const { code, stderr } = error as { code?: unknown; stderr?: string };
    // Node reports a program that can't be started with a text code such as "ENOENT", and a failed
    // run with its exit number.
    const hasNotStarted = typeof code === 'string';
    // With blank error output and exit code 3, this gives "Thumbnail extraction exited with code
    // 3."
    const exit = stderr?.trim() || `Thumbnail extraction exited with code ${code ?? 'unknown'}.`;
    return { succeeded: false, errorMessage: hasNotStarted ? messageOf(error) : exit };
  }
}
