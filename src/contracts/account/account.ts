/** The storage key under which the pages' backend client keeps its session. */
export const SUPABASE_STORAGE_KEY = 'pelmo-supabase-auth';

/** The result of an account action. The message is shown to the user unchanged. */
export type AccountResult<Given = unknown> = ({ ok: true } & Given) | { ok: false; message: string };

export interface AuthStatus {
  loggedIn: boolean;
  email: string | null;
  firstName: string | null;
  lastName: string | null;
  avatarDataUrl: string | null;
}

/** Maximum length of a first name and of a last name. */
export const MAX_NAME_LENGTH = 32;

export interface ProfileNames {
  firstName: string;
  lastName: string;
}

export type AuthLockAcquireResult = { ok: true; token: string } | { ok: false; reason: 'busy' };

export interface AuthRuntimeConfig {
  /** True if the sign-in page must solve a captcha. */
  turnstileEnabled: boolean;
}

/** Whether an address's domain accepts mail. "unknown" means that the check failed. */
export type EmailDomainStatus = 'has-mx' | 'no-mx' | 'unknown';

/** The backend session that the sign-in page passes to the main process. */
export interface EstablishedSession {
  access_token: string;
  refresh_token: string;
  /** Seconds since the Unix epoch. */
  expires_at?: number;
  email?: string;
}

export type SessionHandOverResult =
  { ok: true } | { ok: false; reason: 'invalid' | 'unconfigured' | 'unavailable' | 'locked'; message: string };
