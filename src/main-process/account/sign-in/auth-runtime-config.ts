/** A remote setting that can turn off the sign-in's captcha without a new release. */
import type { AuthRuntimeConfig } from '#contracts/account/account';
import { isJsonObject } from '#contracts/base/json';
import { appState } from '../../app-state';
import { readBuildSettings } from '../../build-settings';
import { callService, jsonOf } from '../../call-service';
import { readEnvironmentSetting } from '../../environment-setting';

const DEFAULT_CONFIG: AuthRuntimeConfig = { turnstileEnabled: true };
const SUCCESS_CACHE_MS = 60_000;
const FAILURE_CACHE_MS = 5000;
const FETCH_LIMIT_MS = 3000;

let cached: { config: AuthRuntimeConfig; validUntil: number } | null = null;
let fetching: Promise<AuthRuntimeConfig> | null = null;

const parseAuthRuntimeConfig = (value: unknown): AuthRuntimeConfig => ({
  turnstileEnabled: !(isJsonObject(value) && value.turnstile === 'disabled'),
});

/** Returns the address of the remote setting that can turn off the captcha. It is on the server of the update feed. */
function findAuthRuntimeConfigUrl(): URL {
  const server =
    readEnvironmentSetting('LUMAREK_UPDATE_URL') ?? readBuildSettings('update-runtime-config.json').updateUrl;
  if (typeof server !== 'string') throw new Error('This build names no update server.');
  const url = new URL('/app/auth-runtime-config.json', server);
  if (url.protocol !== 'https:' && !appState.isDev) throw new Error(`"${url.origin}" is no HTTPS address.`);
  return url;
}

async function fetchConfig(): Promise<AuthRuntimeConfig> {
  try {
    const response = await callService(findAuthRuntimeConfigUrl().href, { redirect: 'follow' }, FETCH_LIMIT_MS);
    if (!response.ok) throw new Error(`auth runtime config ${response.status}`);
    cached = { config: parseAuthRuntimeConfig(jsonOf(response)), validUntil: Date.now() + SUCCESS_CACHE_MS };
  } catch (error) {
    console.warn('[auth] could not load runtime config:', error);
    cached = { config: DEFAULT_CONFIG, validUntil: Date.now() + FAILURE_CACHE_MS };
  }
  return cached.config;
}

/** Reads whether the sign-in needs a captcha. Never throws: after an error, the captcha stays on. */
export async function getAuthRuntimeConfig({ forceRefresh = false } = {}): Promise<AuthRuntimeConfig> {
  if (!forceRefresh && cached && Date.now() < cached.validUntil) return cached.config;
  fetching ??= fetchConfig().finally(() => {
    fetching = null;
  });
  return fetching;
}
