/*
 * Draws the display picker over a desk, with a fake bridge that reports two displays and a fixed
 * pointer. The overlay covers the first display only.
 */
import type { Point } from '#contracts/base/geometry';
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { DisplayPicker } from './display-picker';

const display = { x: 0, y: 0, width: 1280, height: 800 };

const displays: DisplayInfo[] = [
  { ...display, id: 1, scaleFactor: 2, internal: true, primary: true, label: 'Built-in Retina Display' },
  { id: 2, x: 1280, y: 0, width: 1920, height: 1080, scaleFactor: 1, internal: false, primary: false, label: 'Studio' },
];

/**
 * The pointer alone makes the difference: x = 200 is on the first display, while x = 2000 is past
 * its edge at 1280 and therefore on the second, outside the overlay.
 */
const picker = (cursor: Point): Picture => ({
  width: 1600,
  height: 1000,
  waitMs: 100,
  show: () => {
    installFakePageBridge({
      getOverlayBounds: () => display,
      getCursorPoint: () => cursor,
      getDisplays: () => displays,
    });
    return onDesk(<DisplayPicker />, [{ x: 90, y: 110, width: 1200, height: 720 }]);
  },
});

export default {
  'under-the-pointer': picker({ x: 200, y: 200 }),
  'pointer-elsewhere': picker({ x: 2000, y: 200 }),
} satisfies Pictures;
