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
  /** Frame of the display in global points. */
  bounds: Rectangle;
  /**
   * True if the picture shows desktop icons that the screenshot must leave out. The picture is then used for the loupe
   * only.
   */
  isForLoupeOnly?: boolean;
}

/** Request for a picture of a display, made when the user starts to select an area. */
interface AreaFreezeRequest {
  readonly traceId: number;
  /** Resolves once the picture has been taken or has failed. */
  readonly ended: Promise<unknown>;
}

/**
 * Takes a picture of the display on which the user selects an area. The loupe shows the picture, and the screenshot is
 * cut from it.
 */
export interface AreaFreezeService {
  /**
   * Picture of the display, taken when the open area selection began. Null without a selection, or once a screenshot
   * has taken the picture over.
   */
  readonly activeAreaFreezeRequest: AreaFreezeRequest | null;
  readonly loupeScreenshot: LoupeScreenshot | null;
  /** Takes a picture of a display and shows it in the loupe of the area selection. */
  beginAreaFreezeRequest(display: DisplayToFreeze): AreaFreezeRequest;
  /** Discards the picture that was taken for an area selection, even if it is still being taken. */
  invalidateAreaFreezeRequest(generation: number): void;
}

const CAPTURE_LIMIT_MS = 30_000;

export interface AreaSelectionScreenshot extends LoupeScreenshot {
  filePath: string;
}

/** Takes a picture of one display and keeps it until it is discarded. */
export class AreaFreeze implements AreaFreezeRequest {
  readonly traceId: number;
  /** Resolves with the picture, or with null if the capture has failed or was cancelled. Never rejects. */
  readonly ended: Promise<AreaSelectionScreenshot | null>;
  screenshot: AreaSelectionScreenshot | null = null;
  private readonly end = new AbortController();

  constructor(readonly display: DisplayToFreeze) {
    this.traceId = display.traceId;
    this.ended = this.take();
  }

  /** Cancels a running capture and deletes the picture's file. */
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

/** Picture of the display, taken for the area selection that is open now. */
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
 * Hands the picture that was taken for the area selection to a screenshot, which must then discard it. Returns null if
 * the screenshot has to take its own picture.
 */
export function takeAreaFreeze(): AreaFreeze | null {
  if (current?.display.isForLoupeOnly) return null;
  const taken = current;
  current = null;
  return taken;
}

/**
 * Cuts a rectangle out of the display's picture, writes it to a file and returns its bytes. The rectangle is in points,
 * relative to the display's corner.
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
