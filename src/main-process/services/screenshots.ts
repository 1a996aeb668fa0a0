/** The card that shows a new screenshot in a corner of the screen. */
export interface CapturePreviewService {
  /** Makes the card of the next screenshot ahead of its use. Never fails. */
  warmCapturePreviewPool(): void;
  /** Raised by one each time a preview is prepared for a new screenshot. */
  readonly capturePreviewGeneration: number;
  /** PNG bytes of the card's thumbnail; null when no preview is shown. */
  readonly capturePreviewThumbnail: Buffer | null;
}

/** The icons on the user's desktop, which a screenshot or a recording can leave out. */
export interface DesktopIconService {
  /** Changes run one after another. True when this one has changed anything. Never fails. */
  setDesktopIconsHidden(hidden: boolean): Promise<boolean>;
  /** Shows the icons that an earlier run has hidden and never showed again. Doesn't wait for it. */
  restoreAfterCrash(): void;
  /** Holds the quit up until the icons are back: nothing would show them afterwards. */
  restoreBeforeQuit(): void;
  /** Hides them again for whoever still wants that, after a quit that was called off. */
  resumeAfterQuit(): void;
}

export interface DesktopWallpaperService {
  /** Imports the current wallpaper ahead of its use. Never fails. */
  warmCurrentDesktopWallpaper(): void;
}
