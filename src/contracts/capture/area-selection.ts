import type { DisplayRectangle, PageRectangle } from '../base/geometry';

/** What a person has selected on one of their displays. */
export interface DisplayArea extends DisplayRectangle {
  displayId: number;
}

export interface AreaPreset {
  /** A stored preset is in pixels of the overlay's page, and for any display. */
  rect: PageRectangle | DisplayArea;
  /** The slot of a stored preset, or -1 for a remembered selection. */
  presetIndex: number;
}

export interface OpenAreaOverlayOptions {
  hideDesktopIcons?: boolean;
  activate?: boolean;
  /** The selection to begin with, as in an `AreaPreset`. */
  presetRect?: AreaPreset['rect'];
  presetIndex?: number;
}

/** What the main process asks of the area overlay. The page sends the token back once the change is on screen. */
export type AreaOverlayMessage =
  | { type: 'reset'; token: number; showInstructions: boolean }
  | { type: 'preset'; token?: number; rect: DisplayRectangle; presetIndex: number }
  | { type: 'lock' }
  | { type: 'unlock' }
  /** The key was pressed in the overlay, but a global shortcut has taken it. */
  | { type: 'escape' };

/** The frozen picture of the overlay's display. */
export interface LoupeScreenshot {
  /** Grows with each picture: a page ignores events about an older one. */
  generation: number;
  assetUrl: string;
  /** The display's size in points. */
  logicalWidth: number;
  logicalHeight: number;
}
