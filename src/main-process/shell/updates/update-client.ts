import { once } from 'node:events';
import { access, constants } from 'node:fs/promises';
import path from 'node:path';
import { autoUpdater } from 'electron';
import type { MacUpdater, UpdateDownloadedEvent } from 'electron-updater';
import { messageOf } from '#contracts/base/message-of';
import { assertReleaseSignature } from './release-signature';

/** Error if the system can't install a release. The message tells the user why. */
export class InstallationError extends Error {}

export interface UpdateClientListeners {
  failed(message: string): void;
  available(version: string): void;
  /**
   * Called if there is no update. If there is a newer release that doesn't support this system, its version is given.
   */
  notAvailable(unsupportedVersion?: string): void;
  /**
   * Called when the release is ready to install. `showUpdateNotes` is the value from the update feed, if there is one.
   */
  downloaded(version: string, showUpdateNotes: unknown): void;
}

/** Checks the feed for newer releases and downloads them on request. A downloaded release is installed at any quit. */
export interface UpdateClient {
  check(): Promise<unknown>;
  /** Downloads the release. Resolves once it is ready to install, or rejects with an `InstallationError`. */
  download(): Promise<unknown>;
  installAndRestart(): void;
}

/**
 * Returns the path of the key that signs releases. It is in the application's resources, like the feed's address
 * (`app-update.yml`).
 */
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
        // Checks that the system's updater accepts the feed, because the update library would otherwise wait forever.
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

/**
 * Throws if the application can't be replaced, because it runs from its disk image or from a temporary copy that macOS
 * has made.
 */
async function assertReplaceable(): Promise<void> {
  try {
    await access(process.resourcesPath, constants.W_OK);
  } catch (error) {
    // Ignores all errors except that of a read-only disk. If only an administrator may change the folder, macOS asks
    // for the password.
    if ((error as NodeJS.ErrnoException).code !== 'EROFS') return;
    throw new InstallationError('Move Lumarek to the Applications folder, open it there and try again.');
  }
}

/**
 * Creates the client for updates. The update library is loaded at the first check, so that it doesn't delay the start.
 */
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
    // Resolves when the system's updater has the file, which it must still unpack and check.
    const handedOver = library.downloadUpdate();
    try {
      await Promise.all([installable, handedOver]);
    } finally {
      attempt.abort();
      // Waits for the end of this attempt. The library would otherwise confuse it with the next one.
      await handedOver.catch(() => {});
    }
    if (release) listeners.downloaded(release.version, release.showUpdateNotes);
  }

  return {
    check: async () => (await load()).checkForUpdates(),
    download() {
      // Shares a running download, since the system's updater fails if it is called twice.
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
