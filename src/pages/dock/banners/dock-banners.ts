/*
 * Feeds the main process's update, recovery and crash report statuses into the dock's state, and
 * decides from that state which banner may be seen. `followBanners` starts the subscriptions, and
 * the visibility functions are pure checks on the result. Answers to a banner change the state
 * first and call the main process afterwards, so a banner disappears without waiting for a reply.
 */
import type { AppUpdateStatus } from '#contracts/application/app-update';
import { followEvents } from '#page-services/follow-events';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import type { DockState } from '../dock-state';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';

/** Time in milliseconds for which the "App updated" notice is visible. */
const UPDATED_MS = 15_000;

/**
 * Any other status gives null, which also removes a banner that an earlier status has set.
 */
function bannerOf(status: AppUpdateStatus): DockState['updateBanner'] {
  if (status.state === 'restart-required') return 'restart-required';
  return status.state === 'updated' && status.showUpdateNotes ? 'updated' : null;
}

/**
 * Conditions common to both notices: an idle dock on screen, with no dialog open and no area being
 * drawn.
 */
const hasRoomForBanner = (state: Readonly<DockState>) =>
  state.dockOnScreen &&
  state.dockState === 'idle' &&
  !state.settingsOpen &&
  !state.accountOpen &&
  !state.areaDrawingActive;

/** Whether to show the notice of an update. An offer to recover lost work takes precedence. */
export const isUpdateNoticeShown = (state: Readonly<DockState>): boolean =>
  state.updateBanner !== null && state.recoverySummary === null && state.view === 'controls' && hasRoomForBanner(state);

/**
 * Unlike the update notice, this one also appears over the picker, as lost work matters there too.
 */
export const isRecoveryPromptShown = (state: Readonly<DockState>): boolean =>
  state.recoverySummary !== null && state.view !== 'recording' && hasRoomForBanner(state);

/**
 * Returns one stop function for each subscription, and the caller has to call them all.
 */
export function followBanners(dock: Dock): (() => void)[] {
  const bridge = offeredBridge();
  return [
    followEvents(bridge.getAppUpdateStatus, bridge.onAppUpdateStatusChange, (status) =>
      dock.update({ updateBanner: bannerOf(status) }),
    ),
    followEvents(bridge.getEditorRecoveryStatus, bridge.onEditorRecoveryStatusChange, (recoverySummary) =>
      dock.update({ recoverySummary }),
    ),
    followEvents(bridge.getCrashReportStatus, bridge.onCrashReportStatusChange, ({ available }) =>
      dock.update({ crashReportAvailable: available }),
    ),
    dock.watch(
      ({ updateBanner, dockOnScreen }) => [updateBanner === 'updated' && dockOnScreen],
      (isInView) => {
        // The time starts when the notice is both set and on screen, so a hidden dock doesn't
        // spend it.
        if (!isInView) return;
        const end = setTimeout(() => dismissUpdateNotice(dock), UPDATED_MS);
        // Cancels the timer, so that an old one can't remove a later notice early.
        return () => clearTimeout(end);
      },
    ),
  ];
}

export const dismissUpdateNotice = (dock: Dock): void => dock.update({ updateBanner: null });

/** Returns the recovery session that is on offer, and withdraws the offer. */
function takeRecoverySession(dock: Dock): string | undefined {
  // Must be read before the update below, which clears the summary that holds it.
  const sessionId = dock.state.recoverySummary?.sessionId;
  dock.update({ recoverySummary: null });
  return sessionId;
}

/** Reopens an editor that has crashed. If this fails, the offer is shown again. */
export async function continueEditing(dock: Dock): Promise<void> {
  const sessionId = takeRecoverySession(dock);
  if (!sessionId) return;
  const bridge = getPageBridge();
  // A rejected call counts as a failure, the same as an answer of false.
  const isReopened = await bridge.continueEditorRecovery(sessionId).catch(() => false);
  // Asks for the current status instead of restoring the old summary, which may be out of date by
  // now. If this fails too, no offer is shown.
  if (!isReopened) dock.update({ recoverySummary: await bridge.getEditorRecoveryStatus().catch(() => null) });
}

export function discardRecovery(dock: Dock): void {
  // A second call finds no session, and so discards nothing.
  const sessionId = takeRecoverySession(dock);
  if (sessionId) void quietly(getPageBridge().discardEditorRecovery(sessionId));
}

export function dismissCrashReport(dock: Dock): void {
  dock.update({ crashReportAvailable: false });
  void quietly(getPageBridge().dismissCrashReport());
}
