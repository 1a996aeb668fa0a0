import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import type { AppUpdateStatus } from '#contracts/application/app-update';
import { messageOf } from '#contracts/base/message-of';
import { services } from '../../services';
import { captureAnalyticsEvent } from '../analytics/analytics';
import { registerIpc } from '../ipc/register-ipc';
import { isDockWindowSender } from '../ipc/sender-windows';
import { isFullyAuthorized } from '../launch/authorization';
import { createUpdateClient, InstallationError, type UpdateClient } from './update-client';
import { askToDownload, askToRestart, showNeedsNewerSystem, showUpdateError, showUpToDate } from './update-dialogs';

const UPDATE_CHECK_COOLDOWN_MS = 20 * 60 * 1000;

/** Notice about an installed update. Written before the installation, and read at the new version's first start. */
interface InstalledUpdateNotice {
  version: string;
  showUpdateNotes: boolean;
}

let client: UpdateClient | null = null;
let status: AppUpdateStatus = { state: 'idle' };
let downloadedNotice: InstalledUpdateNotice | null = null;
let isCheckInFlight = false;
let lastCheckAtMs = 0;
/** True if the user started the running check from the menu. The result is then shown in a dialog. */
let isCheckInteractive = false;
/** True if the user confirmed the running download. Its end is then shown in a dialog. */
let isDownloadInteractive = false;
/**
 * A version that the system failed to install. Only the user can try it again, because macOS may ask for a password
 * each time.
 */
let refusedVersion: string | null = null;
const listeners = new Set<(status: AppUpdateStatus) => void>();

const getNoticePath = () => path.join(app.getPath('userData'), 'installed-update.json');

export function onAppUpdateStatusChange(listener: (status: AppUpdateStatus) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function setStatus(next: AppUpdateStatus): void {
  status = next;
  for (const listener of listeners) listener(status);
}

/**
 * Reports a stage of an update. The updater also runs before a sign-in, so the event belongs to the stored session's
 * user, if there is one.
 */
function trackUpdateStage(stage: 'check_failed' | 'available' | 'downloaded' | 'restart_confirmed'): void {
  try {
    const session = services.account.loadFreshestSession();
    if (session?.access_status !== 'active' || !session.user_id) return;
    captureAnalyticsEvent(session.user_id, 'app_update_event', { stage });
  } catch {
    // Treats a session that can't be decrypted as missing.
  }
}

function tellInteractiveUserOfError(error: unknown): void {
  if (!isCheckInteractive && !isDownloadInteractive) return;
  isCheckInteractive = false;
  isDownloadInteractive = false;
  void showUpdateError(error instanceof InstallationError ? error.message : undefined);
}

async function downloadUpdate(version: string): Promise<void> {
  try {
    await client?.download();
  } catch (error) {
    console.warn('[updater] update download failed:', messageOf(error));
    if (error instanceof InstallationError) refusedVersion = version;
    tellInteractiveUserOfError(error);
  }
}

const isWaiting = (version: string) => status.state === 'restart-required' && status.version === version;

async function offerDownload(version: string): Promise<void> {
  if (!(await askToDownload(version))) return;
  // Offers the restart directly if this version was downloaded in the background in the meantime.
  if (isWaiting(version)) return offerRestart(version);
  isDownloadInteractive = true;
  await downloadUpdate(version);
}

async function offerRestart(version: string): Promise<void> {
  if (!(await askToRestart(version))) return;
  trackUpdateStage('restart_confirmed');
  restartToInstallAppUpdate();
}

function handleAvailable(version: string): void {
  console.log(`[updater] update available: version ${version}`);
  trackUpdateStage('available');
  if (isCheckInteractive) {
    isCheckInteractive = false;
    void offerDownload(version);
  } else if (!isWaiting(version) && version !== refusedVersion) {
    void downloadUpdate(version);
  }
}

function handleNotAvailable(unsupportedVersion?: string): void {
  if (!isCheckInteractive) return;
  isCheckInteractive = false;
  void (unsupportedVersion ? showNeedsNewerSystem(unsupportedVersion) : showUpToDate());
}

function handleDownloaded(version: string, showUpdateNotes: unknown): void {
  downloadedNotice = { version, showUpdateNotes: showUpdateNotes !== false };
  setStatus({ state: 'restart-required', version });
  console.log(`[updater] version ${version} will install when the app quits`);
  trackUpdateStage('downloaded');
  if (!isDownloadInteractive) return;
  isDownloadInteractive = false;
  void offerRestart(version);
}

function handleFailure(message: string): void {
  console.warn('[updater] update check failed:', message);
  trackUpdateStage('check_failed');
}

/** Checks whether this is the first start of a release that the updater has installed. */
function consumeInstalledUpdateNotice(): void {
  try {
    if (!existsSync(getNoticePath())) return;
    const notice = JSON.parse(readFileSync(getNoticePath(), 'utf8')) as Partial<InstalledUpdateNotice> | null;
    rmSync(getNoticePath());
    if (notice?.version !== app.getVersion()) return;
    setStatus({ state: 'updated', version: notice.version, showUpdateNotes: notice.showUpdateNotes !== false });
  } catch (error) {
    console.warn('[updater] could not read installed-update notice:', error);
  }
}

/** Starts the updater. Does nothing in development builds or if it is already running. */
export function initializeAppUpdater(): void {
  if (client || !app.isPackaged || process.env.LUMAREK_DISABLE_AUTO_UPDATES === '1') return;
  client = createUpdateClient({
    failed: handleFailure,
    available: handleAvailable,
    notAvailable: handleNotAvailable,
    downloaded: handleDownloaded,
  });
  consumeInstalledUpdateNotice();
}

async function checkFeed(updateClient: UpdateClient): Promise<void> {
  try {
    await updateClient.check();
  } catch (error) {
    console.warn('[updater] update check failed:', messageOf(error));
    tellInteractiveUserOfError(error);
  } finally {
    isCheckInFlight = false;
  }
}

export function checkForAppUpdates({ force = false, interactive = false } = {}): boolean {
  if (!client || isCheckInFlight) return false;
  if (interactive && status.state === 'restart-required') {
    void offerRestart(status.version);
    return true;
  }
  if (!force && Date.now() - lastCheckAtMs < UPDATE_CHECK_COOLDOWN_MS) return false;
  isCheckInFlight = true;
  isCheckInteractive = interactive;
  lastCheckAtMs = Date.now();
  void checkFeed(client);
  return true;
}

/**
 * Stores a notice about the downloaded release for its first start. Called at every quit, since the release is then
 * installed.
 */
export function recordDownloadedUpdateForNextLaunch(): void {
  if (status.state !== 'restart-required' || !downloadedNotice) return;
  try {
    writeFileSync(getNoticePath(), JSON.stringify(downloadedNotice));
  } catch (error) {
    console.warn('[updater] could not persist installed-update notice:', error);
  }
}

const restartToInstallAppUpdate = (): boolean =>
  client !== null && status.state === 'restart-required' && services.lifecycle.restart('update');

/**
 * Installs the update and restarts. Call this when all windows are closed, because the system's updater would close
 * them itself and restart even if one refused.
 */
export function installAppUpdate(): void {
  client?.installAndRestart();
}

/** Prevents further dialogs of the updater while the application quits. */
export function stopAppUpdater(): void {
  isCheckInFlight = false;
  isCheckInteractive = false;
  isDownloadInteractive = false;
}

/** Handles requests about updates. Only the dock shows updates and may restart the application. */
export function registerAppUpdateChannels(): void {
  registerIpc('app:update-status', ({ sender }) => (isDockWindowSender(sender) ? status : { state: 'idle' as const }));
  registerIpc('app:update-restart', ({ sender }) => {
    if (!isDockWindowSender(sender) || !isFullyAuthorized()) return false;
    captureAnalyticsEvent(services.account.getVerifiedUserId(), 'app_update_event', { stage: 'restart_confirmed' });
    return restartToInstallAppUpdate();
  });
}
