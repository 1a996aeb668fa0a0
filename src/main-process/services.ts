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

/** The account that the application runs for, as the backend last confirmed it. */
export interface StoredSession {
  access_token: string;
  refresh_token: string;
  /** When the access token runs out, in Unix seconds. */
  expires_at?: number | undefined;
  email?: string | undefined;
  /** Always written; the access token names the user too. */
  user_id?: string | undefined;
  first_name?: string | undefined;
  last_name?: string | undefined;
  /** ISO 8601, UTC. */
  last_verified_at: string;
  /** Any other value than "active" counts as no session. */
  access_status: string;
}

/** An editor closes when its user agrees, without having been asked, or with the process of its page. */
export type EditorEnd = 'agreed' | 'unasked' | 'lost';

export interface EditorRecoveryService {
  initialize(): Promise<void>;
  /** To be called when the dock has come into view: the work that it offers is kept for a day from now on. */
  startOffer(): void;
  subscribe(listener: () => void): () => void;
  getLatestSummary(): RecoverySummary | null;
  /** Paths that no sweep may delete. */
  getLeasedPaths(): Set<string>;
  /**
   * What needs this file or something in this folder: an open editor, lost work on this very item, which opening the item
   * resumes, or lost work on another one, which only the dock offers.
   */
  findUseOfPath(entryPath: string): Promise<'open' | 'resumable' | 'recoverable' | null>;
  /** Whether anything but this page needs something in this folder: another editor, or work that waits to be recovered. */
  isNeededBesidePage(pageId: number, folder: string): Promise<boolean>;
  /** Offers a recording that has never reached an editor, as if its editor had been lost. */
  offerRecording(recording: UnopenedRecording): Promise<void>;
  closeAllActiveCleanlySync(): void;
  /** Forgets what an editor held if its user has agreed, and else keeps it. False when the page had no session. */
  endSession(pageId: number, end: EditorEnd): boolean;
  /** The editor stays open: what it held when a forced sign-out asked it to close is no lost work. */
  keepSession(pageId: number): void;
  /** Keeps what every open editor holds, however its window closes after this. */
  markAllActiveRecoverable(): void;
}

interface DerivedMediaService {
  initialize(): Promise<void>;
  evictExpiredCache(): Promise<void>;
}

interface EditorWindowService {
  openProjectBundle(projectDir: string): Promise<void>;
  /** Opens a screenshot in the capture editor. False when the user keeps the one that is open. */
  openScreenshot(
    pngPath: string,
    captureTimestamp?: number,
    options?: Pick<
      CaptureEditorLaunchData,
      'captureMode' | 'displayDimensions' | 'defaultSource' | 'initialFrameStyle'
    >,
  ): Promise<boolean>;
  /** Resolves once the editor shows. False when the user keeps the capture editor that is open. */
  showProjectInEditor(projectDir: string, kind: EditorKind): Promise<boolean>;
  /** Opens a finished picture or video, or shows the editor of that video. False when the user keeps the open screenshot. */
  editFinishedFile(filePath: string, kind: EditorKind): Promise<boolean>;
  /** Also for one that isn't in view yet, and for each of several recording editors. */
  isEditorWindow(window: BrowserWindow): boolean;
  /** Resolves once every open editor has closed, or its user has chosen to keep it. */
  closeEditors(): Promise<unknown>;
  /** True when an editor was opened. */
  continueRecoverySession(sessionId: string): Promise<boolean>;
}

export interface MaintenanceService {
  moveEarlierWork(): Promise<void>;
  sweepProjectSaveStaging(): Promise<void>;
  sweepStaleExportTempRoots(): Promise<void>;
  sweepCaptureManifestStore(): Promise<void>;
}

interface TranscriptService {
  cancelActiveTranscriptJob(): Promise<void>;
  terminateIdleTranscriptWorker(): void;
}

/** Tells of the end of an export, and if it has succeeded. Of a share, that is known only later. */
export type ReleaseMedia = (hasSucceeded: boolean | Promise<boolean>, wasCancelled?: boolean) => void;

interface ExportService {
  /** Starts an export of the main process's own. `onUpdate` hears of it from its second snapshot to its end. */
  startJob(request: ExportStartRequest, onUpdate: (snapshot: ExportJobSnapshot) => void): { jobId: string };
  cancelJob(jobId: string): void;
  /** Deletes the manifest and the temporary assets of a request that is never started. */
  discardRequest(request: ExportStartRequest): Promise<void>;
  /**
   * Keeps the media of an export that is about to start, until the returned function is called, and its recording until
   * it is known to have succeeded.
   */
  holdMedia(assetManifest: unknown): ReleaseMedia;
  /** Whether an export reads this file, or something in this folder. */
  isBeingExported(entryPath: string): boolean;
  /** Whether an export or a share of this file may still fail. A share may after it was rendered. */
  isExportUnfinished(entryPath: string): boolean;
  /** Whether an export or a share that has yet to be rendered would end with the application. */
  isExportUnderWay(): boolean;
  /** Whether an editor's page gathers the files of an export or a share, which no job names yet. */
  isPreparedBy(pageId: number): boolean;
  /** Resolves once no export or share needs the file any more: to false when one that did has failed. */
  untilExported(filePath: string): Promise<boolean>;
  /** The page is the runner window of a running job that writes its video to this temporary file. */
  ownsOutput(sender: WebContents, temporaryPath: string): boolean;
  getNativeExportCapabilities(): Promise<NativeExportCapabilities>;
  /** A helper that outlived the application would go on exporting for nobody. */
  stopEveryEngine(): void;
  /** Deletes what the exports left behind that a crash or a quit has cut short. */
  deleteInterruptedExportFiles(): Promise<void>;
}

export interface AccountService {
  hasVerifiedActiveSession(): boolean;
  requireVerifiedActiveSession(): void;
  getVerifiedUserId(): string;
  loadFreshestSession(): StoredSession | null;
  /** Whether the system's present key unlocks the stored session. What it doesn't unlock then is lost. */
  canUnlockSession(): boolean;
  /**
   * Has one page exchange the tokens; false when none has done so within 15 seconds. The new ones are in the freshest
   * session.
   */
  requestTokenRefresh(): Promise<boolean>;
  restoreAuthenticatedApp(): Promise<void>;
}

export interface SignInService {
  /** Opens the sign-in window, or brings the open one forward. A new one shows once these answers have come. */
  createAuthWindow(answers?: Promise<unknown>): void;
  /** Accepts the state of a sign-in callback once. */
  consumeAuthFlowState(state: string | null): boolean;
  forwardAuthCode(code: string): void;
  /** The sign-in window shows the notice when it opens, or at once; null takes back a notice not yet seen. */
  setPendingAuthNotice(message: string | null): void;
}

interface SharingService {
  openShareThumbnailCache(userId: string): Promise<void>;
  clearShareThumbnailCache(userId: string): Promise<void>;
  ensureShareExportTempRoot(): Promise<void>;
  /** The folders of jobs that can still go on. Fails while the job store can't be read. */
  listShareFoldersInUse(): string[];
  /** Goes on with the signed-in account's unfinished shares, at its first boot of a run. */
  resumePendingJobsOnLaunch(): void;
  /** Null when no link waits to be deleted. */
  untilLinksAreDeleted(): Promise<unknown> | null;
}

/** A restart of this release, or one that installs the release that waits. */
export type RestartKind = 'relaunch' | 'update';

/** Start-up and quit, which stand above the areas. */
interface LifecycleService {
  /** Opens the onboarding window or the main app. Needs a verified session. */
  bootAuthenticatedApp(): void;
  /** To be called when the user keeps an editor open: everything that the quit has stopped starts again. */
  cancelQuit(): void;
  /** Asks the editors as a quit does. False while something is recorded, which the user is told. */
  restart(kind: RestartKind): boolean;
  /** To be called when an editor has closed during a quit: closes the windows that were opened meanwhile. */
  continueQuit(): void;
}

/** What the shell does for the other areas. */
interface ShellService {
  /** Signed in, and on macOS with every permission granted and the onboarding done: the main app may be used. */
  isFullyAuthorized(): boolean;
  buildApplicationMenu(): void;
  /** Creates the status icon if there is none, and gives it a fresh menu. */
  createStatusMenu(): void;
  removeStatusMenu(): void;
  /** Brings the Dock icon in line with the preferences and the visible windows. */
  ensureDockIcon(reason?: string): void;
  /** The same at once and twice more, for the system changes the icon on its own shortly after a window does. */
  reinforceDockIcon(reason: string): void;
  checkForAppUpdates(): void;
}

/**
 * What the areas of the main process ask of each other. Each area fills its entries while the main module
 * loads; nothing reads one before.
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
