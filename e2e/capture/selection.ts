/*
 * Opens the area, window and display selection one after another from the dock and checks what
 * each one reports back. The area is read with a request, while the window and display choices
 * arrive as events that the dock's page collects in `picked`. Those listeners must be in place
 * before the first selection, and the expected count of choices grows with each one.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { readPngDimensions } from '../../src/main-process/png-file';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';

/** A person selects an area, a window and a display on a desktop with two displays. */
await scenario(
  'selection',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    // Keeps the choices on the page's global object, so that later evaluations can read them in
    // order of arrival.
    await dock.evaluate(`
      globalThis.picked = [];
      pageBridge.onWindowSelected((window) => picked.push(window.captureBounds));
      pageBridge.onDisplaySelected((display) => picked.push(display.displayId));
    `);

    await dock.request('openAreaOverlay');
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    await desktop.movePointer({ x: 2000, y: 300 });
    await desktop.until('the overlay to follow to the other display', () => overlay.record.bounds.x === 1600);
    await overlay.waitFor({ text: 'Draw a rectangle to select the capture area' });
    // Drags in this direction, because the shortcut tips cover the other end of the selection.
    await desktop.drag({ x: 2300, y: 500 }, { x: 1700, y: 100 });
    machine.keep('area.png', await lumarek.picture());
    // The stored area is relative to its display and starts at the top left, whatever the
    // direction of the drag. The corners 2300, 500 and 1700, 100 become x 1700 − 1600 = 100, y
    // 100, width 600 and height 400.
    const rect = { displayId: desktop.state.displays[1]!.id, x: 100, y: 100, width: 600, height: 400 };
    // The rectangle may arrive a little after the drag, so the comparison is repeated until it
    // holds.
    await until('the drawn area', async () => {
      assert.deepEqual(await dock.request('getAreaRect'), rect);
      return true;
    });
    const shot = await dock.request('captureTake', { mode: 'area', rect, useFrozenAreaScreenshot: true });
    assert.ok(shot.ok, JSON.stringify(shot));
    // The area of 600 × 400 points lies on the display with a scale of 2, so the file has twice
    // that size each way.
    assert.deepEqual(readPngDimensions(readFileSync(shot.path)), { width: 1200, height: 800 });
    assert.equal(overlay.record.isShown, false);

    // Waits for the route first, then looks for the window on the display that starts at `x`,
    // since each display can have its own picker.
    const pickerAt = async (route: string, x: number) => {
      await lumarek.window(route);
      const picker = (await desktop.windows()).find((window) => window.route === route && window.record.bounds.x === x);
      assert.ok(picker, `There is no "${route}" at ${x}.`);
      return picker;
    };
    // Waits for an exact number of choices, so that a second call can't return the first choice
    // while the new one is still on its way.
    const picked = (count: number) =>
      until('the choice to reach the dock', async () => {
        const choices = (await dock.evaluate('picked')) as unknown[];
        return choices.length === count ? choices.at(-1) : undefined;
      });

    await dock.request('openWindowSelect', { intent: 'capture' });
    const windowPicker = await pickerAt('/window-select', 0);
    await desktop.movePointer({ x: 400, y: 400 }, windowPicker);
    await windowPicker.waitFor({ text: 'XTerm' });
    machine.keep('window.png', await lumarek.picture());
    await desktop.click({ x: 400, y: 400 }, { window: windowPicker });
    const { x, y, width, height } = (await dock.request('getWindowBounds')).find(({ name }) => name === 'Terminal')!;
    // Picks out the four bounds, because the listed window also carries other fields, such as its
    // name.
    assert.deepEqual(await picked(1), { x, y, width, height });

    await dock.request('openDisplaySelect');
    const displayPicker = await pickerAt('/display-select', 1600);
    await desktop.movePointer({ x: 2000, y: 300 }, displayPicker);
    // Clicks on the label itself, which must select the display like the area around it.
    const label = await displayPicker.place({ text: 'Display 2' });
    machine.keep('display.png', await lumarek.picture());
    await desktop.click(label, { window: displayPicker });
    assert.equal(await picked(2), desktop.state.displays[1]!.id);
    assert.equal(displayPicker.record.isShown, false);
  },
  { displays: ['1600x1000', '1280x800@2'], withWindows: true },
);
