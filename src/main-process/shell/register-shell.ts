/*
 * Connects the shell part of the main process: it first hands shell functions to the shared
 * services, then lets each feature register its own channels or listeners. Call it once per run,
 * since Electron's ipcMain.handle throws when a channel already has a handler.
 */
import { provideServices } from '../services';
import { registerAnalyticsChannels } from './analytics/page-analytics';
import { registerCrashReportChannels } from './diagnostics/crash-reports';
import { registerErrorLogChannel } from './diagnostics/error-log';
import { registerPerformanceChannels } from './diagnostics/performance-diagnostics';
import { registerFileDialogHandlers } from './files/file-dialogs';
import { registerMediaServerHandlers } from './files/local-media-server';
import { isFullyAuthorized } from './launch/authorization';
import { buildApplicationMenu } from './menus/application-menu';
import { createStatusMenu, removeStatusMenu } from './menus/status-menu';
import { registerPreferencesService } from './preferences/preferences-service';
import { registerPresetCacheService } from './preferences/preset-cache-service';
import { registerShellUtilityHandlers } from './shell-utilities';
import { checkForAppUpdates, registerAppUpdateChannels } from './updates/app-updater';
import { ensureDockIcon, reinforceDockIcon } from './windows/dock-icon';
import { registerWindowShown } from './windows/window-shown';
import { registerWindowSources } from './windows/window-sources';

/** Registers the services and message channels for files, menus, preferences and windows. */
export function registerShell(): void {
  // Other modules reach these functions through the services object instead of importing them from
  // here.
  provideServices({
    shell: {
      isFullyAuthorized,
      buildApplicationMenu,
      createStatusMenu,
      removeStatusMenu,
      ensureDockIcon,
      reinforceDockIcon,
      checkForAppUpdates,
    },
  });
  registerPreferencesService();
  // Opens no preset file yet. The store is created when a page first asks for presets, because it
  // needs the verified user id of that moment.
  registerPresetCacheService();
  registerAnalyticsChannels();
  registerErrorLogChannel();
  registerCrashReportChannels();
  registerPerformanceChannels();
  registerAppUpdateChannels();
  registerMediaServerHandlers();
  registerFileDialogHandlers();
  // Covers the clipboard, external links, the application version and the legal notices.
  registerShellUtilityHandlers();
  registerWindowShown();
  registerWindowSources();
}
