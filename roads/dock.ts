/*
 * Takes the dock through its life on two displays: in view at the start, hidden while a display is
 * selected, moved to the second display, crashed and brought back by a shortcut. The steps build
 * on each other, and the bounds read on the first display serve the pointer checks until the dock
 * moves.
 */
import assert from 'node:assert/strict';
import { road } from './support/road';

/** A person drives the dock by the keyboard: it comes, goes and takes the mouse only where its bar is. */
await road(
  'dock',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    const isInView = () => dock.record.isShown && dock.record.opacity === 1;
    await desktop.until('the dock to be in view', isInView);

    await desktop.pressShortcut('Alt+Shift+3');
    await (await lumarek.window('/display-select')).waitUntilShown();
    assert.equal(dock.record.isShown, false);
    await desktop.pressShortcut('Alt+Shift+1');
    await desktop.until('the dock to come back', isInView);

    await dock.request('reportDockContentBounds', { left: 0.3, top: 0.8, width: 0.4, height: 0.15 });
    const { bounds } = dock.record;
    // The reported bar spans 0.8 to 0.95 of the height, and its middle is at 0.3 + 0.4 / 2 = 0.5
    // of the width, so a point at 0.5 and 0.85 is inside it.
    const bar = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height * 0.85 };
    assert.equal(bounds.x + bounds.width / 2, 800);
    await desktop.movePointer(bar);
    await desktop.until('the bar to take the mouse', () => dock.record.takesMouse);
    await desktop.movePointer({ x: bar.x, y: bounds.y + 10 });
    await desktop.until('the mouse to go through above the bar', () => !dock.record.takesMouse);

    await dock.request('beginDockReposition');
    // The first display is 1600 wide, so x = 2000 lies 400 into the second one.
    await desktop.movePointer({ x: 2000, y: 400 });
    await desktop.until('the dock to follow to the other display', () => dock.record.bounds.x > 1600);
    await dock.request('endDockReposition');

    await dock.crash();
    await desktop.until('the dead dock to go', () => !dock.record.isShown);
    await desktop.pressShortcut('Alt+Shift+5');
    await desktop.until('the dock to come back to life', isInView);
    assert.equal(await dock.request('getAppVersion'), '1.0.0');
    machine.keep('desktop.png', await lumarek.picture());
  },
  { displays: ['1600x1000', '1280x800@2'] },
);
