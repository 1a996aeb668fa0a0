/*
 * Presents the desktop's displays in the form of Electron's screen module. The getters read the
 * desktop's state at each call and convert its records with toDisplay. Events come from compare(),
 * which checks the displays after each change against the map it kept from the time before.
 * displayOf assigns a window to a display, first by overlap and then by distance.
 */
import { EventEmitter } from 'node:events';
import { isDeepStrictEqual } from 'node:util';
import type { Display, Screen } from 'electron';
import type { DesktopDisplay, Point, Rectangle } from '../desktop-records';
import { desktop } from '../desktop-state';
import { runtime } from '../runtime';

/**
 * Rectangles are copied, so a caller that alters the result doesn't alter the desktop's state.
 */
function toDisplay({ id, label, bounds, workArea, scaleFactor, refreshRateHz, isInternal }: DesktopDisplay): Display {
  return {
    id,
    label,
    bounds: { ...bounds },
    workArea: { ...workArea },
    size: { width: bounds.width, height: bounds.height },
    workAreaSize: { width: workArea.width, height: workArea.height },
    nativeOrigin: { x: bounds.x, y: bounds.y },
    scaleFactor,
    displayFrequency: refreshRateHz,
    internal: isInternal,
    rotation: 0,
    touchSupport: 'unavailable',
    accelerometerSupport: 'unavailable',
    colorSpace: '{primaries:SRGB, transfer:SRGB, matrix:RGB, range:FULL}',
    colorDepth: 24,
    depthPerComponent: 8,
    monochrome: false,
    detected: true,
    maximumCursorSize: { width: 0, height: 0 },
  };
}

function distanceTo({ x, y, width, height }: Rectangle, point: Point): number {
  // Distance along one axis, zero inside the range. A start of 0 and a length of 100 cover 0 to
  // 99, so 50 gives 0, 120 gives 21 and -5 gives 5.
  const beyond = (value: number, start: number, length: number) =>
    Math.max(start - value, 0, value - (start + length - 1));
  return Math.hypot(beyond(point.x, x, width), beyond(point.y, y, height));
}

function overlap(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  // Each side is limited on its own, because two negative sides of rectangles that lie apart would
  // multiply to a positive area.
  return Math.max(0, width) * Math.max(0, height);
}

/**
 * On a tie the earlier display wins. The list must not be empty, since reduce has no initial value
 * here.
 */
const best = (score: (display: DesktopDisplay) => number): DesktopDisplay =>
  desktop.state.displays.reduce((leader, display) => (score(display) > score(leader) ? display : leader));

/** Returns the display that a window with these bounds belongs to. */
export function displayOf(bounds: Rectangle): DesktopDisplay {
  const match = best((display) => overlap(display.bounds, bounds));
  // If nothing overlaps, all scores are 0 and `match` is merely the first display, so the one
  // nearest to the window's centre is chosen instead.
  if (overlap(match.bounds, bounds) > 0) return match;
  const centre = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
  return best((display) => -distanceTo(display.bounds, centre));
}

type ScreenPart = Pick<
  Screen,
  'getAllDisplays' | 'getPrimaryDisplay' | 'getDisplayNearestPoint' | 'getDisplayMatching' | 'getCursorScreenPoint'
>;

class DesktopScreen extends EventEmitter implements ScreenPart {
  private known = new Map<number, DesktopDisplay>();

  constructor() {
    super();
    // Displays that exist at the start are known at once and cause no 'display-added'.
    this.known = this.listed();
    desktop.on('changed', (section) => {
      if (section === 'displays') this.compare();
    });
  }

  getAllDisplays = () => desktop.state.displays.map(toDisplay);
  getPrimaryDisplay = () => toDisplay(desktop.state.displays[0]!);
  getDisplayNearestPoint = (point: Point) => toDisplay(best(({ bounds }) => -distanceTo(bounds, point)));
  getDisplayMatching = (bounds: Rectangle) => toDisplay(displayOf(bounds));
  getCursorScreenPoint = () => ({ x: Math.round(desktop.state.pointer.x), y: Math.round(desktop.state.pointer.y) });

  private listed = () => new Map(desktop.state.displays.map((display) => [display.id, display]));

  private compare(): void {
    const before = this.known;
    this.known = this.listed();
    const { session } = runtime().browser;
    for (const [id, display] of before) {
      // The new state no longer has this display, so the event carries its old record.
      if (!this.known.has(id)) this.emit('display-removed', {}, toDisplay(display));
    }
    for (const [id, display] of this.known) {
      if (before.has(id)) {
        // Compares by value, because an unchanged display may come as a new object.
        if (!isDeepStrictEqual(before.get(id), display))
          this.emit('display-metrics-changed', {}, toDisplay(display), []);
        continue;
      }
      const { x: left, y: top, width, height } = display.bounds;
      // The browser is told about the new display before the listeners are, but its answer isn't
      // awaited.
      session.attempt('Emulation.addScreen', { left, top, width, height });
      this.emit('display-added', {}, toDisplay(display));
    }
  }
}

export const screen = new DesktopScreen();
