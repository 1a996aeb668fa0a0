/** Under this name the pages' backend client keeps its session. */
export const SUPABASE_STORAGE_KEY = 'pelmo-supabase-auth';

/** The answer of an account action; the message is shown to the user as it stands. */
export type AccountResult<Given = unknown> = ({ ok: true } & Given) | { ok: false; message: string };

export interface AuthStatus {
  loggedIn: boolean;
  email: string | null;
  firstName: string | null;
  lastName: string | null;
  avatarDataUrl: string | null;
}

/** Of a first or a last name. */
export const MAX_NAME_LENGTH = 32;

export interface ProfileNames {
  firstName: string;
  lastName: string;
}

export type AuthLockAcquireResult = { ok: true; token: string } | { ok: false; reason: 'busy' };

export interface AuthRuntimeConfig {
  /** The sign-in page must pass its captcha. */
  turnstileEnabled: boolean;
}

/** Whether mail can reach an address; "unknown" speaks neither for nor against it. */
export type EmailDomainStatus = 'has-mx' | 'no-mx' | 'unknown';

/** The backend session that the sign-in page hands over. */
export interface EstablishedSession {
  access_token: string;
  refresh_token: string;
  /** Seconds since the Unix epoch. */
  expires_at?: number;
  email?: string;
}

export type SessionHandOverResult =
  { ok: true } | { ok: false; reason: 'invalid' | 'unconfigured' | 'unavailable' | 'locked'; message: string };
