import type { GlobalRectangle, PageRectangle, Size } from '../base/geometry';

/** A window of any application, with its frame. */
export interface WindowInfo extends GlobalRectangle {
  /** The system's number of the window; capture sources carry the same. */
  id: number;
  name: string;
  /** The name of the application that owns it. */
  owner: string;
  bundlePath?: string;
  /** The application's icon as a data URL, in a list that was read with icons. */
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
  /** The capture source, if the picker found one. */
  sourceId: string | null;
  windowId: number;
  captureBounds: GlobalRectangle | null;
  /** Where the picker's page highlighted the window, and the size of that page, if it has told. */
  previewBounds: PageRectangle | null;
  previewViewport: Size | null;
}

export interface DisplaySelection {
  displayId: number;
  bounds: GlobalRectangle;
}
