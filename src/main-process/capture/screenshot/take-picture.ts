import { rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { isMac } from '../../platform';
import { readPngFile } from '../../png-file';
import { runTool } from '../../programs/run-tool';
import { desktopIcons } from '../desktop/desktop-icons';
import { traceAreaCapture } from '../selection/area-capture-trace';
import { type AreaFreeze, type AreaSelectionScreenshot, cropAreaSelectionScreenshotToPath } from './area-freeze';
import { runScreencapture } from './screencapture';
import { confirmScreencaptureAccess } from './screencapture-access';
import type { ScreenshotRequest } from './screenshot-request';

const CAPTURE_LIMIT_MS = 30_000;
/** Time for the system to remove our windows from the screen before a screenshot. */
const SETTLE_DELAY_MS = 120;
const AREA_FREEZE_WAIT_TIMEOUT_MS = 2750;

const SCREEN_CAPTURE_METADATA_ATTRIBUTE = 'com.apple.metadata:kMDItemIsScreenCapture';
/** The value "true" as a binary property list, in hexadecimal. */
const SCREEN_CAPTURE_METADATA_TRUE_HEX =
  '62706c697374303009080000000000000101000000000000000100000000000000000000000000000009';

/**
 * Waits for the picture that was taken for the area selection. Returns null if it has failed, or takes longer than a
 * new picture would.
 */
export async function waitForFreeze({ traceId, ended }: AreaFreeze): Promise<AreaSelectionScreenshot | null> {
  traceAreaCapture(traceId, 'frozen-capture-await-started');
  const limit = new AbortController();
  const timeout = wait(AREA_FREEZE_WAIT_TIMEOUT_MS, null, { signal: limit.signal });
  const screenshot = await Promise.race([ended, timeout]);
  limit.abort();
  traceAreaCapture(traceId, screenshot ? 'frozen-capture-await-ready' : 'frozen-capture-await-fallback');
  return screenshot;
}

/** Marks a file as a screenshot for the Finder, as the system's own capture command does. */
async function markFileAsScreenCapture(filePath: string): Promise<void> {
  if (!isMac()) return;
  const args = ['-wx', SCREEN_CAPTURE_METADATA_ATTRIBUTE, SCREEN_CAPTURE_METADATA_TRUE_HEX, filePath];
  await runTool('xattr', args).catch((error) => console.error('[capture] failed to mark screenshot metadata:', error));
}

async function cutFromFrozenPicture(
  { rect }: ScreenshotRequest,
  frozen: AreaSelectionScreenshot,
  filePath: string,
): Promise<Buffer | null> {
  try {
    const png = await cropAreaSelectionScreenshotToPath(frozen, rect!, filePath);
    void markFileAsScreenCapture(filePath);
    return png;
  } catch (error) {
    console.warn('[capture] frozen area screenshot crop failed; falling back to live capture:', error);
    return null;
  }
}

async function captureScreen({ target, hideDesktopIcons }: ScreenshotRequest, filePath: string): Promise<Buffer> {
  const hasHiddenIcons = hideDesktopIcons && (await desktopIcons.setDesktopIconsHidden(true));
  try {
    await wait(SETTLE_DELAY_MS);
    await runScreencapture(target, filePath, { timeoutMs: CAPTURE_LIMIT_MS });
    const png = await readPngFile(filePath, 'Screenshot capture');
    confirmScreencaptureAccess();
    return png;
  } catch (error) {
    // Deletes the incomplete file that a failed capture may have left in the user's folder.
    await rm(filePath, { force: true });
    throw error;
  } finally {
    // Doesn't wait for the icons to reappear, because the Finder takes seconds to show them.
    if (hasHiddenIcons) void desktopIcons.setDesktopIconsHidden(false);
  }
}

/** Takes the screenshot, writes it to the path and returns its bytes. */
export async function takePicture(
  request: ScreenshotRequest,
  frozen: AreaSelectionScreenshot | null,
  filePath: string,
): Promise<Buffer> {
  const cut = frozen && (await cutFromFrozenPicture(request, frozen, filePath));
  return cut ?? captureScreen(request, filePath);
}
