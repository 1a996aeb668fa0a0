/*
 * Checks the dock as a window among others: its visibility, its global shortcuts, where it takes
 * the mouse, and its recovery after a crash. Much of the evidence comes from the simulated
 * desktop's list of shortcuts and the windows' records. The state carries over between steps:
 * dragging the dock to the second display decides where the stored area appears later.
 */
import assert from 'node:assert/strict';
import { scenario } from '../support/scenario';

/** A person uses the dock: it opens, closes, handles keys, and takes mouse input only on its bar. */
await scenario(
  'dock',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    const isInView = () => dock.record.isShown && dock.record.opacity === 1;
    await desktop.until('the dock to be in view', isInView);

    await desktop.pressShortcut('Alt+Shift+3');
    const picker = await lumarek.window('/display-select');
    await picker.waitUntilShown();
    assert.equal(dock.record.isShown, false);
    await desktop.pressShortcut('Escape');
    await desktop.until('the picker to close', () => !picker.record.isShown);
    // Escape is taken from all applications while the picker is open, so it must be given back
    // when the picker closes.
    await desktop.until('other applications to have Escape again', () => !desktop.state.shortcuts.includes('Escape'));
    await desktop.pressShortcut('Alt+Shift+1');
    await desktop.until('the dock to come back', isInView);

    await dock.click({ role: 'button', name: 'Options' });
    await dock.press('ArrowDown');
    await dock.press('Enter');
    await dock.click({ role: 'menuitemradio', name: '30 FPS' });
    await dock.waitFor({ role: 'menuitem', name: 'Frame rate 30 FPS' });
    machine.keep('options.png', await lumarek.picture());
    await dock.press('Escape');
    await dock.waitUntilGone({ role: 'menu' });

    const { bounds } = dock.record;
    // The window is centred on the first display, which is 1600 wide.
    assert.equal(bounds.x + bounds.width / 2, 800);
    const bar = await dock.place({ role: 'button', name: 'Options' });
    await desktop.movePointer(bar);
    await desktop.until('the bar to take the mouse', () => dock.record.takesMouse);
    // This point is inside the dock's window but above its visible bar, so clicks there must reach
    // whatever is beneath.
    await desktop.movePointer({ x: bar.x, y: bounds.y + 10 });
    await desktop.until('the mouse to go through above the bar', () => !dock.record.takesMouse);

    const grip = await dock.place({ css: '[class*=grip]' });
    const press = { button: 'left', clickCount: 1 } as const;
    await desktop.movePointer(grip);
    await desktop.until('the bar to take the mouse again', () => dock.record.takesMouse);
    // Sends press, move and release separately, because the dock must follow while the button is
    // still down, not only after its release.
    await desktop.call('sendPointer', { ...grip, ...press, type: 'down', buttons: 1 });
    const goal = { x: 2000, y: 400 };
    await desktop.call('sendPointer', { ...goal, type: 'move', buttons: 1 });
    await desktop.until('the dock to follow to the other display', () => dock.record.bounds.x > 1600);
    await desktop.call('sendPointer', { ...goal, ...press, type: 'up', buttons: 0 });

    await dock.crash();
    await desktop.until('the dead dock to go', () => !dock.record.isShown);
    // A shortcut left behind by the dead page would stay taken without anything to answer it.
    await desktop.until('the key of its menu to go', () => !desktop.state.shortcuts.includes('Alt+Shift+5'));
    await desktop.pressShortcut('Alt+Shift+1');
    await desktop.until('the dock to come back to life', isInView);
    await desktop.pressShortcut('Alt+Shift+5');
    await dock.click({ role: 'button', name: 'Capture' });
    await dock.place({ role: 'button', name: 'Area' });
    machine.keep('desktop.png', await lumarek.picture());

    await dock.click({ role: 'button', name: 'Area' });
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    // Makes sure that the key is still free, so that its later appearance can only come from the
    // stored area.
    assert.ok(!desktop.state.shortcuts.includes('Alt+1'));
    await desktop.movePointer({ x: 800, y: 500 });
    await desktop.until('the overlay to follow to the first display', () => overlay.record.bounds.x === 0);
    await overlay.waitFor({ text: 'Draw a rectangle to select the capture area' });
    // Drawn from the lower right to the upper left, which gives 1440 x 900 points. That is more
    // than the second display has.
    await desktop.drag({ x: 1520, y: 960 }, { x: 80, y: 60 });
    await overlay.click({ role: 'button', name: 'Save as preset' });
    await overlay.type('Large');
    await overlay.press('Enter');
    await desktop.until('the stored area to have its key', () => desktop.state.shortcuts.includes('Alt+1'));
    await desktop.pressShortcut('Alt+1');
    await desktop.until('the area to come to the display of the dock', () => overlay.record.bounds.x === 1600);
    // The area is now relative to its display and cut down to it: 1440 x 900 becomes 1280 x 800 at
    // 0, 0. The sizes are in points, so the display's scale of 2 doesn't matter.
    const { displayId, ...area } = (await dock.request('getAreaRect'))!;
    assert.equal(displayId, desktop.state.displays[1]!.id);
    assert.deepEqual(Object.values(area).map(Math.round), [0, 0, 1280, 800]);
    machine.keep('stored-area.png', await lumarek.picture());

    // The usual key for closing a window must leave the dock and the selection open.
    await dock.press('Meta+w');
    await dock.place({ role: 'button', name: 'Area' });
    assert.ok(overlay.record.isShown);
    // The overlay belongs to the dock, so a crash must take both the overlay and the key of the
    // stored area with it.
    await dock.crash();
    await desktop.until('the selection to go with its dock', () => !overlay.record.isShown);
    await desktop.until('the key of the stored area to go', () => !desktop.state.shortcuts.includes('Alt+1'));
    await desktop.pressShortcut('Alt+Shift+1');
    await dock.waitUntilShown();
  },
  { displays: ['1600x1000', '1280x800@2'] },
);
