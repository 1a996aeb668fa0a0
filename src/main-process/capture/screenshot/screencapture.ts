import type { Rectangle } from '#contracts/base/geometry';
import { runTool } from '../../programs/run-tool';

/** Global points, as they come: the command takes fractions and negative numbers. */
export const regionArguments = ({ x, y, width, height }: Rectangle) => ['-R', [x, y, width, height].join(',')];

/** Takes a picture with the system's own command, without its sound. Without a target it shows the main screen. */
export async function runScreencapture(
  target: readonly string[],
  filePath: string,
  options: { timeoutMs: number; signal?: AbortSignal },
): Promise<void> {
  await runTool('screencapture', ['-x', '-t', 'png', ...target, filePath], options);
}
