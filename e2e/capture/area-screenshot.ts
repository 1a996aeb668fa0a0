/*
 * Takes two area screenshots with the shortcut and compares pixels instead of trusting the
 * windows' state alone. The first selection is cancelled, so the same overlay must come back for
 * the real one. While the mouse button is still down, the loupe is compared with the screen, and
 * afterwards the saved file is compared with pixels grabbed before the drag.
 */
import assert from 'node:assert/strict';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';
import { difference, grabPixels, readPicture } from '../support/screen-pixels';
import { screenshotsOnDisk } from '../support/screenshots-on-disk';

const SHORTCUT = 'Alt+Shift+4';
/** Area to capture: the part of an open document with a round-cornered picture. */
const AREA = { x: 867, y: 304, width: 560, height: 190 };
/**
 * The corner where the drag ends, at 867 + 560 = 1427 and 304 + 190 = 494. The loupe's position is
 * derived from it.
 */
const END = { x: AREA.x + AREA.width, y: AREA.y + AREA.height };
/** Position and magnification of the loupe, in points. */
const LOUPE = { x: END.x + 40, y: END.y - 40, magnification: 4 };

/**
 * A person presses the shortcut, selects an area with the loupe, and gets its picture in the preview and on the disk.
 */
await scenario(
  'area-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();

    await desktop.pressShortcut(SHORTCUT);
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    assert.equal(dock.record.isShown, false);
    await overlay.waitFor({ text: 'Draw a rectangle to select the capture area' });
    machine.keep('overlay.png', await lumarek.picture());

    await desktop.pressShortcut('Escape');
    await desktop.until('the overlay to go', () => !overlay.record.isShown);
    await desktop.pressShortcut(SHORTCUT);
    // Being shown isn't enough, because the window can be shown before it is fully opaque.
    await desktop.until('the overlay to come back', () => overlay.record.isShown && overlay.record.opacity === 1);

    const shown = grabPixels(machine, AREA);
    const drawWithLoupe = async () => {
      await overlay.waitFor({ text: `${AREA.width} × ${AREA.height}` });
      await until('the loupe to have its picture', () =>
        overlay.evaluate(`document.querySelector('img[src*="loupe"]')?.naturalWidth || undefined`),
      );
      const drawing = await lumarek.picture();
      machine.keep('drawing.png', drawing);
      const { width, pixels } = await readPicture(drawing);
      for (const [x, y] of [
        [-6, -2],
        [-2, -2],
        [2, 2],
      ] as const) {
        // Index of a pixel, counted row by row, with three bytes each. For [-6, -2] it is row 454
        // - 8 = 446 and column 1467 - 24 = 1443, which must have the colour of the screen at
        // (1421, 492). The last pair, [2, 2], lies outside the area.
        const place = (LOUPE.y + y * LOUPE.magnification) * width + LOUPE.x + x * LOUPE.magnification;
        const magnified = pixels.subarray(3 * place, 3 * place + 3);
        assert.deepEqual([...magnified], [...grabPixels(machine, { x: END.x + x, y: END.y + y, width: 1, height: 1 })]);
      }
    };
    // The check runs before the release, because the release takes the screenshot and hides the
    // overlay.
    await desktop.drag(AREA, END, { modifiers: { meta: true }, beforeRelease: drawWithLoupe });

    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    machine.keep('card.png', await lumarek.picture());
    assert.equal(overlay.record.isShown, false);
    const pictures = screenshotsOnDisk(machine);
    assert.equal(pictures.length, 1);
    const { width, height, pixels } = await readPicture(pictures[0]!);
    assert.deepEqual({ width, height }, { width: AREA.width, height: AREA.height });
    assert.ok(difference(pixels, shown) < 0.001);

    const { x, y } = card.record.bounds;
    await desktop.pressShortcut(SHORTCUT);
    await desktop.until('the overlay to come back', () => overlay.record.isShown && overlay.record.opacity === 1);
    // Starts 20 points inside the card, so the overlay must get the mouse there rather than the
    // card. Otherwise no second file appears.
    await desktop.drag({ x: x + 20, y: y + 20 }, { x: x - 200, y: y - 200 });
    await until('an area that begins under the card', () => screenshotsOnDisk(machine).length === 2 || undefined);
  },
  { withWindows: true },
);
