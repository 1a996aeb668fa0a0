/**
 * Loaded before the application. Stores a session like a completed sign-in and finishes the onboarding. The file named
 * by LUMAREK_SIGN_IN is used only once, so that a relaunch keeps later changes.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { AUTH_STORAGE_KEY, AuthStore } from '../../src/main-process/account/auth-store';
import { protectedStorage } from '../../src/main-process/account/protected-storage';
import { tellOfDamagedPreferences } from '../../src/main-process/shell/preferences/damaged-preferences-message';
import { loadPreferencesState, savePreferencesFile } from '../../src/main-process/shell/preferences/preferences-store';
import type { Session } from '../../stand-ins/cloud/accounts';
import { standInForMailDomains } from '../../stand-ins/cloud/mail-domains';

function storeSession(session: Session): void {
  const { access_token, refresh_token, expires_at, user } = session;
  const store = new AuthStore(() => app.getPath('userData'), protectedStorage);
  store.setAuthStorageItem(AUTH_STORAGE_KEY, JSON.stringify(session));
  store.saveSession({
    access_token,
    refresh_token,
    expires_at,
    email: user.email,
    user_id: user.id,
    first_name: user.user_metadata.first_name,
    last_name: user.user_metadata.last_name,
    last_verified_at: new Date().toISOString(),
    access_status: 'active',
  });
}

function settleOnboarding(): void {
  const filePath = path.join(app.getPath('userData'), 'preferences.json');
  const { values, legacyImports, damagedFilePath } = loadPreferencesState(filePath, !app.isPackaged);
  if (damagedFilePath) tellOfDamagedPreferences(damagedFilePath);
  const settled = {
    mediaPermissionsVerified: true,
    shortcutOnboardingSeen: true,
    shortcutOnboardingStage: 'none',
  } as const;
  savePreferencesFile(filePath, { ...values, ...settled }, legacyImports);
}

standInForMailDomains();

const sessionFile = process.env.LUMAREK_SIGN_IN;
if (sessionFile && existsSync(sessionFile)) {
  // Runs before the application's own first step, which waits for the same promise but was added later.
  void app.whenReady().then(() => {
    storeSession(JSON.parse(readFileSync(sessionFile, 'utf8')));
    settleOnboarding();
    rmSync(sessionFile);
  });
}
