import { isJsonObject } from '#contracts/base/json';
import { callService, jsonOf } from '../call-service';
import { readSupabaseConfig } from './supabase-config';

/**
 * Calls the backend as the user. Its client library isn't used here: it loads too slowly and would refresh the session,
 * which only pages may do.
 */
export async function callBackend(accessToken: string, method: 'GET' | 'POST' | 'PUT', path: string, body?: object) {
  const config = readSupabaseConfig();
  if (!config) throw new Error('Supabase auth is not configured.');
  const response = await callService(`${config.url.replace(/\/+$/, '')}${path}`, {
    method,
    headers: { apikey: config.anonKey, Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  });
  const answer = jsonOf(response);
  return { isOk: response.ok, status: response.status, answer: isJsonObject(answer) ? answer : {} };
}

/** Returns the backend's error message. */
export const messageOfAnswer = ({ message, msg }: Record<string, unknown>): string | undefined =>
  [message, msg].find((text): text is string => typeof text === 'string' && text !== '');
