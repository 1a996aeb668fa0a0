/*
 * These tests run the dock against a simulated main process. Each opens a dock with a starting
 * state and, where needed, answers to bridge calls, then drives it with pushed events,
 * takeScreenshot or state updates. The results are read from dock.state, dock.fields and the
 * arguments that callsOf lists for a bridge call. Handlers start their work without handing back a
 * promise, so a test waits with vi.waitFor or a microtask wherever the result comes after an
 * await.
 */
import { expect, test, vi } from 'vitest';
import { openRecordingDock } from '../testing/open-recording-dock';
import { takeScreenshot } from './screenshots';

const area = { displayId: 1, x: 10, y: 20, width: 300, height: 200 };
const taken = () => ({ ok: true, path: '/tmp/shot.png', dir: '/tmp', timestamp: 1 }) as const;
/**
 * The raw system error is deliberate: the tests expect it to reach the user as "The disk is full."
 */
const refused = () => ({ ok: false, error: 'ENOSPC: no space left on device, write' }) as const;
/**
 * Tests with two displays copy this one with id 2 and x 1600, which puts the copy directly to its
 * right.
 */
const display = {
  id: 1,
  x: 0,
  y: 0,
  width: 1600,
  height: 1000,
  scaleFactor: 1,
  internal: true,
  primary: true,
  label: '',
};

test('the area selected after its shortcut is cut from the frozen screen', async () => {
  const { dock, main } = openRecordingDock(
    { intent: 'capture', captureMode: 'area', areaCaptureShortcutPending: true },
    { captureTake: taken },
  );
  // A preview is only remembered. If it took the screenshot, the call below would have a width of
  // 100 instead of 300.
  main.push('area-rect-preview-updated', { ...area, width: 100 });
  main.push('area-rect-updated', area);
  await vi.waitFor(() => expect(dock.fields.rememberedAreaUsedAt).not.toBeNull());
  // The first selection has already cleared areaCaptureShortcutPending, so the same event now only
  // remembers the area and the list below still has one call.
  main.push('area-rect-updated', area);
  expect(main.callsOf('captureTake')).toEqual([
    [{ mode: 'area', rect: area, useFrozenAreaScreenshot: true, hideDesktopIcons: false }],
  ]);
  expect(dock.fields.rememberedAreaRect).toEqual(area);
});

test('a screenshot by shortcut that fails brings the dock with the reason', async () => {
  const { dock, main } = openRecordingDock({ areaCaptureShortcutPending: true }, { captureTake: refused });
  main.push('area-rect-updated', area);
  await vi.waitFor(() => expect(main.callsOf('showDock')).toHaveLength(1));
  expect(dock.state.failure).toEqual({ title: "Couldn't take the screenshot", message: 'The disk is full.' });
});

// Here the screenshot is saved, yet the notice uses the same failure field as an error, so the
// dock comes into view for it too.
test('the person hears that a screenshot is in another folder than the chosen one', async () => {
  const notice = 'This screenshot is in "Desktop".';
  const captureTake = () => ({ ok: true, path: '/Desktop/shot.png', dir: '/Desktop', timestamp: 1, notice }) as const;
  const { dock, main } = openRecordingDock({ areaCaptureShortcutPending: true }, { captureTake });
  main.push('area-rect-updated', area);
  await vi.waitFor(() => expect(dock.state.failure).toMatchObject({ message: notice }));
  expect(main.callsOf('showDock')).toHaveLength(1);
});

test('an area that could not be captured is offered again, with the reason', async () => {
  const { dock, main } = openRecordingDock(
    { intent: 'capture', captureMode: 'area' },
    { captureTake: refused, dockShortcutRendered: () => {}, getAreaRect: () => area },
  );
  // The selection alone takes nothing here, because no shortcut is pending. The confirmation
  // starts the capture, and its failure leads takeArea to open the overlay again with the same
  // rectangle.
  main.push('area-rect-updated', area);
  main.push('area-selection-confirmed');
  await vi.waitFor(() => expect(main.callsOf('openAreaOverlay')).toEqual([[{ presetRect: area, presetIndex: -1 }]]));
  expect(dock.state).toMatchObject({
    view: 'controls',
    captureMode: 'area',
    failure: { message: 'The disk is full.' },
  });
});

test('with two displays the person picks the one to capture', async () => {
  const { dock, main } = openRecordingDock(
    { intent: 'capture' },
    { captureTake: taken, getDisplays: () => [display, { ...display, id: 2, x: 1600 }] },
  );
  // No display has been selected and there are two, so this opens the picker. With a single
  // display it would take the screenshot at once.
  await takeScreenshot(dock);
  expect(main.callsOf('openDisplaySelect')).toHaveLength(1);
  const bounds = { x: 1600, y: 0, width: 1600, height: 1000 };
  main.push('display-selected', { displayId: 2, bounds });
  // No wait is needed, because the handler reaches captureTake before its first await.
  expect(main.callsOf('captureTake')).toEqual([[{ mode: 'full-screen', rect: bounds, hideDesktopIcons: false }]]);
});

test.each([
  ['a shortcut', true, 'picker'],
  ['the controls', false, 'controls'],
])('an area selection of %s that is given up leads back', async (_case, areaCaptureShortcutPending, view) => {
  const { dock, main } = openRecordingDock({ intent: 'capture', captureMode: 'area', areaCaptureShortcutPending });
  main.push('area-rect-preview-updated', area);
  main.push('area-cancelled');
  expect(dock.state).toMatchObject({ view, captureMode: 'full-screen', areaCaptureShortcutPending: false });
  // The preview was remembered before the cancel, so giving up the selection doesn't lose the
  // rectangle.
  expect(dock.fields.rememberedAreaRect).toEqual(area);
  expect(main.callsOf('showDock')).toHaveLength(areaCaptureShortcutPending ? 0 : 1);
});

test.each([
  ['was in view', true],
  ['was hidden', false],
])('Escape reaches a picker, after which a dock that %s is so again', async (_case, dockOnScreen) => {
  const { dock, main } = openRecordingDock(
    { intent: 'capture', dockOnScreen },
    { getDisplays: () => [display, { ...display, id: 2, x: 1600 }] },
  );
  await takeScreenshot(dock);
  // Puts the dock out of view while the picker is open. What counts at the cancel is whether it
  // was visible before the picker opened, not this value.
  dock.update({ dockOnScreen: false });
  await Promise.resolve();
  expect(main.callsOf('watchDockEsc').at(-1)).toEqual([true]);
  main.push('display-selection-cancelled');
  await Promise.resolve();
  expect(main.callsOf('watchDockEsc').at(-1)).toEqual([false]);
  expect(main.callsOf('showDock')).toHaveLength(dockOnScreen ? 1 : 0);
});

test('Escape takes back one thing after another, and a command keeps a closing dock open', async () => {
  // Three things can be taken back here, and each press removes one: first the message, then the
  // window mode, then the dock itself.
  const { dock, main } = openRecordingDock({
    captureMode: 'window',
    failure: { title: '', message: '' },
    instant: false,
  });
  const press = () => main.push('dock:esc-fired');
  press();
  expect(dock.state).toMatchObject({ failure: null, captureMode: 'window' });
  press();
  expect(dock.state).toMatchObject({ captureMode: 'full-screen', dissolving: false });
  press();
  expect(dock.state.dissolving).toBe(true);
  dock.fields.closeSequence.cancel();
  // Gives the closing time to finish if cancel had not stopped it. The empty list then shows that
  // the dock was kept.
  await new Promise((resolve) => setTimeout(resolve, 250));
  expect(main.callsOf('minimizeDock')).toHaveLength(0);

  // Nothing is left to take back, so this press closes the dock for good. The single minimizeDock
  // call also proves that the cancelled closing never got that far.
  press();
  await vi.waitFor(() => expect(dock.state).toMatchObject({ view: 'picker', dissolving: false, instant: true }));
  expect(main.callsOf('minimizeDock')).toHaveLength(1);
});

test('Escape is taken from other applications only while the dock has a use for it', async () => {
  const { dock, main } = openRecordingDock();
  // The dock reports a change one microtask later, so this waits first and then reads the argument
  // of the latest call.
  const isWatched = async () => {
    await Promise.resolve();
    return main.callsOf('watchDockEsc').at(-1)![0];
  };
  expect(await isWatched()).toBe(true);
  dock.update({ view: 'recording' });
  expect(await isWatched()).toBe(false);
  dock.update({ view: 'picker' });
  expect(await isWatched()).toBe(true);
  dock.update({ dockOnScreen: false });
  expect(await isWatched()).toBe(false);
  // The dock is still out of view, but a pending area selection is reason enough to listen for
  // Escape.
  dock.update({ areaCaptureShortcutPending: true });
  expect(await isWatched()).toBe(true);
  // Simulates Escape after an editor has closed the area overlay.
  main.push('dock:esc-fired');
  // With the dock out of view, the pending shortcut was the one reason to listen, so the end of
  // the watch shows that Escape has cleared it.
  expect(await isWatched()).toBe(false);
});
