import type { BrowserWindow, WebContents } from 'electron';
import type { CaptureEditorLaunchData, EditorKind, RecoverySummary } from '#contracts/editing/editor-launch';
import type { ExportJobSnapshot, ExportStartRequest, NativeExportCapabilities } from '#contracts/export/export-job';
import type { CaptureDockService, GlobalShortcutService, PermissionService } from './services/dock';
import type {
  LibraryWindowService,
  NotificationService,
  ReceiptService,
  SavedProjectService,
} from './services/library';
import type {
  AnnotationRecordingService,
  CursorTrackerService,
  DrawOverlayService,
  RecordingsFolderService,
  ScreenRecorderService,
  UnopenedRecording,
} from './services/recording';
import type { CapturePreviewService, DesktopIconService, DesktopWallpaperService } from './services/screenshots';

/** The signed-in account, as last confirmed by the backend. */
export interface StoredSession {
  access_token: string;
  refresh_token: string;
  /** Expiry time of the access token, in Unix seconds. */
  expires_at?: number | undefined;
  email?: string | undefined;
  /** Always set in new sessions. The access token contains the id, too. */
  user_id?: string | undefined;
  first_name?: string | undefined;
  last_name?: string | undefined;
  /** Time in ISO 8601, UTC. */
  last_verified_at: string;
  /** Whether the account has access to the application. The session is only valid if this is "active". */
  access_status: string;
}

/**
 * How an editor has ended: with the user's consent, without asking, because its page has crashed, or with the user's
 * consent, but before it had prepared its export.
 */
export type EditorEnd = 'agreed' | 'unasked' | 'lost' | 'before-export';

export interface EditorRecoveryService {
  initialize(): Promise<void>;
  /** Starts the one-day limit for the offered lost work. Call this when the dock becomes visible. */
  startOffer(): void;
  subscribe(listener: () => void): () => void;
  getLatestSummary(): RecoverySummary | null;
  /** Returns the paths of files that open editors and unsaved work need, so that no clean-up deletes them. */
  getLeasedPaths(): Set<string>;
  /**
   * Returns what needs this file or folder. "open" means an open editor; "resumable", lost work that continues when
   * this item is opened; "recoverable", other lost work, which only the dock offers.
   */
  findUseOfPath(entryPath: string): Promise<'open' | 'resumable' | 'recoverable' | null>;
  /** Whether another editor or lost work needs files in this folder, apart from this page. */
  isNeededByOthers(pageId: number, folder: string): Promise<boolean>;
  /** Offers the user a recording that never reached an editor. */
  offerRecording(recording: UnopenedRecording): Promise<void>;
  closeAllActiveCleanlySync(): void;
  /**
   * Ends the recovery session of an editor's page. Deletes its unsaved work if the user has agreed to close the editor,
   * otherwise keeps it.
   */
  endSession(pageId: number, end: EditorEnd): boolean;
  /** Keeps the unsaved work of an editor that stays open. A forced sign-out had already marked it as lost. */
  keepSession(pageId: number): void;
  /** Marks the work of all open editors as recoverable, however their windows close. */
  markAllActiveRecoverable(): void;
}

interface DerivedMediaService {
  initialize(): Promise<void>;
  evictExpiredCache(): Promise<void>;
}

interface EditorWindowService {
  openProjectBundle(projectDir: string): Promise<void>;
  /** Opens a screenshot in the capture editor. Returns false if the user keeps another one open. */
  openScreenshot(
    pngPath: string,
    captureTimestamp?: number,
    options?: Pick<
      CaptureEditorLaunchData,
      'captureMode' | 'displayDimensions' | 'defaultSource' | 'initialFrameStyle'
    >,
  ): Promise<boolean>;
  /**
   * Opens a project and resolves once its editor is visible. Returns false if the user keeps another screenshot open.
   */
  showProjectInEditor(projectDir: string, kind: EditorKind): Promise<boolean>;
  /**
   * Opens an exported picture or video, or shows its editor if it is already open. Returns false if the user keeps
   * another screenshot open.
   */
  editFinishedFile(filePath: string, kind: EditorKind): Promise<boolean>;
  /** Whether a window is an open editor, even if it isn't visible yet. */
  isEditorWindow(window: BrowserWindow): boolean;
  /** Asks all editors to close. Resolves when each has closed or the user has decided to keep it. */
  closeEditors(): Promise<unknown>;
  /** Continues lost work. Returns whether an editor was opened. */
  continueRecoverySession(sessionId: string): Promise<boolean>;
}

export interface MaintenanceService {
  moveEarlierWork(): Promise<void>;
  sweepProjectSaveStaging(): Promise<void>;
  /** Deletes old temporary files. Does nothing while an editor is open or an export runs. */
  sweepStaleExportTempRoots(): Promise<void>;
  sweepCaptureManifestStore(): Promise<void>;
}

interface TranscriptService {
  cancelActiveTranscriptJob(): Promise<void>;
  terminateIdleTranscriptWorker(): void;
}

/**
 * Reports the end of an export and whether it has succeeded. The result of a share is a promise, since it is known only
 * later.
 */
export type ReleaseMedia = (hasSucceeded: boolean | Promise<boolean>, wasCancelled?: boolean) => void;

interface ExportService {
  /** Starts an export without a page. `onUpdate` receives all snapshots except the first. */
  startJob(request: ExportStartRequest, onUpdate: (snapshot: ExportJobSnapshot) => void): { jobId: string };
  cancelJob(jobId: string): void;
  /** Deletes the manifest and the temporary files of an export that was requested but never started. */
  discardRequest(request: ExportStartRequest): Promise<void>;
  /**
   * Protects the media files of an export from deletion until the returned function is called. The recording stays
   * protected until the export has succeeded.
   */
  holdMedia(assetManifest: unknown): ReleaseMedia;
  /** Whether an export is reading this file or a file in this folder. */
  isBeingExported(entryPath: string): boolean;
  /** Whether an export or share of this file may still fail. A share can fail even after it was rendered. */
  isExportUnfinished(entryPath: string): boolean;
  /** Whether quitting the application would cancel an export or a share that isn't rendered yet. */
  isExportUnderWay(): boolean;
  /** Whether an editor's page is preparing an export or a share, for which no job exists yet. */
  isExportPreparedByPage(pageId: number): boolean;
  /** Resolves once no export or share needs the file. The result is false if any of them has failed. */
  untilExported(filePath: string): Promise<boolean>;
  /** Whether this page is rendering an export into this temporary file. */
  ownsOutput(sender: WebContents, temporaryPath: string): boolean;
  getNativeExportCapabilities(): Promise<NativeExportCapabilities>;
  /** Ends all exports. Otherwise, the native helper would continue after the application has quit. */
  stopEveryEngine(): void;
  /** Deletes the files of exports that a crash or a quit has interrupted. */
  deleteInterruptedExportFiles(): Promise<void>;
}

export interface AccountService {
  hasVerifiedActiveSession(): boolean;
  requireVerifiedActiveSession(): void;
  getVerifiedUserId(): string;
  loadFreshestSession(): StoredSession | null;
  /** Whether the system's key can decrypt the stored session. If it can't, the session is lost. */
  canUnlockSession(): boolean;
  /** Makes a page refresh the session's tokens. Returns false if none has done so within 15 seconds. */
  requestTokenRefresh(): Promise<boolean>;
  restoreAuthenticatedApp(): Promise<void>;
}

export interface SignInService {
  /**
   * Opens the sign-in window, or brings an open one to the front. A new window becomes visible once `answers` has
   * settled.
   */
  createAuthWindow(answers?: Promise<unknown>): void;
  /** Checks the `state` value of the redirect that ends a sign-in. Each value is valid only once. */
  consumeAuthFlowState(state: string | null): boolean;
  forwardAuthCode(code: string): void;
  /** Shows a notice in the sign-in window, now or when it opens. Null removes a notice that wasn't shown yet. */
  setPendingAuthNotice(message: string | null): void;
}

interface SharingService {
  openShareThumbnailCache(userId: string): Promise<void>;
  clearShareThumbnailCache(userId: string): Promise<void>;
  ensureShareExportTempRoot(): Promise<void>;
  /** Returns the folders of shares that can still continue. Throws if the list of jobs can't be read. */
  listShareFoldersInUse(): string[];
  /** Continues the account's unfinished shares after the first sign-in of a run. */
  resumePendingJobsOnLaunch(): void;
  /**
   * Resolves when the service has answered all changes and deletions of shared links. Returns null if there are none.
   */
  untilLinksAreChanged(): Promise<unknown> | null;
}

/** "relaunch" restarts the present release, "update" installs the downloaded one. */
export type RestartKind = 'relaunch' | 'update';

/** Functions for the start and the quit of the application. */
interface LifecycleService {
  /** Opens the onboarding window or the main application. Requires a verified session. */
  bootAuthenticatedApp(): void;
  /** Cancels a quit and restarts everything that it has stopped. Call this when the user keeps an editor open. */
  cancelQuit(): void;
  /**
   * Restarts the application after asking the editors. Returns false during a recording or an export, and tells the
   * user why.
   */
  restart(kind: RestartKind): boolean;
  /** Closes the remaining windows during a quit. Call this after an editor has closed. */
  continueQuit(): void;
}

/** Controls the application's status menu and its icon in the macOS Dock. */
interface ShellService {
  /**
   * Whether the user may use the main application: signed in, and on macOS also with all permissions and a finished
   * onboarding.
   */
  isFullyAuthorized(): boolean;
  buildApplicationMenu(): void;
  /** Shows the status icon if it is missing, and updates its menu. */
  createStatusMenu(): void;
  removeStatusMenu(): void;
  /** Shows or hides the icon in the macOS Dock, depending on the preferences and the visible windows. */
  ensureDockIcon(reason?: string): void;
  /**
   * Shows or hides the icon in the macOS Dock, now and twice later, because macOS also changes it shortly after a
   * window opens or closes.
   */
  reinforceDockIcon(reason: string): void;
  checkForAppUpdates(): void;
}

/**
 * Functions that the parts of the main process provide to each other. They can't be used before all modules are loaded.
 */
export interface Services {
  account: AccountService;
  annotationRecording: AnnotationRecordingService;
  captureDock: CaptureDockService;
  capturePreview: CapturePreviewService;
  cursorTracker: CursorTrackerService;
  derivedMedia: DerivedMediaService;
  desktopIcons: DesktopIconService;
  desktopWallpaper: DesktopWallpaperService;
  drawOverlay: DrawOverlayService;
  editorRecovery: EditorRecoveryService;
  editorWindows: EditorWindowService;
  exports: ExportService;
  globalShortcuts: GlobalShortcutService;
  libraryWindow: LibraryWindowService;
  lifecycle: LifecycleService;
  maintenance: MaintenanceService;
  notifications: NotificationService;
  permissions: PermissionService;
  receipts: ReceiptService;
  recordingsFolder: RecordingsFolderService;
  savedProjects: SavedProjectService;
  screenRecorder: ScreenRecorderService;
  sharing: SharingService;
  shell: ShellService;
  signIn: SignInService;
  transcripts: TranscriptService;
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
