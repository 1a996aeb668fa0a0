/*
 * Drives the application through one long session while the system's permissions change around it,
 * and checks what the person is asked to do each time. The stages build on one another: a denied
 * screen recording, a window that lists missing permissions, the takeover of the screenshot
 * shortcuts, and a relaunch. `desktop` plays the system, where permissions are set and dialogs
 * answered, while `dock` and `onboarding` send the requests of their pages. After the relaunch,
 * only handles that come from `again` are used.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { writeSetting } from '../../stand-ins/tools/settings';
import { scenario } from '../support/scenario';

await scenario('permissions', async (machine) => {
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();

  await desktop.click({ x: 20, y: 100 });
  await dock.click({ role: 'button', name: 'Record' });
  // Blocks screen recording in the system's settings, while the running application still sees the old permission.
  await desktop.setPermissions({ screen: 'denied', staleScreen: 'granted' });
  const warning = desktop.expectDialog();
  // Isn't awaited yet, because the answer depends on the choice in the dialog. Awaiting it here
  // would stall the test before anything could be chosen.
  const mayRecord = dock.request('ensureScreenRecordingAccess');
  await (await warning).choose('Open System Settings');
  assert.equal(await mayRecord, false);
  assert.match(desktop.state.openedAddresses.at(-1) ?? '', /Privacy_ScreenCapture$/);

  // Revokes permissions in the system's settings. Opening the application again must show what is missing.
  await desktop.setPermissions({
    staleScreen: null,
    microphone: 'not-determined',
    camera: 'restricted',
    accessibility: false,
  });
  await desktop.call('openFile', path.join(machine.home, 'Walk.lumarek'));
  const onboarding = await lumarek.window('/permissions');
  await onboarding.waitUntilShown();
  // The system's values arrive translated: a `restricted` camera counts as `denied`, and
  // accessibility that is `false` as `not-determined`.
  assert.deepEqual(await onboarding.request('permissionsGetStatus'), {
    screenRecording: 'denied',
    accessibility: 'not-determined',
    microphone: 'not-determined',
    camera: 'denied',
  });
  machine.keep('missing.png', await lumarek.picture());
  // A denied camera leads to the system's settings, while the undecided microphone below still
  // gets a dialog.
  await onboarding.request('permissionsRequest', 'camera');
  assert.match(desktop.state.openedAddresses.at(-1) ?? '', /Privacy_Camera$/);
  const question = desktop.expectDialog();
  const answered = onboarding.request('permissionsRequest', 'microphone');
  await (await question).choose('Allow');
  assert.equal((await answered).microphone, 'granted');

  // The person switches off the system's screenshot shortcuts and uses their keys for Lumarek.
  const blocked = ['Command+Shift+3', 'Command+Shift+4', 'Command+Shift+5'];
  assert.deepEqual(await onboarding.request('permissionsBeginShortcutOnboarding'), { blocked });
  assert.deepEqual(await onboarding.request('permissionsCompleteShortcutOnboarding'), { ok: false, blocked });
  const commandKeys = desktop.state.shortcuts.filter((keys) => keys !== 'Escape');
  assert.deepEqual(commandKeys, [], 'No command has its keys while the onboarding is open.');
  const off = { enabled: false };
  writeSetting(machine.system, 'com.apple.symbolichotkeys', 'AppleSymbolicHotKeys', { 28: off, 30: off, 184: off });
  // The request that was refused above must succeed now, so the application can't rely on its
  // earlier answer.
  assert.equal((await onboarding.request('permissionsCompleteShortcutOnboarding')).ok, true);

  // Grants the permissions again, but only newly started programs notice that they may record the screen.
  await desktop.setPermissions({ screen: 'granted', staleScreen: 'denied', camera: 'granted', accessibility: true });
  await until('the restart to be offered', async () => {
    const { restartPending } = await onboarding.request('permissionsGetRestartState');
    return restartPending || undefined;
  });
  // Continuing is refused although the system has granted screen recording, because the running
  // application still sees the stale denial.
  assert.equal((await onboarding.request('permissionsContinue')).ok, false);
  // The relaunch may end the application before it answers. The empty handler keeps that from
  // becoming an unhandled rejection.
  onboarding.request('permissionsRelaunch').catch(() => {});
  const again = await lumarek.restarted();
  const newDock = await again.window('/dock');
  await newDock.waitUntilShown();
  machine.keep('restarted.png', await again.picture());
  assert.deepEqual(await newDock.request('getGlobalShortcutStatus'), { style: 'command', blocked: [] });
  // These keys were among the blocked ones before, and must now open the area selection.
  await again.desktop.pressShortcut('Command+Shift+4');
  await (await again.window('/area-select')).waitUntilShown();
});
