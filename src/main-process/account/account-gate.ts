import { BrowserWindow } from 'electron';
import type { SessionHandOverResult } from '#contracts/account/account';
import { appWindows } from '../app-state';
import { type AccountService, type StoredSession, services } from '../services';
import { isExportPage } from '../shell/ipc/trusted-senders';
import { applyStatusMenuPreference } from '../shell/preferences/preferences-service';
import { type AuthStore, isAuthStorageUnlockError } from './auth-store';
import { decodeJwtSubject } from './jwt-claims';
import { requestRefresh } from './token-refresh';
import { verifySessionAccess } from './verify-session-access';

const AUTH_STORAGE_UNLOCK_NOTICE = "We couldn't unlock your saved session. Sign in again to continue.";

/** How long to wait for a page to refresh an expired access token. */
const DEFERRED_REVALIDATION_FALLBACK_MS = 5 * 60 * 1000;

/** Interval at which a pending sign-out checks whether the recording has ended. */
const RECORDING_CHECK_MS = 5000;

const isUsable = (session: StoredSession | null): session is StoredSession =>
  session?.access_status === 'active' && Boolean(session.access_token && session.refresh_token);

/**
 * Keeps the session that the application runs with, and decides whether to show the application or the sign-in window.
 * A stored session is valid at once, even without a network; only a clear answer of the backend ends it later.
 */
export class AccountGate implements AccountService {
  private verifiedAuthSession: StoredSession | null = null;
  /** Increases whenever a session ends, so that asynchronous work can drop an outdated result. */
  private authGeneration = 0;
  private isRevalidating = false;
  private pendingRevalidationAfterRefresh = false;
  private deferredRevalidationTimer: NodeJS.Timeout | null = null;
  /**
   * True after one request to refresh the session's tokens. Prevents endless refreshes if the backend refuses the new
   * tokens, too.
   */
  private hasAskedForRefresh = false;
  /** Names changed since the last verification began, whose answer may still contain the old ones. */
  private newestNames: Pick<StoredSession, 'first_name' | 'last_name'> | null = null;

  constructor(
    private readonly store: AuthStore,
    private readonly verify = verifySessionAccess,
    readonly requestTokenRefresh = requestRefresh,
  ) {}

  hasVerifiedActiveSession(): boolean {
    return this.verifiedAuthSession?.access_status === 'active';
  }

  requireVerifiedActiveSession(): void {
    if (!this.hasVerifiedActiveSession()) throw new Error('Authentication required.');
  }

  getVerifiedUserId(): string {
    this.requireVerifiedActiveSession();
    const userId = this.findVerifiedUserId();
    if (!userId) throw new Error('Verified account is missing its user id.');
    return userId;
  }

  private findVerifiedUserId(): string | null {
    const session = this.verifiedAuthSession;
    return session && (session.user_id || decodeJwtSubject(session.access_token));
  }

  get session(): Readonly<StoredSession> | null {
    return this.verifiedAuthSession;
  }

  /**
   * Returns a function that tells whether the account is still the same: false once the user has signed out or anybody
   * has signed in.
   */
  watchGeneration(): () => boolean {
    const generation = this.authGeneration;
    return () => generation === this.authGeneration;
  }

  /**
   * Changes the names in the present session, since its tokens may have been refreshed while the backend stored the
   * names.
   */
  setNames(first_name: string, last_name: string): void {
    if (!this.verifiedAuthSession) return;
    this.newestNames = { first_name, last_name };
    this.persistVerifiedSession({ ...this.verifiedAuthSession, ...this.newestNames });
  }

  /**
   * Verifies the session of a finished sign-in and adopts it, unless there is a newer sign-in or the caller no longer
   * waits.
   */
  async establishSession(
    tokens: Pick<StoredSession, 'access_token' | 'refresh_token'>,
    isStillWanted: () => boolean,
  ): Promise<SessionHandOverResult> {
    this.authGeneration += 1;
    const isCurrent = this.watchGeneration();
    const result = await this.verify(tokens);
    if (!isCurrent() || !isStillWanted()) return { ok: false, reason: 'invalid', message: 'Sign-in was superseded.' };
    if (!result.ok) {
      const { reason, message } = result;
      this.clearVerifiedAuthSession();
      if (reason === 'locked' || reason === 'invalid') this.store.clearSession();
      // Reports an "expired" token of a new sign-in as invalid. A token issued a moment ago can only seem expired
      // because of a wrong clock or a repeated exchange.
      return { ok: false, reason: reason === 'expired' ? 'invalid' : reason, message };
    }
    this.persistVerifiedSession(result.session);
    this.initializeShareThumbnailCacheForVerifiedUser();
    return { ok: true };
  }

  loadFreshestSession(): StoredSession | null {
    return this.store.loadFreshestSession();
  }

  canUnlockSession(): boolean {
    return this.store.canUnlockSession();
  }

  /**
   * Adopts a verified session and saves it. Leaves the pages' storage unchanged, because a page may be writing newer
   * tokens there right now.
   */
  persistVerifiedSession(session: StoredSession): void {
    services.signIn.setPendingAuthNotice(null);
    this.verifiedAuthSession = session;
    this.hasAskedForRefresh = false;
    this.store.saveSession(session);
  }

  private clearVerifiedAuthSession(): void {
    this.authGeneration += 1;
    this.verifiedAuthSession = null;
  }

  async restoreAuthenticatedApp(): Promise<void> {
    let session: StoredSession | null;
    try {
      session = this.loadFreshestSession();
    } catch (error) {
      if (!isAuthStorageUnlockError(error)) throw error;
      this.returnToAuthGateAfterStorageUnlockFailure(error);
      return;
    }
    if (!isUsable(session)) {
      // Signs out only if a session was verified, because a sign-in that is being verified must not be interrupted.
      if (this.verifiedAuthSession) this.clearVerifiedAuthSession();
      services.signIn.createAuthWindow();
      return;
    }
    this.verifiedAuthSession = session;
    this.initializeShareThumbnailCacheForVerifiedUser();
    services.lifecycle.bootAuthenticatedApp();
    this.revalidateStoredSessionInBackground(session);
  }

  /** Prepares the thumbnail cache in the background, so that the sign-in doesn't wait for it. */
  private initializeShareThumbnailCacheForVerifiedUser(): void {
    const userId = this.findVerifiedUserId();
    if (!userId) return;
    services.sharing
      .openShareThumbnailCache(userId)
      .catch((error) => console.warn('[share-thumbnail-cache] startup cleanup failed:', error));
  }

  /** Verifies the signed-in account's session with the backend. Only one verification runs at a time. */
  private revalidateStoredSessionInBackground(session: StoredSession): void {
    if (this.isRevalidating) return;
    this.isRevalidating = true;
    void this.revalidate(session);
  }

  private async revalidate(session: StoredSession): Promise<void> {
    const generation = this.authGeneration;
    this.newestNames = null;
    try {
      const result = await this.verify(session);
      if (generation !== this.authGeneration) return;
      if (result.ok) this.adoptVerification(result.session);
      else if (result.reason === 'locked' || result.reason === 'invalid') {
        this.returnToAuthGateFromRevokedSession(result.reason);
      } else if (result.reason === 'expired') {
        this.revalidateAfterRefresh();
      } else {
        const skipped = `[auth] keeping local session after background revalidation skipped: ${result.reason}`;
        console.warn(skipped, result.message);
      }
    } finally {
      this.isRevalidating = false;
      // Stores the newest tokens that the backend has accepted, for the next start.
      const newer = generation === this.authGeneration ? this.findNewerTokens(session) : null;
      if (newer) this.revalidateStoredSessionInBackground(newer);
    }
  }

  /** Adopts the account data that the backend has just confirmed, unless another account is signed in now. */
  private adoptVerification(verified: StoredSession): void {
    if (this.findVerifiedUserId() !== verified.user_id) return;
    const { access_token, refresh_token, expires_at } = this.findNewerTokens(verified) ?? verified;
    this.persistVerifiedSession({ ...verified, ...this.newestNames, access_token, refresh_token, expires_at });
  }

  /** Returns the session with newer tokens that a page has stored in the meantime, or null if there are none. */
  private findNewerTokens(checked: StoredSession): StoredSession | null {
    try {
      const freshest = this.loadFreshestSession();
      const isSameUser = freshest !== null && freshest.user_id === this.verifiedAuthSession?.user_id;
      return isSameUser && freshest.refresh_token !== checked.refresh_token ? freshest : null;
    } catch (error) {
      console.warn('[auth] could not read the session again after its verification:', error);
      return null;
    }
  }

  private revalidateAfterRefresh(): void {
    this.pendingRevalidationAfterRefresh = true;
    if (!this.hasAskedForRefresh) void this.revalidateOnceRefreshed();
    this.deferredRevalidationTimer ??= setTimeout(() => {
      this.hasAskedForRefresh = false;
      this.runDeferredRevalidationIfPending();
    }, DEFERRED_REVALIDATION_FALLBACK_MS).unref();
    console.info('[auth] access token expired; deferring revalidation until renderer refresh');
  }

  private async revalidateOnceRefreshed(): Promise<void> {
    this.hasAskedForRefresh = true;
    const generation = this.authGeneration;
    const succeeded = await this.requestTokenRefresh();
    if (succeeded && generation === this.authGeneration) this.runDeferredRevalidationIfPending();
  }

  /**
   * Adopts the session that a page has stored, usually with new tokens. The next start and the next verification need
   * them.
   */
  adoptClientSession(clientSession: string): void {
    const rotated = this.store.mirrorAuthStorageSessionIntoStoredSession(clientSession);
    if (rotated && this.verifiedAuthSession) {
      const { access_token, refresh_token, expires_at } = rotated;
      this.verifiedAuthSession = { ...this.verifiedAuthSession, access_token, refresh_token, expires_at };
      this.revalidateStoredSessionInBackground(this.verifiedAuthSession);
    }
    this.runDeferredRevalidationIfPending();
  }

  /** Verifies a session whose access token had expired and has now been refreshed. */
  private runDeferredRevalidationIfPending(): void {
    if (this.deferredRevalidationTimer) clearTimeout(this.deferredRevalidationTimer);
    this.deferredRevalidationTimer = null;
    if (!this.pendingRevalidationAfterRefresh) return;
    this.pendingRevalidationAfterRefresh = false;
    try {
      const session = this.loadFreshestSession();
      if (isUsable(session)) this.revalidateStoredSessionInBackground(session);
    } catch (error) {
      if (!isAuthStorageUnlockError(error)) throw error;
      this.returnToAuthGateAfterStorageUnlockFailure(error);
    }
  }

  returnToAuthGateFromRevokedSession(reason: string): void {
    if (services.screenRecorder.recording) {
      // Postpones the sign-out until the recording ends, because closing the dock would end the recording. The stored
      // session is removed now, so that the next start asks for a sign-in even after a quit in the meantime.
      this.store.clearSession();
      const isCurrent = this.watchGeneration();
      const tryAgain = () => isCurrent() && this.returnToAuthGateFromRevokedSession(reason);
      setTimeout(tryAgain, RECORDING_CHECK_MS).unref();
      return;
    }
    console.warn(`[auth] stored session rejected during background revalidation: ${reason}`);
    // Keeps the editors' unsaved work for the next sign-in, because the user didn't choose to sign out.
    services.editorRecovery.markAllActiveRecoverable();
    this.tearDownToAuthGate();
  }

  /** Signs out without closing any windows. */
  clearAuthAfterStorageUnlockFailure(error: unknown): void {
    console.error('[auth] could not unlock stored auth session; clearing local auth state', error);
    this.clearVerifiedAuthSession();
    this.store.clearSession();
    services.signIn.setPendingAuthNotice(AUTH_STORAGE_UNLOCK_NOTICE);
  }

  private returnToAuthGateAfterStorageUnlockFailure(error: unknown): void {
    this.clearAuthAfterStorageUnlockFailure(error);
    services.editorRecovery.markAllActiveRecoverable();
    this.tearDownToAuthGate();
  }

  /** Signs out on this machine and replaces all windows with the sign-in window. */
  tearDownToAuthGate(): void {
    const userId = this.findVerifiedUserId();
    if (userId) {
      services.sharing
        .clearShareThumbnailCache(userId)
        .catch((error) => console.warn('[share-thumbnail-cache] could not be cleared:', error));
    }
    this.clearVerifiedAuthSession();
    this.store.clearSession();

    // Removes the signed-in user's shortcuts, status menu and menu items, because there is no session now.
    services.globalShortcuts.registerDockGlobalShortcuts();
    applyStatusMenuPreference();
    services.shell.buildApplicationMenu();

    // Closes the editors before opening the sign-in window, which would cover their questions about unsaved work.
    const answers = services.editorWindows.closeEditors();
    for (const window of BrowserWindow.getAllWindows()) {
      // Keeps an open sign-in window and running exports, and closes all other windows.
      if (window.isDestroyed() || window === appWindows.auth || isExportPage(window.webContents)) continue;
      window.close();
    }
    appWindows.dock = null;
    appWindows.permissions = null;
    services.signIn.createAuthWindow(answers);
  }
}
