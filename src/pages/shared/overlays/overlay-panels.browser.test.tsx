/*
 * Tests the image layer panel in a real browser by typing, clicking and uploading as a user would.
 * The panel is rendered with a controlled value, so each reported layer is fed back and later
 * steps build on earlier ones; the order of steps within a test therefore matters.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { applyPatch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import type { ImageOverlay } from '#contracts/project/overlays';
import { renderControlled } from '#ui-kit/testing/render-controlled.tsx';
import { ImageOverlayPanel } from './image-overlay-panel';

const button = (name: string) => page.getByRole('button', { name, exact: true });

async function type(name: string, text: string): Promise<void> {
  await page.getByRole('spinbutton', { name, exact: true }).fill(text);
  await userEvent.keyboard('{Enter}');
}

function showPanel() {
  // The crop keeps the left half of a 400 x 200 picture, which is a 200 x 200 square, so the
  // locked aspect is 1.
  const overlay: ImageOverlay = {
    ...{
      id: 'a',
      src: '',
      x: 0.5,
      y: 0.5,
      width: 0.1,
      height: 0.1,
      startTime: 0 as VideoTime,
      endTime: 1 as VideoTime,
    },
    ...{ sourceWidth: 400, sourceHeight: 200, crop: { x: 0, y: 0, width: 0.5, height: 1 } },
  };
  return renderControlled(overlay, (value, onChange) => (
    <ImageOverlayPanel
      selectedImageOverlay={value}
      onUpdateSelectedImageOverlay={(patch) => onChange(applyPatch(value, patch))}
    />
  ));
}

test('a typed side keeps the shape of the crop; a new picture drops the crop and fits whole into the frame', async () => {
  const reports = await showPanel();
  await type('W', '128');
  // The width is already 0.1 of 1280, that is 128 pixels, so typing the same number must not
  // report a change.
  expect(reports).toEqual([]);
  await type('W', '360');
  expect(reports.at(-1)).toMatchObject({ width: 360 / 1280, height: 0.5 });

  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="180"/>';
  await userEvent.upload(
    document.querySelector('input[type="file"]')!,
    new File([svg], 'a.svg', { type: 'image/svg+xml' }),
  );
  // The picture shrinks from 3000 to 1280 pixels in width, which leaves 76.8 of 720 pixels in
  // height, a share of about 0.107.
  const height = (180 * 1280) / 3000 / 720;
  // The resized layer spans 0.5 to 1 vertically, so its centre is 0.75. A width of 1 leaves 0 as
  // the only possible x.
  const fitted = { x: 0, y: expect.closeTo(0.75 - height / 2, 6), width: 1, height: expect.closeTo(height, 6) };
  await expect.poll(() => reports.at(-1)).toMatchObject({ ...fitted, sourceWidth: 3000 });
  expect(reports.at(-1)).not.toHaveProperty('crop');
});

test("an animation's settings are clamped, and a new type begins with its own", async () => {
  const reports = await showPanel();
  await button('Animation').click();
  await button('Open animation settings').click();
  await type('Animation Time', '7');
  // The typed 7 is cut to 5, and the duration must agree in both places that hold it.
  expect(reports.at(-1)).toMatchObject({
    animation: 'fade',
    animationDuration: 5,
    animationSettings: { duration: 5, offsetY: 12 },
  });
  expect(reports.at(-1)?.animationSettings).not.toHaveProperty('type');
  await button('Close').click();
  await page.getByRole('combobox', { name: 'Animation type' }).selectOptions('Blur');
  expect(reports.at(-1)).toMatchObject({ animation: 'blur', animationDuration: 0.45 });
  await expect.element(page.getByText('This setting can slow down export speed.')).toBeVisible();
});
