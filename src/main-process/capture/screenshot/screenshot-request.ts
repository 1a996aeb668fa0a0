import type { Rectangle } from '#contracts/base/geometry';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { CAPTURE_MODES, type CaptureMode } from '#contracts/capture/screenshot';
import { readRectangle } from '../desktop/read-rectangle';
import { areaSelection } from '../selection/area-selection';
import { regionArguments } from './screencapture';

/** What a page has asked to take a picture of. */
export interface ScreenshotRequest {
  mode: CaptureMode;
  /** An area is given in points from the corner of its display, a display in global points. */
  rect: Rectangle | null;
  /** Which part of the screen that is, for the system's command. */
  target: string[];
  useFrozenAreaScreenshot: boolean;
  hideDesktopIcons: boolean;
}

function getTarget(mode: CaptureMode, rect: Rectangle | null, windowId: unknown): string[] {
  switch (mode) {
    case 'area': {
      if (!rect) throw new Error('No area selected.');
      const origin = areaSelection.activeAreaDisplayOrigin ?? { x: 0, y: 0 };
      return regionArguments({ ...rect, x: origin.x + rect.x, y: origin.y + rect.y });
    }
    case 'window':
      if (typeof windowId !== 'number') throw new Error('No window selected.');
      // Without the window's shadow, which would surround it with transparent pixels.
      return ['-o', '-l', String(windowId)];
    case 'full-screen':
      return rect ? regionArguments(rect) : [];
  }
}

/** Fails with a message for the user when nothing was chosen. */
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
    target: getTarget(mode, rect, options.windowId),
    useFrozenAreaScreenshot: mode === 'area' && options.useFrozenAreaScreenshot === true,
    hideDesktopIcons: options.hideDesktopIcons === true,
  };
}
