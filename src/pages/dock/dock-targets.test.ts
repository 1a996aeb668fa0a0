/*
 * Checks which overlay opens when a target or intent is chosen, and which area it offers. Each
 * test gets its own fake bridge and a new dock in the controls view, then compares the recorded
 * bridge calls with the dock's state.
 */
import { expect, test } from 'vitest';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { selectCaptureTarget, selectIntent, selectRecordTarget } from './dock-targets';
import { markAreaActionSucceeded, rememberAreaRect } from './remembered-area';
import { createTestDock } from './testing/create-test-dock';

const done = () => {};
const area = { displayId: 2, x: 10, y: 20, width: 300, height: 200 };

function openDock() {
  const main = installFakePageBridge({
    hideAreaOverlay: done,
    hideDisplaySelect: done,
    hideWindowSelect: done,
    openAreaOverlay: done,
    openWindowSelect: done,
    showDock: done,
  });
  return { main, dock: createTestDock({ view: 'controls' }) };
}

test('the area target begins with the last area, whatever its age, and with none for a person who wants none kept', async () => {
  const { main, dock } = openDock();
  await selectRecordTarget(dock, 'area');
  expect(main.callsOf('openAreaOverlay')).toEqual([[]]);

  rememberAreaRect(dock, area);
  await selectCaptureTarget(dock, 'area');
  expect(main.callsOf('openAreaOverlay')[1]).toEqual([{ presetRect: area, presetIndex: -1 }]);
  expect(dock.state).toMatchObject({ intent: 'capture', captureMode: 'area' });
  expect(dock.fields).toMatchObject({ lastRecordTarget: 'area', lastCaptureTarget: 'area' });

  // With this preference off, the remembered area is passed over and `openSelection` falls through
  // to `askForArea`, which passes no arguments.
  dock.update({ appPreferences: { ...DEFAULT_APP_PREFERENCES, preserveLatestAreaSelection: false } });
  await selectCaptureTarget(dock, 'area');
  expect(main.callsOf('openAreaOverlay')[2]).toEqual([]);
});

test('a person who changes their mind sees only the last target’s overlay', async () => {
  const { main, dock } = openDock();
  // All three calls start before the first one has finished hiding the overlays. Each begins
  // `restoreAreaSequence` again, so the first two are outdated after `hideSelections` and return
  // without opening anything. The third is current, but a full screen needs no overlay.
  await Promise.all([
    selectRecordTarget(dock, 'area'),
    selectRecordTarget(dock, 'window'),
    selectRecordTarget(dock, 'full-screen'),
  ]);
  expect(main.callsOf('openAreaOverlay')).toEqual([]);
  expect(main.callsOf('openWindowSelect')).toEqual([]);
  expect(dock.state.captureMode).toBe('full-screen');
});

test('the mode picker offers the area that has just served', async () => {
  const { main, dock } = openDock();
  rememberAreaRect(dock, area);
  await selectIntent(dock, 'record');
  expect(dock.state).toMatchObject({ view: 'controls', captureMode: 'full-screen' });
  // Remembering the area wasn't enough for `selectIntent`, which wants a recently used one. This
  // call marks it as used.
  markAreaActionSucceeded(dock, area);
  await selectIntent(dock, 'capture');
  expect(dock.state).toMatchObject({ view: 'controls', intent: 'capture', captureMode: 'area' });
  expect(main.callsOf('openAreaOverlay')).toHaveLength(1);
});
