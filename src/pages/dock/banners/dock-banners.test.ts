/*
 * Checks when the dock's update and recovery notices appear, yield to each other and go away.
 * Tests of incoming events start the real `followBanners` on a fake page bridge, then drive it
 * with pushed statuses, fake timers and changes to the dock's state. The precedence table needs no
 * bridge, because the two visibility functions read nothing but the state.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { RecoverySummary } from '#contracts/editing/editor-launch';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import type { DockState } from '../dock-state';
import { createTestDock } from '../testing/create-test-dock';
import { continueEditing, followBanners, isRecoveryPromptShown, isUpdateNoticeShown } from './dock-banners';

const recoverySummary: RecoverySummary = {
  sessionId: 'lost',
  kind: 'recording',
  title: 'Walk',
  crashedAtIso: '',
  expiresAtIso: '',
  isWaiting: false,
};

/**
 * By default the bridge reports one notice, that of an installed update. Entries in `answers`
 * replace these defaults.
 */
function followEvents(answers: BridgeAnswers = {}) {
  const main = installFakePageBridge({
    getAppUpdateStatus: () => ({ state: 'updated', version: '2.0.0', showUpdateNotes: true }),
    getEditorRecoveryStatus: () => null,
    getCrashReportStatus: () => ({ available: false }),
    ...answers,
  });
  const dock = createTestDock({ view: 'controls' });
  followBanners(dock);
  return { main, dock };
}

afterEach(() => void vi.useRealTimers());

test('the notice of an installed update goes 15 seconds after it came into view', async () => {
  vi.useFakeTimers();
  const { main, dock } = followEvents();
  // Time that passes off screen must not use up the notice's 15 seconds.
  dock.update({ dockOnScreen: false });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(dock.state.updateBanner).toBe('updated');
  dock.update({ dockOnScreen: true });
  // One millisecond short of the limit the notice is still there, and the next step of 1 ms
  // completes 15,000.
  await vi.advanceTimersByTimeAsync(14_999);
  expect(isUpdateNoticeShown(dock.state)).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  expect(dock.state.updateBanner).toBeNull();

  // An installed update without notes to show maps to no banner at all.
  main.push('app:update-status', { state: 'updated', version: '2.0.0', showUpdateNotes: false });
  expect(dock.state.updateBanner).toBeNull();
  // Only the "updated" notice has a time limit, so this one outlasts a whole minute.
  main.push('app:update-status', { state: 'restart-required', version: '2.0.1' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(dock.state.updateBanner).toBe('restart-required');
});

// Each row changes a state in which both notices are due. The picker view separates them: it rules
// out the update notice but not the recovery prompt.
test.each<{ when: Partial<DockState>; shown: 'recovery' | 'update' | 'nothing' }>([
  { when: {}, shown: 'recovery' },
  { when: { recoverySummary: null }, shown: 'update' },
  { when: { view: 'picker' }, shown: 'recovery' },
  { when: { recoverySummary: null, view: 'picker' }, shown: 'nothing' },
  { when: { areaDrawingActive: true }, shown: 'nothing' },
  { when: { settingsOpen: true }, shown: 'nothing' },
  { when: { view: 'recording' }, shown: 'nothing' },
  { when: { dockState: 'recording' }, shown: 'nothing' },
])('with both notices and $when, the dock shows $shown', ({ when, shown }) => {
  const { state } = createTestDock({ view: 'controls', updateBanner: 'restart-required', recoverySummary, ...when });
  expect(isRecoveryPromptShown(state)).toBe(shown === 'recovery');
  expect(isUpdateNoticeShown(state)).toBe(shown === 'update');
});

test('lost work that could not be opened is offered again', async () => {
  const { main, dock } = followEvents({
    getEditorRecoveryStatus: () => recoverySummary,
    continueEditorRecovery: () => false,
  });
  await vi.waitFor(() => expect(dock.state.recoverySummary).toEqual(recoverySummary));
  // Not awaited yet, since the offer has to be gone before the main process answers.
  const reopened = continueEditing(dock);
  expect(dock.state.recoverySummary).toBeNull();
  await reopened;
  expect(dock.state.recoverySummary).toEqual(recoverySummary);
  // The offer came back by asking for the status again, not by a second attempt to reopen.
  expect(main.callsOf('continueEditorRecovery')).toEqual([['lost']]);
});
