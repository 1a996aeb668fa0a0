/*
 * Shows the window picker in its different states, on a fake bridge with one display and two
 * overlapping windows. The pictures differ only in the cursor's position and in whether the list
 * of windows arrives.
 */
import type { Point, Rectangle } from '#contracts/base/geometry';
import type { WindowInfo } from '#contracts/capture/screen-sources';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { WindowPicker } from './window-picker';

const display = { x: 0, y: 0, width: 1280, height: 800 };
/** CSS pixels per point. */
const SCALE = 1.25;

const windows: WindowInfo[] = [
  { id: 1, owner: 'Numbers', name: 'Quarterly report', x: 72, y: 88, width: 640, height: 420 },
  { id: 2, owner: 'Notes', name: 'Ideas', x: 560, y: 260, width: 640, height: 440 },
];

const icon = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="14" fill="#1fa971"/><path d="M16 46V30h8v16zM28 46V18h8v28zM40 46V24h8v22z" fill="#fff"/></svg>',
)}`;

/**
 * Converts points to CSS pixels: a window at x = 72 with a width of 640 is drawn at 90 with a
 * width of 800.
 */
const toPage = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: x * SCALE,
  y: y * SCALE,
  width: width * SCALE,
  height: height * SCALE,
});

const picker = (cursor: Point, listed: Promise<WindowInfo[]> = Promise.resolve(windows)): Picture => ({
  width: display.width * SCALE,
  height: display.height * SCALE,
  waitMs: 100,
  show: () => {
    installFakePageBridge({
      getOverlayBounds: () => display,
      getCursorPoint: () => cursor,
      getWindowBounds: () => listed,
      getWindowIcons: () => ({ 1: icon }),
    });
    // The list starts with the frontmost window. Reversing a copy puts that one last and leaves
    // the picker's list as it is.
    return onDesk(<WindowPicker />, [...windows].reverse().map(toPage));
  },
});

/**
 * The promise for `loading` never settles. The point (1250, 20) is outside both windows, (200,
 * 200) is only in the first, and (900, 600) only in the second, which has no icon.
 */
export default {
  loading: picker({ x: 200, y: 200 }, new Promise(() => {})),
  instruction: picker({ x: 1250, y: 20 }),
  window: picker({ x: 200, y: 200 }),
  'window-without-icon': picker({ x: 900, y: 600 }),
} satisfies Pictures;
