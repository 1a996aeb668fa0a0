import { readBuildSettings } from '../../build-settings';
import { readDevelopmentSettings } from '../../development-settings';
import { readEnvironmentSetting } from '../../environment-setting';

/** The project key and the address of the analytics service; null when one is missing, which switches analytics off. */
export function readAnalyticsSettings(scriptsFolder?: string): { projectKey: string; serviceUrl: string } | null {
  const development = readDevelopmentSettings();
  const build = readBuildSettings('posthog-runtime-config.json', scriptsFolder);
  // An empty value is a value too: it wins over the sources after it.
  const projectKey =
    readEnvironmentSetting('POSTHOG_PROJECT_API_KEY') ??
    development.POSTHOG_PROJECT_API_KEY ??
    build.posthogProjectApiKey;
  const serviceUrl = readEnvironmentSetting('POSTHOG_HOST') ?? development.POSTHOG_HOST ?? build.posthogHost;
  if (typeof projectKey !== 'string' || typeof serviceUrl !== 'string' || !projectKey || !serviceUrl) return null;
  return { projectKey, serviceUrl };
}
