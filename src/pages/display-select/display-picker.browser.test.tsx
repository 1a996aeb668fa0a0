/*
 * Tests the display picker with two displays side by side and an overlay that covers the left one.
 * The fake bridge supplies the pointer's position and the displays, and the tests check the text
 * shown and the IDs sent. Hiding and showing the window stands for closing and reopening the
 * picker, which stays mounted throughout.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { DisplayPicker } from './display-picker';

const builtIn = { x: 0, y: 0, width: 1512, height: 982 };
const displays: DisplayInfo[] = [
  { ...builtIn, id: 4, scaleFactor: 2, internal: true, primary: true, label: 'Built-in Display' },
  { id: 5, x: 1512, y: 0, width: 1920, height: 1080, scaleFactor: 1, internal: false, primary: false, label: 'Studio' },
];

test('the display under the pointer shows its name and pixels, and a click picks it', async () => {
  const main = installFakePageBridge({
    getOverlayBounds: () => builtIn,
    // Lies on Studio, which begins at 1512, and so outside the overlay. That is why the
    // instruction appears first and not a name.
    getCursorPoint: () => ({ x: 1600, y: 500 }),
    getDisplays: () => displays,
  });
  const screen = await render(<DisplayPicker />);
  const instruction = screen.getByText('Move to a display and click to select it');
  await expect.element(instruction).toBeVisible();

  const layer = screen.getByText('Press ESC to cancel').element().parentElement!;
  // The position is given in screen coordinates; 1400 is left of 1512 and thus on the built-in
  // display.
  const at = { bubbles: true, screenX: 1400, screenY: 500 };
  layer.dispatchEvent(new MouseEvent('mousemove', at));
  await expect.element(screen.getByText('Built-in Display')).toBeVisible();
  // Logical size times the scale factor: 1512 × 2 and 982 × 2.
  await expect.element(screen.getByText('3024 × 1964')).toBeVisible();

  // Never finishes loading the new list of displays, so that the previous list must be used.
  main.answers.getDisplays = () => new Promise(() => {});
  main.push('window:shown-change', true);
  await expect.element(instruction).toBeVisible();
  // No movement precedes this click, so the picker must find the display from the click's own
  // position in the previous list.
  layer.dispatchEvent(new MouseEvent('click', at));
  expect(main.callsOf('sendDisplaySelection')).toEqual([[{ displayId: 4 }]]);
});

test('the same keys pick the same display at each opening', async () => {
  const main = installFakePageBridge({
    getOverlayBounds: () => builtIn,
    getCursorPoint: () => ({ x: 100, y: 500 }),
    getDisplays: () => displays,
  });
  const screen = await render(<DisplayPicker />);
  for (const _opening of [1, 2]) {
    await expect.element(screen.getByText('Built-in Display')).toBeVisible();
    await userEvent.keyboard('{Tab}{Tab}');
    // With a scale factor of 1, the pixels equal the logical size.
    await expect.element(screen.getByText('Studio, 1920 × 1080')).toBeVisible();
    await userEvent.keyboard('{Enter}');
    main.push('window:shown-change', false);
    main.push('window:shown-change', true);
  }
  expect(main.callsOf('sendDisplaySelection')).toEqual([[{ displayId: 5 }], [{ displayId: 5 }]]);
});
