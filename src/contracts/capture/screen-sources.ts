import type { GlobalRectangle, PageRectangle, Size } from '../base/geometry';

/** A window of any application, with its bounds. */
export interface WindowInfo extends GlobalRectangle {
  /** The system's window id, which is also part of the id of its capture source. */
  id: number;
  name: string;
  /** Name of the application that owns the window. */
  owner: string;
  bundlePath?: string;
  /** The application's icon as a data URL, if icons were requested. */
  appIcon?: string;
}

/** A display, with its bounds. */
export interface DisplayInfo extends GlobalRectangle {
  id: number;
  /** Pixels of the screen for each point. */
  scaleFactor: number;
  internal: boolean;
  primary: boolean;
  label: string;
}

export interface WindowSelection {
  /** Id of the capture source that belongs to the window, if there is one. */
  sourceId: string | null;
  windowId: number;
  captureBounds: GlobalRectangle | null;
  /** Position of the window's highlight in the page on which the user picks a window. */
  previewBounds: PageRectangle | null;
  previewViewport: Size | null;
}

export interface DisplaySelection {
  displayId: number;
  bounds: GlobalRectangle;
}
