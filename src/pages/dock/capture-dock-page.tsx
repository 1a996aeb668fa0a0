/*
 * Renders the dock from its state: one banner at most, then the bar, then dialogs and notices. The
 * state decides which banner wins, and that choice also drives the measuring of the visible area,
 * which is reported to the main process. Handlers don't keep any state here but change the dock
 * through `dock.update` or the banner functions, and the page follows. Two effects move the
 * keyboard focus, one for the controls and one for a running recording.
 */
import { lazy, Suspense, useEffect, useRef } from 'react';
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { useGlobalShortcutConflict } from '#page-services/preferences/use-global-shortcut-conflict';
import { openExternalLink, UPDATE_NOTES_URL } from '#page-services/window/external-links';
import { RecordCaptureDockShell } from '#shared/dock-bar/record-capture-dock-shell.tsx';
import {
  continueEditing,
  discardRecovery,
  dismissUpdateNotice,
  isRecoveryPromptShown,
  isUpdateNoticeShown,
} from './banners/dock-banners';
import { RecordingBanner } from './banners/recording-banner';
import { RecoveryPrompt } from './banners/recovery-prompt';
import { UpdateNotice } from './banners/update-notice';
import { useBannerPause } from './banners/use-banner-pause';
import { barPropertiesOf } from './bar-properties';
import styles from './capture-dock-page.module.css';
import { reportDockBounds } from './dock-bounds';
import { isDialogOpen, isNoticeAboveBar } from './dock-modals';
import { DockNotice } from './dock-notice';
import { type Dock, useDockState } from './dock-store';
import { quietly } from './quietly';
import { warmSelectedCamera } from './recording/media/camera';

// Loads the dialogs when they are needed, so that the dock itself appears sooner.
const SettingsModal = lazy(async () => ({
  default: (await import('#shared/settings/settings-modal.tsx')).SettingsModal,
}));
/**
 * Wraps the named export as `default`, because React's `lazy` accepts only modules with a default
 * export.
 */
const AccountModal = lazy(async () => ({ default: (await import('#shared/account/account-modal.tsx')).AccountModal }));

const ABOVE_THE_BAR = { placement: 'dock', dockBottomOffset: 72, closeOnOutsideClick: true } as const;

/** Content of the dock's window: the bar at the bottom, banners above it and dialogs in front. */
export function CaptureDockPage({ dock }: { dock: Dock }) {
  const state = useDockState(dock);
  const bar = useRef<HTMLDivElement>(null);
  const mainButton = useRef<HTMLButtonElement>(null);
  const moreButton = useRef<HTMLButtonElement>(null);
  // One ref is enough for all kinds of banners, since only one is rendered at a time. It is null
  // while there is none.
  const banner = useRef<HTMLElement>(null);
  const globalShortcutBlocked = useGlobalShortcutConflict();
  useEffect(() => dock.update({ globalShortcutBlocked }), [dock, globalShortcutBlocked]);

  const { recordingNotice, isDrawing } = state;
  // Decides where a recording notice appears: as a banner if true, as a `DockNotice` at the end of
  // the page if false. While the user is drawing, a notice meant for the banner appears in neither
  // place but stays in the state.
  const isAboveBar = isNoticeAboveBar(state);
  // The order is the priority: a recording notice hides a recovery prompt, which hides an update
  // notice. With only `updateBanner: 'updated'` to show, the result is 'updated'; with nothing to
  // show, it is falsy.
  const shownBanner =
    // Hides the banner while the user is drawing, because the colour palette takes its place.
    (isAboveBar && !isDrawing && 'recording') ||
    (isRecoveryPromptShown(state) && 'recovery') ||
    (isUpdateNoticeShown(state) && state.updateBanner);
  // Identifies the banner's content and not just its kind. A recovery prompt goes by its session,
  // so that a prompt for another session gets a new element through `key` and is measured again.
  const bannerId = (shownBanner === 'recovery' && state.recoverySummary!.sessionId) || shownBanner || null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each banner is another element
  useEffect(() => {
    if (!hasPageBridge()) return;
    // The refs are already set here, because React runs effects after it has attached the
    // elements. The returned function ends the observation of the old banner before the next one
    // is observed.
    return reportDockBounds(bar.current!, banner.current ? [banner.current] : []);
  }, [bannerId]);
  const bannerPlace = { ref: banner, inert: useBannerPause(bannerId) };

  const { dockOnScreen, view } = state;
  // Reads `dock.state` for the dialogs instead of depending on them. The focus thus moves when the
  // dock appears or the view changes, but not merely because a dialog has closed.
  useEffect(() => {
    // Focuses the main button. Otherwise Enter would press the last used button, such as "Close".
    if (dockOnScreen && view === 'controls' && !isDialogOpen(dock.state)) mainButton.current!.focus();
  }, [dock, dockOnScreen, view]);

  // A request for the focus waits while the recording bar is still pending or the recording is
  // stopping, and takes effect once both flags are cleared.
  const hasKeyboardFocus = state.barHasKeyboardFocus && !state.pendingRecordingBar && !state.stopping;
  useEffect(() => {
    // Focuses "More controls" and not "Stop recording", so that a key press by mistake doesn't end the recording.
    if (hasKeyboardFocus) moreButton.current!.focus();
  }, [hasKeyboardFocus]);

  // Puts the bar into the 'behind' state, unless an area is being drawn, which takes precedence.
  const isModalOpen = state.settingsOpen || state.accountOpen;
  // Runs as soon as the pointer enters the bar, the recovery prompt or the update notice, and so
  // before a click there.
  const warmCamera = () => warmSelectedCamera(dock);
  const closeNotice = () => dock.update({ recordingNotice: null });
  // `Suspense` encloses only the dialogs and has no fallback. While the code of a dialog loads,
  // the bar and the banners stay visible and nothing takes the dialog's place.
  return (
    <div className={styles.layer}>
      {shownBanner === 'recording' && (
        <RecordingBanner {...bannerPlace} notice={recordingNotice!} onClose={closeNotice} />
      )}
      {shownBanner === 'recovery' && (
        <RecoveryPrompt
          key={bannerId}
          {...bannerPlace}
          isWaiting={state.recoverySummary!.isWaiting}
          onPointerEnter={warmCamera}
          onContinue={() => continueEditing(dock)}
          onDiscard={() => discardRecovery(dock)}
        />
      )}
      {(shownBanner === 'restart-required' || shownBanner === 'updated') && (
        <UpdateNotice
          {...bannerPlace}
          state={shownBanner}
          onPointerEnter={warmCamera}
          onRestart={() => quietly(offeredBridge().restartToInstallAppUpdate?.())}
          onDismiss={() => dismissUpdateNotice(dock)}
          onSeeChanges={() => openExternalLink(UPDATE_NOTES_URL)}
        />
      )}
      {/* The bar comes after the banners, because its menus and tooltips must cover them. */}
      <div
        className={styles.stage}
        data-state={state.areaDrawingActive ? 'drawing' : isModalOpen ? 'behind' : undefined}
      >
        <div
          ref={bar}
          className={styles.holder}
          data-reveal-pending={state.revealPending ? '' : undefined}
          onPointerEnter={warmCamera}
        >
          <RecordCaptureDockShell {...barPropertiesOf(dock)} mainButton={mainButton} moreButton={moreButton} />
        </div>
      </div>
      <Suspense>
        {state.settingsOpen && (
          <SettingsModal
            {...ABOVE_THE_BAR}
            initialCategory={state.settingsInitialCategory}
            onClose={() => dock.update({ settingsOpen: false, modalFromDockMenu: false })}
          />
        )}
        {state.accountOpen && (
          <AccountModal
            {...ABOVE_THE_BAR}
            onClose={() => dock.update({ accountOpen: false, modalFromDockMenu: false })}
          />
        )}
      </Suspense>
      {state.failure && <DockNotice notice={state.failure} onClose={() => dock.update({ failure: null })} />}
      {recordingNotice && !isAboveBar && <DockNotice notice={recordingNotice} onClose={closeNotice} />}
    </div>
  );
}
