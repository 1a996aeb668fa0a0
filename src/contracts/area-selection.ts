import type { Rectangle } from './geometry';

/** Rectangles are in points from the top-left corner of the overlay's display. */
export interface AreaPreset {
  rect: Rectangle;
  /** The slot of a stored preset, or -1 for a remembered selection. */
  presetIndex: number;
}

export interface OpenAreaOverlayOptions extends Partial<AreaPreset> {
  hideDesktopIcons?: boolean;
  activate?: boolean;
}

/** What the main process asks of the area overlay. It answers a token once the change is on screen. */
export type AreaOverlayMessage =
  | { type: 'reset'; token: number; showInstructions: boolean }
  | ({ type: 'preset'; token?: number } & AreaPreset)
  | { type: 'lock' }
  | { type: 'unlock' };

/** The frozen picture of the overlay's display. */
export interface LoupeScreenshot {
  /** Grows with each picture: a page ignores news of an older one. */
  generation: number;
  assetUrl: string;
  /** The display's size in points. */
  logicalWidth: number;
  logicalHeight: number;
}
