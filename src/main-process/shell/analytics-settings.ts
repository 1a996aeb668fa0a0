import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { appState } from '../app-state';
import { readDevelopmentSettings } from '../development-settings';

/** What the build left beside the main-process scripts. */
function readBuildSettings(scriptsFolder: string): Record<string, unknown> {
  const folders = [scriptsFolder, ...(appState.isDev ? [path.resolve('src/main-process')] : [])];
  const filePath = folders.map((folder) => path.join(folder, 'posthog-runtime-config.json')).find(existsSync);
  try {
    return (filePath && JSON.parse(readFileSync(filePath, 'utf8'))) || {};
  } catch {
    return {};
  }
}

/** The project key and the address of the analytics service; null when one is missing, which switches analytics off. */
export function readAnalyticsSettings(
  scriptsFolder = import.meta.dirname,
): { projectKey: string; serviceUrl: string } | null {
  const development = readDevelopmentSettings();
  const build = readBuildSettings(scriptsFolder);
  // An empty value is a value too: it wins over the sources after it.
  const projectKey =
    process.env.POSTHOG_PROJECT_API_KEY ?? development.POSTHOG_PROJECT_API_KEY ?? build.posthogProjectApiKey;
  const serviceUrl = process.env.POSTHOG_HOST ?? development.POSTHOG_HOST ?? build.posthogHost;
  if (typeof projectKey !== 'string' || typeof serviceUrl !== 'string' || !projectKey || !serviceUrl) return null;
  return { projectKey, serviceUrl };
}
