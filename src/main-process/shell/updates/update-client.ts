import { once } from 'node:events';
import { access, constants } from 'node:fs/promises';
import path from 'node:path';
import { autoUpdater } from 'electron';
import type { MacUpdater, UpdateDownloadedEvent } from 'electron-updater';
import { messageOf } from '#contracts/base/message-of';
import { assertReleaseSignature } from './release-signature';

/** The system doesn't install the release. The message tells the user why. */
export class InstallationError extends Error {}

export interface UpdateClientListeners {
  failed(message: string): void;
  available(version: string): void;
  /** With the version of a newer release, if that doesn't run on this system. */
  notAvailable(unsupportedVersion?: string): void;
  /** The system can install the release now. `showUpdateNotes` is whatever the feed says for this release, if anything. */
  downloaded(version: string, showUpdateNotes: unknown): void;
}

/** Asks the feed for newer releases, downloads on request, and installs a downloaded release at any quit. */
export interface UpdateClient {
  check(): Promise<unknown>;
  /** Resolves once the system can install the release. Fails with an `InstallationError` when it can't. */
  download(): Promise<unknown>;
  installAndRestart(): void;
}

/** The feed's address (`app-update.yml`) and the key of our releases lie in the installed application's resources. */
const getPublicKeyPath = () => path.join(process.resourcesPath, 'update-public-key.pem');

async function loadVerifyingUpdater(): Promise<MacUpdater> {
  const { MacUpdater } = await import('electron-updater');

  class VerifyingUpdater extends MacUpdater {
    protected override executeDownload(task: Parameters<MacUpdater['executeDownload']>[0]) {
      const done = async (release: Parameters<NonNullable<typeof task.done>>[0]) => {
        const { signature } = task.fileInfo.info as { signature?: unknown };
        await assertReleaseSignature(
          { version: release.version, filePath: release.downloadedFile, signature },
          getPublicKeyPath(),
        );
        // The library only listens once the system has taken the feed, and would wait for good after a refusal.
        await new Promise((resolve, reject) => {
          autoUpdater.once('error', reject);
          Promise.resolve(task.done?.(release))
            .then(resolve, reject)
            .finally(() => autoUpdater.off('error', reject));
        });
      };
      return super.executeDownload({ ...task, done });
    }
  }
  return new VerifyingUpdater();
}

/** An application that is opened from its disk image can't be replaced; nor one that macOS runs from a copy of its own. */
async function assertReplaceable(): Promise<void> {
  try {
    await access(process.resourcesPath, constants.W_OK);
  } catch (error) {
    // A folder that only an administrator may change is no obstacle: the system asks for the password.
    if ((error as NodeJS.ErrnoException).code !== 'EROFS') return;
    throw new InstallationError('Move Lumarek to the Applications folder, open it there and try again.');
  }
}

/** The update library is loaded by the first check: the start of the application doesn't wait for it. */
export function createUpdateClient(listeners: UpdateClientListeners): UpdateClient {
  let updater: MacUpdater | null = null;
  let running: Promise<void> | null = null;
  let release: (UpdateDownloadedEvent & { showUpdateNotes?: unknown }) | null = null;

  const load = async () => {
    if (updater) return updater;
    updater = await loadVerifyingUpdater();
    updater.logger = null;
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = true;
    updater.on('error', (error) => listeners.failed(error.message));
    updater.on('update-available', ({ version }) => listeners.available(version));
    const { isUpdateSupported } = updater;
    updater.on('update-not-available', async (newest) =>
      listeners.notAvailable((await isUpdateSupported(newest)) ? undefined : newest.version),
    );
    updater.on('update-downloaded', (downloaded) => {
      release = downloaded;
    });
    return updater;
  };

  async function download(): Promise<void> {
    await assertReplaceable();
    const library = await load();
    const attempt = new AbortController();
    const installable = once(autoUpdater, 'update-downloaded', { signal: attempt.signal }).catch((error) => {
      throw new InstallationError(messageOf(error));
    });
    // The library is done when the system's updater has the file, which that still has to unpack and check.
    const handedOver = library.downloadUpdate();
    try {
      await Promise.all([installable, handedOver]);
    } finally {
      attempt.abort();
      // Until then it would take the next attempt for this one.
      await handedOver.catch(() => {});
    }
    if (release) listeners.downloaded(release.version, release.showUpdateNotes);
  }

  return {
    check: async () => (await load()).checkForUpdates(),
    download() {
      // The system's updater fails when it is asked twice.
      running ??= download().finally(() => {
        running = null;
      });
      return running;
    },
    installAndRestart() {
      if (!updater) throw new Error('No release has been downloaded.');
      updater.quitAndInstall();
    },
  };
}
