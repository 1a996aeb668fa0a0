import type { Rectangle } from '#contracts/base/geometry';
import type { LoupeScreenshot } from '#contracts/capture/area-selection';

/** The card that shows a new screenshot in a corner of the screen. */
export interface CapturePreviewService {
  /** Makes the card of the next screenshot ahead of its use. Never fails. */
  warmCapturePreviewPool(): void;
  /** Raised by one each time a preview is prepared for a new screenshot. */
  readonly capturePreviewGeneration: number;
  /** PNG bytes of the card's thumbnail; null when no preview is shown. */
  readonly capturePreviewThumbnail: Buffer | null;
}

export interface DisplayToFreeze {
  generation: number;
  traceId: number;
  /** In global points. */
  bounds: Rectangle;
  /** The picture shows what the screenshot must not show. */
  isForLoupeOnly?: boolean;
}

/** One picture of a display, taken when a person begins to select an area on it. */
export interface AreaFreezeRequest {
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

/** The icons on the user's desktop, which a screenshot or a recording can leave out. */
export interface DesktopIconService {
  /** Changes run one after another. True when this one has changed anything. Never fails. */
  setDesktopIconsHidden(hidden: boolean): Promise<boolean>;
  /** Shows the icons that an earlier run has hidden and never showed again. Doesn't wait for it. */
  restoreAfterCrash(): void;
  /** Holds the quit up until the icons are back: nothing would show them afterwards. */
  restoreBeforeQuit(): void;
}

export interface DesktopWallpaperService {
  /** Imports the current wallpaper ahead of its use. Never fails. */
  warmCurrentDesktopWallpaper(): void;
}
