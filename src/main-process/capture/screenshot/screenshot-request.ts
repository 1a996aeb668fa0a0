import { screen } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import type { DisplayArea } from '#contracts/capture/area-selection';
import { CAPTURE_MODES, type CaptureMode } from '#contracts/capture/screenshot';
import { readRectangle } from '../desktop/read-rectangle';
import { regionArguments } from './screencapture';

export interface ScreenshotRequest {
  mode: CaptureMode;
  /** The selected area in points, relative to the corner of its display. */
  rect: Rectangle | null;
  /** Arguments that tell the system's screenshot command what to capture. */
  target: string[];
  useFrozenAreaScreenshot: boolean;
  hideDesktopIcons: boolean;
}

/** Converts an area in points of its display to global points. */
function placeOnDesktop(rect: Rectangle, { displayId }: Partial<DisplayArea>): Rectangle {
  if (displayId === undefined) return rect;
  const display = screen.getAllDisplays().find(({ id }) => id === displayId);
  if (!display) throw new Error('The display of this area is no longer connected.');
  return { ...rect, x: display.bounds.x + rect.x, y: display.bounds.y + rect.y };
}

/** Returns the arguments that tell the system's screenshot command what to capture. `place` is in global points. */
function getTarget(mode: CaptureMode, place: Rectangle | null, windowId: unknown): string[] {
  switch (mode) {
    case 'area':
      if (!place) throw new Error('No area selected.');
      return regionArguments(place);
    case 'window':
      if (typeof windowId !== 'number') throw new Error('No window selected.');
      // Leaves out the window's shadow, which would add a transparent border.
      return ['-o', '-l', String(windowId)];
    case 'full-screen':
      return place ? regionArguments(place) : [];
  }
}

/** Checks a page's request for a screenshot. Throws an error with a message for the user if nothing was selected. */
export function readScreenshotRequest(value: unknown): ScreenshotRequest {
  const options = isJsonObject(value) ? value : {};
  const rect = options.rect == null ? null : readRectangle(options.rect, 'rect');
  const { mode } = options;
  if (!isOneOf(CAPTURE_MODES, mode)) {
    throw new Error(`"${mode}" is nothing that a screenshot can show. It shows an area, a window or the full screen.`);
  }
  return {
    mode,
    rect,
    target: getTarget(mode, rect && placeOnDesktop(rect, options.rect as Partial<DisplayArea>), options.windowId),
    useFrozenAreaScreenshot: mode === 'area' && options.useFrozenAreaScreenshot === true,
    hideDesktopIcons: options.hideDesktopIcons === true,
  };
}
