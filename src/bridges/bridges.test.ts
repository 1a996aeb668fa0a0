/*
 * Tests the bridge scripts from the page's side: each test opens a bridge in a simulated page,
 * calls its methods, and compares the messages that leave it or the callbacks that run. `sent`
 * collects outgoing messages, `answer` sets the reply to a request, and `push` plays a message
 * from the main process. Each call of `openPage` runs the script anew with its own listeners and
 * messages, so the tests share no page state.
 */
import { expect, test, vi } from 'vitest';
import { openPage } from './testing/open-page';

/**
 * Sorts the names, so that comparisons don't depend on the order in which a bridge adds its
 * members.
 */
const memberNames = (bridge: 'main' | 'auth' | 'permissions' | 'export') =>
  Object.keys(openPage(bridge).pageBridge).sort();

test('each window gets one global with the members of its bridge', () => {
  const main = new Set(memberNames('main'));
  const onMainToo = (name: string) => main.has(name);

  expect([...openPage('main').published.keys()]).toEqual(['pageBridge']);
  expect(memberNames('auth').every(onMainToo)).toBe(true);
  expect(memberNames('permissions').filter((name) => !onMainToo(name))).toEqual(['permissionsGetOnboardingEntry']);
  // This list is complete: a member that is added to the export bridge or removed from it must
  // change here too.
  expect(memberNames('export')).toEqual([
    'abortExportOutput',
    'consumePendingExportJob',
    'deleteFilePath',
    'finalizeExportOutput',
    'onExportJobCancel',
    'openExportOutput',
    'promoteFile',
    'reportExportJobUpdate',
    'writeExportOutput',
  ]);
});

test('a call becomes one message on its channel', () => {
  const { pageBridge, sent } = openPage('main');
  // The rows cover the rules for arguments: values in order, one record made of named fields, and
  // defaults for missing values. Only undefined counts as missing, so `authGetRuntimeConfig()`
  // sends false but `authGetRuntimeConfig(null)` sends null.
  const cases: [call: () => unknown, message: unknown[]][] = [
    [() => pageBridge.resizeDock(300, 200), ['resize-dock', 300, 200]],
    [
      () => pageBridge.dashboardRenameReceipt('r1', 'Demo'),
      ['dashboard:rename-receipt', { receiptId: 'r1', title: 'Demo' }],
    ],
    [
      () => pageBridge.completeShareTokenRefresh('n1', false),
      ['share:token-refresh-completed', { nudgeId: 'n1', succeeded: false }],
    ],
    [() => pageBridge.authGetRuntimeConfig(), ['auth:get-runtime-config', false]],
    [() => pageBridge.authGetRuntimeConfig(true), ['auth:get-runtime-config', true]],
    [() => pageBridge.authGetRuntimeConfig(null as never), ['auth:get-runtime-config', null]],
    [() => pageBridge.getDefaultProjectPath('Recording'), ['get-default-project-path', 'Recording', null]],
    // Passes a click event to a bridge method, as a button may do. The event can't be sent, so the method must drop it.
    [() => (pageBridge.minimizeDock as (event: unknown) => unknown)({ click: () => {} }), ['minimize-dock']],
  ];
  for (const [call, message] of cases) {
    // Needs no await: even a request is recorded in `sent` before the call returns. Without an
    // answer it resolves to undefined, so no rejection is left unhandled.
    call();
    expect(sent.pop()).toEqual(message);
  }
});

test('a failed request rejects with the words of its handler alone', async () => {
  const { pageBridge, answer } = openPage('main');
  // Two of these could trip the removal of Electron's prefix. "Error: twice" arrives as "Error:
  // Error: twice" and must lose just one "Error: ", while the empty message arrives as a bare
  // "Error" and must become empty again.
  for (const message of ['Authentication required.', 'Error: twice', '', 'two\nlines']) {
    answer('show-dock', () => {
      throw new Error(message);
    });
    await expect(pageBridge.showDock()).rejects.toEqual(new Error(message));
  }
});

test('a subscription hears payloads only, until it is removed', () => {
  const { pageBridge, push } = openPage('main');
  const first = vi.fn();
  const stopFirst = pageBridge.onAreaDrawingActive(first);
  // Subscribes the same function a second time. Each subscription wraps it in a listener of its
  // own, so both hear the message and each can be removed alone.
  pageBridge.onAreaDrawingActive(first);

  // The channel's method declares one parameter, so the second value must not reach the callback.
  push('area-drawing-active', true, 'unexpected');
  expect(first.mock.calls).toEqual([[true], [true]]);
  stopFirst();
  // Stopping twice must not remove the second subscription: two calls from the first message and
  // one from the next make three.
  stopFirst();
  push('area-drawing-active', false);
  expect(first).toHaveBeenCalledTimes(3);

  const command = vi.fn();
  pageBridge.onDockShortcutCommand(command);
  push('dock:shortcut-command', 'open-settings', { reveal: true });
  expect(command).toHaveBeenCalledWith('open-settings', { reveal: true });
});

test('a listener clear removes the listeners of its channels, whoever added them', () => {
  const { pageBridge, push } = openPage('main');
  const heard = vi.fn();
  pageBridge.onAreaRectUpdated(heard);
  pageBridge.onAreaCancelled(heard);
  pageBridge.onAreaGrid(heard);
  // Three listeners and three messages lead to one call, so the clear must empty two of these
  // channels and leave the third alone.
  pageBridge.removeAreaListeners();
  for (const channel of ['area-rect-updated', 'area-cancelled', 'area-grid']) push(channel, true);
  expect(heard).toHaveBeenCalledTimes(1);
});

test('a capture editor reports whether it wrote what was pending', async () => {
  // Throws before any promise exists, unlike the rejected promise below. The bridge must report
  // both kinds of failure.
  const fails = (reason: unknown) => () => {
    throw reason;
  };
  for (const [callback, outcome] of [
    [async () => 'ignored', { ok: true }],
    [fails(new Error('disk full')), { ok: false, error: 'disk full' }],
    [() => Promise.reject('plain text'), { ok: false, error: 'plain text' }],
  ] as const) {
    const { pageBridge, push, sent } = openPage('main');
    pageBridge.onCaptureEditorFlushRequest(callback);
    push('capture-editor:flush-request', 't1');
    // Waits, because the bridge sends the outcome only after it has awaited the callback.
    await vi.waitFor(() => expect(sent).toEqual([['capture-editor:flush-complete', { token: 't1', ...outcome }]]));
  }
});

test('an editor acknowledges a close request before it decides', async () => {
  for (const [decide, decision] of [
    [async () => false, { confirmed: false }],
    [() => undefined, { confirmed: undefined }],
    [() => Promise.reject(new Error('no dialog')), { confirmed: true, error: 'no dialog' }],
  ] as const) {
    const { pageBridge, push, sent } = openPage('main');
    const sentBeforeDecision: unknown[][] = [];
    pageBridge.onEditorCloseRequest(() => {
      // Copies what was sent by the time the callback starts; this must be the acknowledgement and
      // nothing else.
      sentBeforeDecision.push(...sent);
      return decide();
    });
    push('editor:close-request', 't2');
    // The strict comparison tells `confirmed: undefined` from a missing field, which `toEqual`
    // would treat as the same. A callback that fails counts as consent to close.
    await vi.waitFor(() => expect(sent[1]).toStrictEqual(['editor:close-decision', { token: 't2', ...decision }]));
    expect(sentBeforeDecision).toEqual([['editor:close-request-received', { token: 't2' }]]);
  }
});

test('the camera preview says that it is ready once it listens', () => {
  const { pageBridge, push, sent } = openPage('main');
  const devices: (string | null)[] = [];
  // Answers within the send itself, as early as a reply could come. If the bridge sent its message
  // before it added the listener, the push would reach nobody and `devices` would stay empty.
  sent.push = (message) => {
    if (message[0] === 'camera-preview-ready') push('camera-preview-device', 'camera-1');
    return 0;
  };
  pageBridge.onCameraPreviewDevice((deviceId) => devices.push(deviceId));
  expect(devices).toEqual(['camera-1']);
});

test('a window is found among the capture sources by its number', async () => {
  const { pageBridge, answer } = openPage('main');
  const find = (sourceIds: unknown) => {
    answer('get-window-source-ids', () => sourceIds);
    return pageBridge.findWindowSourceId(12);
  };
  // "window:123:0" begins with "window:12" but not with "window:12:", so it must not match. The id
  // with a suffix wins although the bare one comes earlier in the list.
  expect(await find(['window:123:0', 'window:12', 'window:12:0'])).toBe('window:12:0');
  expect(await find(['window:123:0', 'window:12'])).toBe('window:12');
  expect(await find(['window:123:0'])).toBeNull();
  // Searching an undefined answer throws inside the method, which turns the error into null.
  expect(await find(undefined)).toBeNull();
});

test('only a file on disk has a path', () => {
  const { pageBridge } = openPage('main');
  expect(pageBridge.getPathForFile({ path: '/tmp/a.mov' })).toBe('/tmp/a.mov');
  // An empty path and a file for which the lookup throws, as in the next line, must both give
  // null.
  expect(pageBridge.getPathForFile({ path: '' })).toBeNull();
  expect(pageBridge.getPathForFile({})).toBeNull();
});
