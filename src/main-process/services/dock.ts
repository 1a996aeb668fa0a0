import type { Display } from 'electron';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import type { PermissionStatuses } from '#contracts/capture/permissions';

/** The floating bar from which screenshots and recordings are started. */
export interface CaptureDockService {
  /** Id of the display that shows the dock, or null for the primary display. */
  readonly displayId: number | null;
  createDockWindow(options?: { showOnReady?: boolean }): void;
  showDefaultDockViewForActivation(): void;
  sendDockShortcutCommand(command: DockShortcutCommand): void;
  /** Shows the dock with its previous content, without activating the application. */
  revealDockWindow(): void;
  hideDockWindow(): void;
  /** Hides the dock at its page's request. Ignored if the page has been sent a new view in the meantime. */
  hideDockForPage(): void;
  /** Hides the dock, except during a selection or a recording. */
  hideDockForEditor(): void;
  /** Hides the dock and ends any selection for an editor that the user has opened. A running recording continues. */
  clearScreenForEditor(): void;
  moveDockToDisplay(display: Display): void;
  handleDisplayRemoved(display: Display): void;
  handleDisplayChanged(): void;
  applyDockCaptureProtection(): void;
  /** Keeps the dock below an open dialog, until the returned function is called. */
  stayBelowDialog(): () => void;
  startDockActivationTrace(source: string): void;
  traceDock(event: string, details?: object): void;
}

export interface GlobalShortcutService {
  registerDockGlobalShortcuts(): void;
  /** Registers the shortcut that opens the dock's mode picker, only while the dock is visible. */
  setModeKeyActive(isActive: boolean): void;
  refreshSystemScreenshotConflicts(): Promise<void>;
  broadcastGlobalShortcutStatus(): void;
}

export interface PermissionService {
  getPermissionStatuses(): PermissionStatuses;
  createPermissionsWindow(): void;
  /** Stores whether screen recording was allowed at launch. A later permission takes effect only after a restart. */
  captureScreenRecordingLaunchStatus(): void;
}
