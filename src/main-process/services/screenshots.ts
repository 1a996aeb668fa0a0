/** The card that shows a new screenshot in a corner of the screen. */
export interface CapturePreviewService {
  /** Prepares the card that previews the next screenshot. Never throws. */
  warmCapturePreviewPool(): void;
  /** Number that increases with each new screenshot. */
  readonly capturePreviewGeneration: number;
  /** Thumbnail of the previewed screenshot as PNG, or null if none is shown. */
  readonly capturePreviewThumbnail: Buffer | null;
}

/** The icons on the user's desktop, which screenshots and recordings can leave out. */
export interface DesktopIconService {
  /** Hides or shows the icons, after any earlier change. Returns whether anything has changed. Never rejects. */
  setDesktopIconsHidden(hidden: boolean): Promise<boolean>;
  /** Shows icons that a crashed run has left hidden, without waiting for the result. */
  restoreAfterCrash(): void;
  /** Shows hidden icons before a quit. Synchronous, because nothing would show them afterwards. */
  restoreBeforeQuit(): void;
  /** Hides the desktop icons again after a cancelled quit, if a capture still needs this. */
  resumeAfterQuit(): void;
}

export interface DesktopWallpaperService {
  /** Imports the desktop wallpaper in advance. Never throws. */
  warmCurrentDesktopWallpaper(): void;
}
