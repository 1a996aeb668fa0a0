import type { BrowserWindow, Display, WebContents } from 'electron';

export type EditorKind = 'recording' | 'capture';
export type PermissionStatus = 'granted' | 'denied' | 'not-determined';

export interface PermissionStatuses {
  screenRecording: PermissionStatus;
  accessibility: PermissionStatus;
  microphone: PermissionStatus;
  camera: PermissionStatus;
}

export interface StoredSession {
  access_token: string;
  refresh_token: string;
  access_status: string;
  user_id?: string;
}

export interface DashboardReceipt {
  id: string;
  kind: EditorKind;
  /** Absolute path of the captured or exported file. */
  filePath: string;
  thumbnailPath: string | null;
  durationMs: number | null;
  title: string;
  createdAtIso: string;
}

export interface RecoverySummary {
  sessionId: string;
  kind: EditorKind;
  title: string;
  crashedAtIso: string;
  expiresAtIso: string;
}

export interface CaptureDockService {
  /** The display that the dock lives on; null is the primary display. */
  displayId: number | null;
  createDockWindow(options?: { showOnReady?: boolean }): void;
  showDefaultDockViewForActivation(): void;
  sendDockShortcutCommand(command: string): void;
  completePendingDockActivation(source: string, options?: { afterNativeShow?: boolean }): void;
  positionDockOnDisplay(display: Display): void;
  handleDisplayRemoved(display: Display): void;
  applyDockCaptureProtection(): void;
  startDockActivationTrace(source: string): void;
}

export interface GlobalShortcutService {
  registerDockGlobalShortcuts(): void;
  refreshSystemScreenshotConflicts(): Promise<void>;
  broadcastGlobalShortcutStatus(): void;
}

export interface PermissionService {
  getPermissionStatuses(): PermissionStatuses;
  createPermissionsWindow(): void;
}

export interface CaptureService {
  ensureCapturePreviewWindow(): void;
  scheduleCapturePreviewIdleTeardown(): void;
  /** Raised by one each time a preview is prepared for a new screenshot. */
  readonly capturePreviewGeneration: number;
  /** PNG bytes of the card's thumbnail; null when no preview is shown. */
  readonly capturePreviewThumbnail: Buffer | null;
  clearAreaSelectionIdleTeardown(): void;
  cleanupRecordingsDir(): Promise<void>;
  warmMacOSMajorVersion(): Promise<void>;
  setSCKStatusCallback(callback: (status: string, message?: string) => void): void;
  broadcastSCKStatus(status: string, message?: string): void;
}

export interface DesktopIconService {
  desktopIconsHidden: boolean;
  getDesktopIconsFlagPath(): string;
  /** Runs desktop-icon operations one after another. */
  queueDesktopIconsOp<Result>(operation: () => Promise<Result>): Promise<Result>;
  removeDesktopIconsLaunchAgent(): void;
}

export interface EditorRecoveryService {
  readonly rootPath: string;
  initialize(): Promise<void>;
  subscribe(listener: () => void): () => void;
  getLatestSummary(): RecoverySummary | null;
  /** Paths that no sweep may delete. */
  getLeasedPaths(): Set<string>;
  closeAllActiveCleanlySync(): void;
  /** Keeps what the editors hold although their windows are closed without the user's say. */
  markAllActiveRecoverable(): void;
}

export interface DerivedMediaService {
  readonly proxyFolder: string;
  readonly waveformFolder: string;
  initialize(): Promise<void>;
  evictExpiredCache(): Promise<void>;
  cancelForSender(senderId: number): void;
  releaseTransientForSender(senderId: number): void;
}

export interface EditorWindowService {
  getPreferredEditorWindow(): BrowserWindow | null;
  openProjectBundle(projectDir: string): Promise<void>;
  createLibraryWindow(): void;
}

export interface ReceiptService {
  /** The recents, newest first, without those whose file is gone. */
  list(): DashboardReceipt[];
}

export interface MaintenanceService {
  sweepProjectSaveStaging(): Promise<void>;
  sweepStaleExportTempRoots(): Promise<void>;
  sweepCaptureManifestStore(): Promise<void>;
  getNativeExportCapabilities(): Promise<unknown>;
  cancelActiveTranscriptJob(): Promise<void>;
  terminateIdleTranscriptWorker(): void;
}

export interface ExportService {
  /** The page is the runner window of that job. */
  isRunnerSender(jobId: string, sender: WebContents): boolean;
}

export interface AccountService {
  hasVerifiedActiveSession(): boolean;
  requireVerifiedActiveSession(): void;
  getVerifiedUserId(): string;
  loadFreshestSession(): StoredSession | null;
  restoreAuthenticatedApp(): Promise<void>;
  createAuthWindow(): void;
  consumeAuthFlowState(state: string | null): boolean;
  forwardAuthCode(code: string): void;
}

export interface SharingService {
  initializeShareThumbnailCacheForVerifiedUser(): void;
  resumePendingJobsOnLaunch(): void;
  handleRefreshCompleted(nudgeId: string, succeeded: boolean, senderId: number): void;
}

/**
 * What the areas of the main process ask of each other. Each area fills its entries while the main module
 * loads; nothing reads one before.
 */
export interface Services {
  account: AccountService;
  captureDock: CaptureDockService;
  capture: CaptureService;
  derivedMedia: DerivedMediaService;
  desktopIcons: DesktopIconService;
  editorRecovery: EditorRecoveryService;
  editorWindows: EditorWindowService;
  exports: ExportService;
  globalShortcuts: GlobalShortcutService;
  maintenance: MaintenanceService;
  permissions: PermissionService;
  receipts: ReceiptService;
  sharing: SharingService;
}

export const services = new Proxy({} as Services, {
  get(entries, name) {
    if (!(name in entries)) throw new Error(`The service "${String(name)}" is used before the start-up provides it.`);
    return Reflect.get(entries, name);
  },
});

export function provideServices(entries: Partial<Services>): void {
  Object.assign(services, entries);
}
