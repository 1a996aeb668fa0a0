import path from 'node:path';
import type { MacUpdater } from 'electron-updater';
import { assertReleaseSignature } from './release-signature';

export interface UpdateClientListeners {
  failed(message: string): void;
  available(version: string): void;
  notAvailable(): void;
  /** `showUpdateNotes` is whatever the feed says for this release, if anything. */
  downloaded(version: string, showUpdateNotes: unknown): void;
}

/** Asks the feed for newer releases, downloads on request, and installs a downloaded release at any quit. */
export interface UpdateClient {
  check(): Promise<unknown>;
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
        await task.done?.(release);
      };
      return super.executeDownload({ ...task, done });
    }
  }
  return new VerifyingUpdater();
}

/** The update library is loaded by the first check: the start of the application doesn't wait for it. */
export function createUpdateClient(listeners: UpdateClientListeners): UpdateClient {
  let updater: MacUpdater | null = null;

  const load = async () => {
    if (updater) return updater;
    updater = await loadVerifyingUpdater();
    updater.logger = null;
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = true;
    updater.on('error', (error) => listeners.failed(error.message));
    updater.on('update-available', ({ version }) => listeners.available(version));
    updater.on('update-not-available', () => listeners.notAvailable());
    updater.on('update-downloaded', (release) =>
      listeners.downloaded(release.version, (release as { showUpdateNotes?: unknown }).showUpdateNotes),
    );
    return updater;
  };

  return {
    check: async () => (await load()).checkForUpdates(),
    download: async () => (await load()).downloadUpdate(),
    installAndRestart() {
      if (!updater) throw new Error('No release has been downloaded.');
      updater.quitAndInstall();
    },
  };
}
