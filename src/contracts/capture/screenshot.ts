import type { ActionResult } from '../base/action-result';
import type { GlobalRectangle, Rectangle } from '../base/geometry';
import type { DisplayArea } from './area-selection';

export const CAPTURE_MODES = ['area', 'window', 'full-screen'] as const;
export type CaptureMode = (typeof CAPTURE_MODES)[number];

export interface CaptureTakeOptions {
  mode: CaptureMode;
  /** The area, or the one display to take; without the id of a display in global points. */
  rect?: DisplayArea | GlobalRectangle;
  windowId?: number;
  /** Take the area from the picture that was frozen when the selection began. */
  useFrozenAreaScreenshot?: boolean;
  hideDesktopIcons?: boolean;
}

export type CaptureTakeResult = ActionResult<{ path: string; dir: string; timestamp: number }>;

/** Text found in a picture. Its box is in fractions of the picture. */
export interface OcrTextRegion {
  text: string;
  bounds: Rectangle;
  /** Regions with the same number share a line of text; one without stands alone. */
  line?: number;
}

/** The screenshot that the preview card shows. */
export interface CapturePreviewPayload {
  path: string;
  /** Names this screenshot in each action of the card. */
  token: number;
  timestamp: number | null;
  position: 'left' | 'right';
}

export interface CapturePreviewAction {
  token: number;
}
