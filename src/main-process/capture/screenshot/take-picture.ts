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
/** Lets the system finish taking our own windows off the screen. */
const SETTLE_DELAY_MS = 120;
const AREA_FREEZE_WAIT_TIMEOUT_MS = 2750;

const SCREEN_CAPTURE_METADATA_ATTRIBUTE = 'com.apple.metadata:kMDItemIsScreenCapture';
/** A binary property list that holds "true". */
const SCREEN_CAPTURE_METADATA_TRUE_HEX =
  '62706c697374303009080000000000000101000000000000000100000000000000000000000000000009';

/** Null when the frozen picture failed, or takes longer than a new one would. */
export async function waitForFreeze({ traceId, ended }: AreaFreeze): Promise<AreaSelectionScreenshot | null> {
  traceAreaCapture(traceId, 'frozen-capture-await-started');
  const limit = new AbortController();
  const timeout = wait(AREA_FREEZE_WAIT_TIMEOUT_MS, null, { signal: limit.signal });
  const screenshot = await Promise.race([ended, timeout]);
  limit.abort();
  traceAreaCapture(traceId, screenshot ? 'frozen-capture-await-ready' : 'frozen-capture-await-fallback');
  return screenshot;
}

/** Tells the Finder that the file is a screenshot. The system's own command does it by itself. */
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
    // What a broken capture has written is no picture, and lies among the user's files.
    await rm(filePath, { force: true });
    throw error;
  } finally {
    // Nobody waits for the Finder, which takes seconds.
    if (hasHiddenIcons) void desktopIcons.setDesktopIconsHidden(false);
  }
}

/** Writes the picture to the path, and gives its bytes. */
export async function takePicture(
  request: ScreenshotRequest,
  frozen: AreaSelectionScreenshot | null,
  filePath: string,
): Promise<Buffer> {
  const cut = frozen && (await cutFromFrozenPicture(request, frozen, filePath));
  return cut ?? captureScreen(request, filePath);
}
