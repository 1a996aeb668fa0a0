import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { isJsonObject } from '#contracts/base/json';
import type { StoredSession } from '../services';
import { writeFileAtomicSync } from '../shell/files/write-file-atomic';
import { decodeSecureJson, encodeSecureJson, type SecureJsonCrypto } from './secure-json';

/** Storage key under which the pages' backend clients keep their session. */
export const AUTH_STORAGE_KEY = SUPABASE_STORAGE_KEY;

/** Error for a session file that can't be decrypted, because the system no longer has its key. */
class AuthStorageUnlockError extends Error {
  override readonly name = 'AuthStorageUnlockError';

  constructor(
    readonly filePath: string,
    cause: unknown,
  ) {
    super('Could not unlock encrypted auth storage.', { cause });
  }
}

export const isAuthStorageUnlockError = (error: unknown): error is AuthStorageUnlockError =>
  error instanceof AuthStorageUnlockError;

interface TokenPair {
  access_token: string;
  refresh_token: string;
  expires_at: number;
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';
const isAllowedKey = (key: string) => key === AUTH_STORAGE_KEY || key.startsWith(`${AUTH_STORAGE_KEY}-`);

/** Returns the tokens from a session stored by a page's client, if it belongs to this user. */
function parseRotatedTokens(clientSession: string | null, userId: string | undefined): TokenPair | null {
  let parsed: unknown;
  try {
    parsed = JSON.parse(clientSession ?? '');
  } catch {
    return null;
  }
  if (!isJsonObject(parsed)) return null;
  const { access_token, refresh_token, expires_at, user } = parsed;
  if (userId !== undefined && !(isJsonObject(user) && user.id === userId)) return null;
  if (!isFilled(access_token) || !isFilled(refresh_token) || !Number.isFinite(expires_at)) return null;
  return { access_token, refresh_token, expires_at: expires_at as number };
}

/**
 * Reads and writes the two encrypted files of the signed-in account: the session that the main process verified last,
 * and the storage of the pages' backend clients, which refresh the tokens about once an hour. Each file is read once
 * per run.
 */
export class AuthStore {
  /** The cached session; undefined until the file has been read. */
  private session: StoredSession | null | undefined;
  private storage: Record<string, unknown> | undefined;

  /** The folder is given as a function, because it isn't known yet when modules load. */
  constructor(
    private readonly getFolder: () => string,
    private readonly crypto: SecureJsonCrypto,
  ) {}

  private sessionPath = () => path.join(this.getFolder(), 'auth.bin');
  private storagePath = () => path.join(this.getFolder(), 'auth-storage.bin');

  private read(filePath: string): unknown {
    try {
      if (!existsSync(filePath)) return null;
      const { value, reencrypt } = this.unlock(filePath, readFileSync(filePath));
      if (reencrypt) this.reencrypt(filePath, value);
      return value;
    } catch (error) {
      if (isAuthStorageUnlockError(error)) throw error;
      console.error('[auth] failed to read encrypted auth data:', error);
      return null;
    }
  }

  private unlock(filePath: string, bytes: Buffer) {
    try {
      return decodeSecureJson(bytes, this.crypto);
    } catch (error) {
      throw new AuthStorageUnlockError(filePath, error);
    }
  }

  private reencrypt(filePath: string, value: unknown): void {
    try {
      this.write(filePath, value);
    } catch (error) {
      console.error('[auth] failed to re-encrypt legacy plaintext auth data:', error);
    }
  }

  private write(filePath: string, value: unknown): void {
    writeFileAtomicSync(filePath, encodeSecureJson(value, this.crypto));
  }

  loadSession(): StoredSession | null {
    if (this.session === undefined) {
      // Marks the session as read before reading it, so that only the first caller gets the error of a file that can't
      // be decrypted.
      this.session = null;
      const stored = this.read(this.sessionPath());
      if (isJsonObject(stored)) this.session = stored as unknown as StoredSession;
    }
    return this.session;
  }

  /** Saves the session. Never throws: without the file, the next start asks for a sign-in, but this run continues. */
  saveSession(session: StoredSession): void {
    try {
      this.write(this.sessionPath(), session);
      this.session = session;
    } catch (error) {
      console.error('[auth] failed to save session:', error);
    }
  }

  /** Whether the system's key is available and can decrypt the stored session. */
  canUnlockSession(): boolean {
    try {
      this.crypto.decrypt(readFileSync(this.sessionPath()));
      return true;
    } catch {
      return false;
    }
  }

  /**
   * Returns the stored session with its newest tokens, because the backend treats a reused token as stolen and ends the
   * sign-in.
   */
  loadFreshestSession(): StoredSession | null {
    const session = this.loadSession();
    if (session?.access_status !== 'active') return session;
    const rotated = parseRotatedTokens(this.getAuthStorageItem(AUTH_STORAGE_KEY), session.user_id);
    if (!rotated || rotated.expires_at <= (session.expires_at ?? 0)) return session;
    console.info('[auth] booting with rotated tokens from auth storage');
    return { ...session, ...rotated };
  }

  /** Adopts tokens that a page's client has just stored. Returns null if nothing has changed. */
  mirrorAuthStorageSessionIntoStoredSession(clientSession: string): StoredSession | null {
    const session = this.loadSession();
    // Updates only a verified session, because a sign-in that isn't verified yet must not become one.
    if (session?.access_status !== 'active') return null;
    const rotated = parseRotatedTokens(clientSession, session.user_id);
    if (!rotated) return null;
    if (rotated.access_token === session.access_token && rotated.refresh_token === session.refresh_token) return null;
    const updated = { ...session, ...rotated };
    this.saveSession(updated);
    return updated;
  }

  clearSession(): void {
    for (const filePath of [this.sessionPath(), this.storagePath()]) {
      try {
        rmSync(filePath, { force: true });
      } catch (error) {
        console.error('[auth] failed to clear session:', error);
      }
    }
    this.session = null;
    this.storage = {};
  }

  private loadStorage(): Record<string, unknown> {
    if (!this.storage) {
      const stored = this.read(this.storagePath());
      this.storage = isJsonObject(stored) ? stored : {};
    }
    return this.storage;
  }

  private saveStorage(storage: Record<string, unknown>): void {
    this.write(this.storagePath(), storage);
    this.storage = storage;
  }

  getAuthStorageItem(key: string): string | null {
    const value = isAllowedKey(key) ? this.loadStorage()[key] : null;
    return typeof value === 'string' ? value : null;
  }

  setAuthStorageItem(key: string, value: string): void {
    if (isAllowedKey(key)) this.saveStorage({ ...this.loadStorage(), [key]: value });
  }

  removeAuthStorageItem(key: string): void {
    if (!isAllowedKey(key)) return;
    const { [key]: _removed, ...others } = this.loadStorage();
    this.saveStorage(others);
  }
}
