import { readFile, rm, writeFile } from 'node:fs/promises';
import type { Rectangle } from '#contracts/base/geometry';
import { messageOf } from '#contracts/base/message-of';
import type { LoupeScreenshot } from '#contracts/capture/area-selection';
import { appWindows, isLiveWindow } from '../../app-state';
import { getLocalFileUrl } from '../../local-file-url';
import { assertReadablePngFile, readPngDimensions } from '../../png-file';
import { createTempAssetPath } from '../../shell/files/temporary-assets';
import { registerIpc, sendToPage } from '../../shell/ipc/register-ipc';
import { traceAreaCapture } from '../selection/area-capture-trace';
import { cropPng } from './crop-png';
import { regionArguments, runScreencapture } from './screencapture';
import { confirmScreencaptureAccess } from './screencapture-access';

interface DisplayToFreeze {
  generation: number;
  traceId: number;
  /** In global points. */
  bounds: Rectangle;
  /** The picture shows what the screenshot must not show. */
  isForLoupeOnly?: boolean;
}

/** One picture of a display, taken when a person begins to select an area on it. */
interface AreaFreezeRequest {
  readonly traceId: number;
  /** Resolves once the picture is there, or once it is known that there will be none. */
  readonly ended: Promise<unknown>;
}

/** The frozen picture of the area overlay's display: its loupe shows it, and the screenshot is cut from it. */
export interface AreaFreezeService {
  /** Null when no selection is open, and as soon as a screenshot has taken the picture over. */
  readonly activeAreaFreezeRequest: AreaFreezeRequest | null;
  readonly loupeScreenshot: LoupeScreenshot | null;
  /** Takes the picture of a display, and sends it to the overlay. */
  beginAreaFreezeRequest(display: DisplayToFreeze): AreaFreezeRequest;
  /** Drops the picture, finished or not. The overlay's page forgets what is older than this generation. */
  invalidateAreaFreezeRequest(generation: number): void;
}

const CAPTURE_LIMIT_MS = 30_000;

export interface AreaSelectionScreenshot extends LoupeScreenshot {
  filePath: string;
}

/** The picture of one display, from the moment it is asked for until someone drops it. */
export class AreaFreeze implements AreaFreezeRequest {
  readonly traceId: number;
  /** Null when there is no picture: the capture failed, or was not wanted any more. Never rejects. */
  readonly ended: Promise<AreaSelectionScreenshot | null>;
  screenshot: AreaSelectionScreenshot | null = null;
  private readonly end = new AbortController();

  constructor(readonly display: DisplayToFreeze) {
    this.traceId = display.traceId;
    this.ended = this.take();
  }

  /** Ends a capture that still runs. No file is left behind. */
  drop(): void {
    this.end.abort();
    if (this.screenshot) void deleteFile(this.screenshot.filePath);
  }

  private async take(): Promise<AreaSelectionScreenshot | null> {
    const { generation, traceId } = this.display;
    traceAreaCapture(traceId, 'freeze-request-started');
    let filePath: string | undefined;
    try {
      filePath = await createTempAssetPath(`loupe-screenshot-${generation}.png`);
      await this.capture(filePath);
      this.end.signal.throwIfAborted();
      this.screenshot = this.describe(filePath);
      publish(this);
      traceAreaCapture(traceId, 'freeze-managed-ready');
      return this.screenshot;
    } catch (error) {
      if (filePath) await deleteFile(filePath);
      if (!this.end.signal.aborted) this.fail(error);
      return null;
    }
  }

  private async capture(filePath: string): Promise<void> {
    const { traceId, bounds } = this.display;
    const { signal } = this.end;
    signal.throwIfAborted();
    traceAreaCapture(traceId, 'freeze-cli-started');
    await runScreencapture(regionArguments(bounds), filePath, { timeoutMs: CAPTURE_LIMIT_MS, signal });
    await assertReadablePngFile(filePath, 'Freeze screenshot');
    confirmScreencaptureAccess();
    traceAreaCapture(traceId, 'freeze-cli-ready');
  }

  private describe(filePath: string): AreaSelectionScreenshot {
    const { generation, bounds } = this.display;
    const { width: logicalWidth, height: logicalHeight } = bounds;
    return { generation, filePath, assetUrl: getLocalFileUrl(filePath), logicalWidth, logicalHeight };
  }

  private fail(error: unknown): void {
    const { generation, traceId } = this.display;
    if (current === this) invalidateAreaFreezeRequest(generation);
    console.error('[loupe] freeze capture failed:', error);
    traceAreaCapture(traceId, 'freeze-failed', { error: messageOf(error) });
  }
}

/** The picture of the selection that is open. */
let current: AreaFreeze | null = null;

const deleteFile = (filePath: string) => rm(filePath, { force: true }).catch(() => {});

const getLoupeScreenshot = (): LoupeScreenshot | null => {
  if (!current?.screenshot) return null;
  const { filePath: _, ...loupeScreenshot } = current.screenshot;
  return loupeScreenshot;
};

function publish(freeze: AreaFreeze): void {
  const loupeScreenshot = freeze === current ? getLoupeScreenshot() : null;
  const { areaOverlay } = appWindows;
  if (loupeScreenshot && isLiveWindow(areaOverlay)) {
    sendToPage(areaOverlay.webContents, 'loupe-screenshot', loupeScreenshot);
  }
}

function beginAreaFreezeRequest(display: DisplayToFreeze): AreaFreezeRequest {
  current?.drop();
  current = new AreaFreeze(display);
  return current;
}

function invalidateAreaFreezeRequest(generation: number): void {
  current?.drop();
  current = null;
  const { areaOverlay } = appWindows;
  if (isLiveWindow(areaOverlay)) sendToPage(areaOverlay.webContents, 'loupe-screenshot-cleared', generation);
}

/**
 * Hands the picture, finished or not, to a screenshot. Whatever becomes of the selection then doesn't touch it; the
 * screenshot drops it at its end. Null when the screenshot needs a picture of its own.
 */
export function takeAreaFreeze(): AreaFreeze | null {
  if (current?.display.isForLoupeOnly) return null;
  const taken = current;
  current = null;
  return taken;
}

/**
 * Writes what the frozen picture shows in a rectangle, given in points from the corner of its display. Gives the bytes
 * of the new file.
 */
export async function cropAreaSelectionScreenshotToPath(
  { filePath, logicalWidth, logicalHeight }: AreaSelectionScreenshot,
  rect: Rectangle,
  outputPath: string,
): Promise<Buffer> {
  const png = await readFile(filePath).catch(() => null);
  const size = png && readPngDimensions(png);
  if (!size) throw new Error('Frozen area screenshot could not be loaded.');
  if (!(logicalWidth > 0 && logicalHeight > 0)) throw new Error('Frozen area screenshot has invalid dimensions.');

  const [scaleX, scaleY] = [size.width / logicalWidth, size.height / logicalHeight];
  const clampStart = (position: number, length: number) => Math.min(Math.max(Math.round(position), 0), length - 1);
  const clampEnd = (position: number, start: number, length: number) =>
    Math.max(start + 1, Math.min(length, Math.round(position)));
  const x = clampStart(rect.x * scaleX, size.width);
  const y = clampStart(rect.y * scaleY, size.height);
  const right = clampEnd((rect.x + rect.width) * scaleX, x, size.width);
  const bottom = clampEnd((rect.y + rect.height) * scaleY, y, size.height);
  const part = await cropPng(png, { x, y, width: right - x, height: bottom - y });
  await writeFile(outputPath, part);
  return part;
}

export const areaFreeze: AreaFreezeService = {
  get activeAreaFreezeRequest() {
    return current;
  },
  get loupeScreenshot() {
    return getLoupeScreenshot();
  },
  beginAreaFreezeRequest,
  invalidateAreaFreezeRequest,
};

export function registerAreaFreeze(): void {
  registerIpc('get-loupe-screenshot', getLoupeScreenshot);
}
