import type { ActionResult } from '../base/action-result';
import type { GlobalRectangle, Rectangle } from '../base/geometry';
import type { DisplayArea } from './area-selection';

export const CAPTURE_MODES = ['area', 'window', 'full-screen'] as const;
export type CaptureMode = (typeof CAPTURE_MODES)[number];

export interface CaptureTakeOptions {
  mode: CaptureMode;
  /** The area to capture, in points of the display that it names, or else in global points. */
  rect?: DisplayArea | GlobalRectangle;
  windowId?: number;
  /** True to cut the area from the picture that was taken of the display when the selection started. */
  useFrozenAreaScreenshot?: boolean;
  hideDesktopIcons?: boolean;
}

export type CaptureTakeResult = ActionResult<{
  path: string;
  dir: string;
  timestamp: number;
  /** Tells the person that the screenshot is not in the folder that they have chosen. */
  notice?: string;
}>;

/** Text recognised in a picture. Its box is in fractions of the picture's size. */
export interface OcrTextRegion {
  text: string;
  bounds: Rectangle;
  /** Number of the line of text that the region belongs to. A region without one is a line of its own. */
  line?: number;
}

/** The screenshot that the preview card shows. */
export interface CapturePreviewPayload {
  path: string;
  /** Identifies the screenshot when the page reports an action such as "Copy" or "Delete". */
  token: number;
  timestamp: number | null;
  position: 'left' | 'right';
}

export interface CapturePreviewAction {
  token: number;
}
