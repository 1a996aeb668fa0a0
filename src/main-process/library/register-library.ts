import { provideServices } from '../services';
import { registerDefaultPaths } from './default-paths';
import { notifications, registerExportNotification } from './export-notification';
import { createLibraryWindow, registerLibraryWindow } from './library-window';
import { registerProjectRequests } from './projects/project-requests';
import { receipts } from './receipts';
import { registerReceiptRequests } from './recents/receipt-requests';
import { savedProjects } from './saved-projects';

/** Registers the library's services and message channels. */
export function registerLibrary(): void {
  provideServices({
    receipts,
    savedProjects,
    libraryWindow: { createLibraryWindow },
    notifications,
  });
  registerDefaultPaths();
  registerExportNotification();
  registerLibraryWindow();
  registerProjectRequests();
  registerReceiptRequests();
}
