import { readBuildSettings } from '../../build-settings';
import { readDevelopmentSettings } from '../../development-settings';
import { readEnvironmentSetting } from '../../environment-setting';

/** Returns the analytics service's key and address. Null if one is missing, which turns analytics off. */
export function readAnalyticsSettings(scriptsFolder?: string): { projectKey: string; serviceUrl: string } | null {
  const development = readDevelopmentSettings();
  const build = readBuildSettings('posthog-runtime-config.json', scriptsFolder);
  // Reads the key of the analytics project. An empty key turns analytics off.
  const projectKey =
    readEnvironmentSetting('POSTHOG_PROJECT_API_KEY') ??
    development.POSTHOG_PROJECT_API_KEY ??
    build.posthogProjectApiKey;
  const serviceUrl = readEnvironmentSetting('POSTHOG_HOST') ?? development.POSTHOG_HOST ?? build.posthogHost;
  if (typeof projectKey !== 'string' || typeof serviceUrl !== 'string' || !projectKey || !serviceUrl) return null;
  return { projectKey, serviceUrl };
}
