// Reads the settings of a release. `packaging/release.example.json` shows all of them.
import { readFileSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';

const text = v.pipe(v.string(), v.nonEmpty());
const httpsUrl = v.pipe(v.string(), v.url(), v.startsWith('https://', 'A packaged build speaks HTTPS only.'));
const httpsOrigin = v.pipe(
  httpsUrl,
  v.transform((address) => new URL(address).origin),
);

/** Describes the settings of a release. Paths in them are relative to the settings file's folder. */
function settingsIn(folder) {
  const filePath = v.pipe(
    text,
    v.transform((name) => path.resolve(folder, name)),
  );
  return v.strictObject({
    backend: v.strictObject({ url: httpsOrigin, publishableKey: text }),
    captchaSiteKey: v.optional(text),
    shareServiceUrl: httpsOrigin,
    websiteUrl: v.optional(httpsOrigin),
    updates: v.strictObject({ feedUrl: httpsUrl, signingKeyFile: filePath }),
    analytics: v.optional(v.strictObject({ host: httpsOrigin, projectKey: text })),
    speechModel: v.optional(
      v.strictObject({
        url: v.optional(httpsUrl),
        bytes: v.pipe(v.number(), v.integer(), v.minValue(1)),
        sha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/i)),
      }),
    ),
    helpersFolder: v.optional(filePath),
  });
}

export function readReleaseSettings(file) {
  const result = v.safeParse(settingsIn(path.dirname(file)), JSON.parse(readFileSync(file, 'utf8')));
  if (result.success) return result.output;
  throw new Error(`The settings in "${file}" were refused.\n${v.summarize(result.issues)}`);
}

/** Returns the configuration files of the main process, by name. */
export const toRuntimeConfigs = ({ backend, shareServiceUrl, updates, analytics, speechModel }) => ({
  'supabase-runtime-config.json': { supabaseUrl: backend.url, supabaseAnonKey: backend.publishableKey },
  'share-runtime-config.json': { shareServiceUrl },
  'update-runtime-config.json': { updateUrl: updates.feedUrl },
  'posthog-runtime-config.json': { posthogProjectApiKey: analytics?.projectKey, posthogHost: analytics?.host },
  'speech-runtime-config.json': speechModel ?? {},
});

/** Returns the settings that are compiled into the pages. */
export const toPageVariables = ({ backend, captchaSiteKey, websiteUrl }) => ({
  VITE_SUPABASE_URL: backend.url,
  VITE_SUPABASE_PUBLISHABLE_KEY: backend.publishableKey,
  ...(captchaSiteKey && { VITE_TURNSTILE_SITE_KEY: captchaSiteKey }),
  ...(websiteUrl && { VITE_LUMAREK_WEBSITE_URL: websiteUrl }),
});
