import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { appState } from '../../app-state';

/**
 * Sets the application's name and its folder for user data. Development runs have their own settings and encryption
 * key.
 */
export function identifyApplication(): void {
  appState.isDev = !app.isPackaged;
  appState.crashTestsEnabled = appState.isDev || process.env.LUMAREK_ENABLE_CRASH_TESTS === '1';
  app.setName(appState.isDev ? 'Lumarek Dev' : 'Lumarek');
  if (!appState.isDev) return;
  const userDataFolder = path.join(app.getPath('appData'), 'Lumarek Dev');
  // Creates the folder, because Electron requires an existing one.
  mkdirSync(userDataFolder, { recursive: true });
  app.setPath('userData', userDataFolder);
}
