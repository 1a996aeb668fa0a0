import { isJsonObject } from '#contracts/base/json';
import { readSupabaseConfig } from './supabase-config';

const ANSWER_LIMIT_MS = 30_000;

/**
 * Calls the backend as the user. Its own library takes longer to load than the first window, and would want to refresh
 * the session, which is for the pages alone.
 */
export async function callBackend(accessToken: string, method: 'GET' | 'POST' | 'PUT', path: string, body?: object) {
  const config = readSupabaseConfig();
  if (!config) throw new Error('Supabase auth is not configured.');
  const response = await fetch(`${config.url.replace(/\/+$/, '')}${path}`, {
    method,
    headers: { apikey: config.anonKey, Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
  });
  const answer: unknown = await response.json().catch(() => null);
  return { isOk: response.ok, status: response.status, answer: isJsonObject(answer) ? answer : {} };
}

/** The backend's own words for a refusal. */
export const messageOfAnswer = ({ message, msg }: Record<string, unknown>): string | undefined =>
  [message, msg].find((text): text is string => typeof text === 'string' && text !== '');
