import type { Display } from 'electron';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import type { PermissionStatuses } from '#contracts/capture/permissions';

/** The floating bar that every screenshot and recording starts from. */
export interface CaptureDockService {
  /** The display that the dock lives on; null is the primary display. */
  readonly displayId: number | null;
  createDockWindow(options?: { showOnReady?: boolean }): void;
  showDefaultDockViewForActivation(): void;
  sendDockShortcutCommand(command: DockShortcutCommand): void;
  /** Brings the dock back as it was, without making the application active. */
  revealDockWindow(): void;
  hideDockWindow(): void;
  /** The same on behalf of its page, which may have been asked for another view meanwhile. */
  hideDockForPage(): void;
  /** Hides the dock, unless a selection or a recording is under way. */
  makeWayForEditor(): void;
  /** Ends a selection too, for an editor that the user has just asked for. Leaves a running recording alone. */
  clearScreenForEditor(): void;
  moveDockToDisplay(display: Display): void;
  handleDisplayRemoved(display: Display): void;
  handleDisplayChanged(): void;
  applyDockCaptureProtection(): void;
  /** Keeps the dock from covering a dialog and taking its clicks, until the returned function is called. */
  stayBelowDialog(): () => void;
  startDockActivationTrace(source: string): void;
  traceDock(event: string, details?: object): void;
}

export interface GlobalShortcutService {
  registerDockGlobalShortcuts(): void;
  /** The key that switches the dock's mode is for a dock in view. */
  setModeKeyActive(isActive: boolean): void;
  refreshSystemScreenshotConflicts(): Promise<void>;
  broadcastGlobalShortcutStatus(): void;
}

export interface PermissionService {
  getPermissionStatuses(): PermissionStatuses;
  createPermissionsWindow(): void;
  /** Keeps whether the screen could be recorded at launch: a later grant counts only after a restart. */
  captureScreenRecordingLaunchStatus(): void;
}
