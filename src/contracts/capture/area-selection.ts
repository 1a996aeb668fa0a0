import type { DisplayRectangle, PageRectangle } from '../base/geometry';

/** An area that a person has selected on one display. */
export interface DisplayArea extends DisplayRectangle {
  displayId: number;
}

export interface AreaPreset {
  /** The selected area. A preset is in pixels of the overlay's page, because it can be used on any display. */
  rect: PageRectangle | DisplayArea;
  /** Number of the stored preset, or -1 for the last selection. */
  presetIndex: number;
}

export interface OpenAreaOverlayOptions {
  hideDesktopIcons?: boolean;
  activate?: boolean;
  /** The preset's area, shown as the initial selection. */
  presetRect?: AreaPreset['rect'];
  presetIndex?: number;
}

/**
 * Messages from the main process to the overlay on which the user selects an area. The page returns a message's `token`
 * once it shows the change.
 */
export type AreaOverlayMessage =
  | { type: 'reset'; token: number; showInstructions: boolean }
  | { type: 'preset'; token?: number; rect: DisplayRectangle; presetIndex: number }
  | { type: 'lock' }
  | { type: 'unlock' }
  /** Escape was pressed, but a global shortcut received the key instead of the page. */
  | { type: 'escape' };

/** Screenshot of a display, taken when the area selection opens, which the loupe magnifies. */
export interface LoupeScreenshot {
  /** Increases with each screenshot of the display, so that a page can ignore events of an older one. */
  generation: number;
  assetUrl: string;
  /** The display's size in points. */
  logicalWidth: number;
  logicalHeight: number;
}
