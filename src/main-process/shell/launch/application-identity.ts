import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { appState } from '../../app-state';

/**
 * Names the application and chooses its user-data folder. Development runs keep their settings and the key of
 * their protected storage apart from those of the installed application.
 */
export function identifyApplication(): void {
  appState.isDev = !app.isPackaged;
  appState.crashTestsEnabled = appState.isDev || process.env.LUMAREK_ENABLE_CRASH_TESTS === '1';
  app.setName(appState.isDev ? 'Lumarek Dev' : 'Lumarek');
  if (!appState.isDev) return;
  const userDataFolder = path.join(app.getPath('appData'), 'Lumarek Dev');
  // The runtime refuses a folder that doesn't exist.
  mkdirSync(userDataFolder, { recursive: true });
  app.setPath('userData', userDataFolder);
}
