import type { Rectangle } from './geometry';

/** A window of any application, with its frame in global points. */
export interface WindowInfo extends Rectangle {
  /** The system's number of the window; capture sources carry the same. */
  id: number;
  name: string;
  /** The name of the application that owns it. */
  owner: string;
  bundlePath?: string;
}

/** A display, with its bounds in global points. */
export interface DisplayInfo extends Rectangle {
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
  captureBounds: Rectangle | null;
}

export interface DisplaySelection {
  displayId: number;
  bounds: Rectangle;
}
