import type { Rectangle } from '#contracts/base/geometry';
import { runTool } from '../../programs/run-tool';

/**
 * Returns the screenshot command's arguments for a region in global points. The command accepts fractions and negative
 * numbers.
 */
export const regionArguments = ({ x, y, width, height }: Rectangle) => ['-R', [x, y, width, height].join(',')];

/** Takes a picture with the system's own command, silently. Without a target, it captures the main screen. */
export async function runScreencapture(
  target: readonly string[],
  filePath: string,
  options: { timeoutMs: number; signal?: AbortSignal },
): Promise<void> {
  await runTool('screencapture', ['-x', '-t', 'png', ...target, filePath], options);
}
