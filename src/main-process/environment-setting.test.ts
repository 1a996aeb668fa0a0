/*
 * Checks that a packaged application ignores environment variables that name its system or
 * services, while an unpackaged one obeys them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { readSupabaseConfig } from './account/supabase-config';
import { platform } from './platform';
import { readAnalyticsSettings } from './shell/analytics/analytics-settings';
import { app } from './testing/electron-double';
import { temporaryFolder } from './testing/temporary-folder';

afterEach(() => vi.unstubAllEnvs());

test('an installed application on the real runtime takes neither system nor services from its environment', () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'aix');
  for (const name of ['VITE_SUPABASE_URL', 'SUPABASE_PUBLISHABLE_KEY', 'POSTHOG_HOST', 'POSTHOG_PROJECT_API_KEY'])
    vi.stubEnv(name, 'https://of-another-project.example');
  app.isPackaged = false;
  const read = () => [platform(), readSupabaseConfig(temporaryFolder()), readAnalyticsSettings(temporaryFolder())];
  // While this entry is set, even a packaged application reads its environment, so the last
  // expectation needs it gone.
  delete process.versions.standIn;
  expect(read()).toEqual(['aix', expect.anything(), expect.anything()]);
  app.isPackaged = true;
  // With the variables ignored, the real platform remains, and both services count as not
  // configured.
  expect(read()).toEqual([process.platform, null, null]);
});
