/*
 * Runs dock commands in a browser against a fake bridge and checks two things: which functions of
 * the main process the page calls, in which order, and what state the dock ends up in. `openDock`
 * installs the bridge, creates a dock and returns helpers to send commands and list the calls. A
 * test replaces single answers to simulate several displays, a refusal or a failed capture. The
 * test that really starts a recording uses `openRecordingDock` instead.
 */
import { expect, test, vi } from 'vitest';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { handleDockShortcutCommand } from './dock-commands';
import type { DockState } from './dock-state';
import { createTestDock } from './testing/create-test-dock';
import { openRecordingDock } from './testing/open-recording-dock';

const done = () => {};
/**
 * Answers for the calls that move the dock or its overlays, so that a test has to supply only
 * those it cares about.
 */
const overlays: BridgeAnswers = {
  beginCaptureAreaSelection: done,
  closeAreaOverlay: done,
  dockShortcutRendered: done,
  hideAreaOverlay: done,
  hideDisplaySelect: done,
  hideWindowSelect: done,
  minimizeDock: done,
  openAreaOverlay: done,
  openDisplaySelect: done,
  openWindowSelect: done,
  showDock: done,
};
const display: DisplayInfo = {
  ...{ id: 1, x: 0, y: 0, width: 1600, height: 1000, scaleFactor: 1 },
  ...{ internal: true, primary: true, label: 'Built-in Display' },
};
const area = { x: 10, y: 20, width: 300, height: 200 };

/**
 * `answers` is spread last and so replaces both the overlay answers and the single display.
 */
function openDock(state?: Partial<DockState>, answers: BridgeAnswers = {}) {
  const main = installFakePageBridge({ ...overlays, getDisplays: () => [display], ...answers });
  const dock = createTestDock(state);
  return {
    dock,
    main,
    /** Names of the functions that the page has called in the main process, in order. */
    asked: () => main.calls.map(({ member }) => member),
    send: (command: DockShortcutCommand, reveal = false) => handleDockShortcutCommand(dock, command, { reveal }),
  };
}

test('a transparent dock draws the new view before it asks to be seen, and enters after that', async () => {
  const log: string[] = [];
  const { dock, send } = openDock(
    { view: 'picker' },
    {
      // "Entering" is the opposite of `revealPending`: the bar may appear only once that flag is
      // cleared.
      dockShortcutRendered: () => void log.push(`seen with ${dock.state.view}, entering: ${!dock.state.revealPending}`),
      hideAreaOverlay: () => void log.push(`after that, entering: ${!dock.state.revealPending}`),
    },
  );
  // Requested before the command is sent, so this callback runs ahead of a frame that the command
  // requests. If the dock reported its view without waiting for a frame, 'first frame' wouldn't be
  // the first entry.
  requestAnimationFrame(() => log.push('first frame'));
  await send('show-capture-dock', true);
  expect(log).toEqual(['first frame', 'seen with controls, entering: false', 'after that, entering: true']);
  expect(dock.state.intent).toBe('capture');
});

test('a dock whose view nobody acknowledges is shown all the same', async () => {
  const refuse = () => Promise.reject(new Error('no'));
  // The acknowledgement is rejected, which leaves `showDock` as the way to make the dock visible.
  const { dock, asked, send } = openDock({}, { dockShortcutRendered: refuse });
  await send('show-mode-picker', true);
  expect(asked()).toContain('showDock');
  expect(dock.state.revealPending).toBe(false);
});

test('of two commands in a row, only the second opens its overlay', async () => {
  const { dock, main, asked, send } = openDock();
  // The two targets differ, so the overlay that opens tells which of the commands got through.
  dock.fields.lastRecordTarget = 'area';
  dock.fields.lastCaptureTarget = 'window';
  // Both commands start before either can finish. The second one begins a new run while the first
  // is waiting, so the first finds that it is no longer current.
  await Promise.all([send('show-recording-dock', true), send('show-capture-dock', true)]);
  expect(asked()).not.toContain('openAreaOverlay');
  expect(main.callsOf('openWindowSelect')).toEqual([[{ intent: 'capture' }]]);
});

test('a command that opens nothing leaves no invisible dock behind', async () => {
  const { dock, send } = openDock({ view: 'controls' });
  // The second command cancels the reveal of the first and then returns without one of its own.
  // Only the reset of `revealPending` at the start of each accepted command keeps the bar from
  // staying invisible.
  await Promise.all([send('show-recording-dock', true), send('area-preset-3')]);
  expect(dock.state.revealPending).toBe(false);
});

test.each<{ when: Partial<DockState>; command: DockShortcutCommand }>([
  { when: { countdownActive: true }, command: 'area-preset-1' },
  { when: { countdown: 3 }, command: 'show-mode-picker' },
  { when: { countdown: 3 }, command: 'open-settings' },
  { when: { dockState: 'recording' }, command: 'capture-area-select' },
  { when: { dockState: 'paused' }, command: 'show-mode-picker' },
  { when: { pendingRecordingBar: true }, command: 'record-display' },
])('during $when, "$command" does nothing but bring the dock back', async ({ when, command }) => {
  const { dock, asked, send } = openDock({ view: 'controls', ...when });
  // Stores an area, so that 'area-preset-1' would have something to select if it weren't held
  // back.
  dock.update({ areaPresets: [area] });
  await send(command, true);
  // Sends the command without `reveal`, as after the main process has hidden the dock.
  await send(command, false);
  // Compares the whole list of calls: the first command acknowledges the reveal, the second asks
  // for the dock directly, and an overlay opened by either would fail the test.
  expect(asked()).toEqual(['dockShortcutRendered', 'showDock']);
  expect(dock.state).toMatchObject({ ...when, view: 'controls' });
});

test('a preset is selected for whatever the controls are for, and no waiting area shortcut takes it', async () => {
  const { dock, main, asked, send } = openDock({
    view: 'controls',
    intent: 'capture',
    areaCaptureShortcutPending: true,
  });
  dock.update({ areaPresets: [area, { ...area, x: 50 }] });
  await send('area-preset-2');
  // Slot 2 is the second stored area, with an `x` of 50, and the overlay receives its index
  // counted from zero, which is 1.
  expect(main.callsOf('openAreaOverlay')).toEqual([[{ presetRect: { ...area, x: 50 }, presetIndex: 1 }]]);
  expect(dock.state).toMatchObject({ intent: 'capture', captureMode: 'area', areaCaptureShortcutPending: false });

  // Neither command may call the main process: slot 3 holds no area, and slot 1 holds one but the
  // picker is open instead of the controls.
  const before = asked().length;
  await send('area-preset-3');
  dock.update({ view: 'picker' });
  await send('area-preset-1');
  expect(asked()).toHaveLength(before);
});

test.each<DockShortcutCommand>(['capture-area-select', 'capture-display'])(
  'a command ends the selection of "%s" at once, though a hidden dock draws nothing',
  async (first) => {
    // Two displays are needed for 'capture-display' to leave a picker open. A single one would be
    // captured at once.
    const { asked, send } = openDock({}, { getDisplays: () => [display, { ...display, id: 2 }] });
    await send(first);
    const before = asked().length;
    // Never calls back, like the frames of a hidden window. The command is therefore not awaited
    // below, and the calls must already have been made when `send` returns.
    vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0);
    void send('show-recording-dock', true);
    expect(asked().slice(before)).toEqual(['hideAreaOverlay', 'hideWindowSelect', 'hideDisplaySelect']);
    vi.restoreAllMocks();
  },
);

test('the status menu records the only display at once, under the person’s eyes, and lets the person pick one of several', async () => {
  const { dock, main } = openRecordingDock({ view: 'picker', selectedMicId: 'mic' });
  // Lies directly to the right of the first display, which is 1600 wide.
  const second = { ...display, id: 2, x: 1600 };
  main.answers.getDisplays = () => [display, second];
  await handleDockShortcutCommand(dock, 'record-display', { reveal: false });
  expect(main.callsOf('openDisplaySelect')).toHaveLength(1);
  expect(main.callsOf('sckStart')).toHaveLength(0);

  main.answers.getDisplays = () => [display];
  await handleDockShortcutCommand(dock, 'record-display', { reveal: false });
  expect(main.callsOf('sckStart')).toEqual([
    [{ type: 'display', displayId: 1, fps: 60, resolution: '1080p', microphoneDeviceId: 'mic' }],
  ]);
  // Counts the calls of both commands together.
  expect(main.callsOf('showDock')).toHaveLength(1);
});

test.each<DockShortcutCommand>(['open-picker-dock', 'record-window', 'capture-area-select'])(
  '"%s" takes the place of an open display picker',
  async (command) => {
    const { dock, asked, send } = openDock({}, { getDisplays: () => [display, { ...display, id: 2 }] });
    await send('capture-display');
    expect(dock.state.sourcePickerOpen).toBe(true);
    await send(command);
    // Looks for the last call that hides the picker, because an earlier one may precede its
    // opening.
    expect(asked().lastIndexOf('hideDisplaySelect')).toBeGreaterThan(asked().indexOf('openDisplaySelect'));
    // 'record-window' opens a picker of its own, so the flag is set again. The other two commands
    // leave it cleared.
    expect(dock.state.sourcePickerOpen).toBe(command === 'record-window');
  },
);

test('a person is told why nothing was captured', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { dock, send } = openDock(
    {},
    {
      // The two failures arrive in different ways, one as an answer with `ok: false` and the other
      // as a rejection. Both must end up in `failure`.
      captureTake: () => ({ ok: false, error: 'The disk is full.' }),
      beginCaptureAreaSelection: () => Promise.reject(new Error('')),
    },
  );
  await send('capture-display');
  expect(dock.state.failure?.message).toBe('The disk is full.');
  await send('capture-area-select');
  expect(dock.state).toMatchObject({
    failure: { title: "Couldn't take the screenshot", message: 'Area capture could not start.' },
    areaCaptureShortcutPending: false,
  });
  log.mockRestore();
});
