/*
 * Checks which source supplies the analytics settings when several have a value, and when there
 * are none. Every test gets two empty temporary folders, one as the working folder and one for the
 * scripts of the build, and fills them with the files it needs.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState } from '../../app-state';
import { temporaryFolder } from '../../testing/temporary-folder';
import { readAnalyticsSettings } from './analytics-settings';

let workingFolder: string;
let scriptsFolder: string;

beforeEach(() => {
  workingFolder = temporaryFolder();
  scriptsFolder = temporaryFolder();
  // Relative paths and `.env.local` are looked up from here, so the real project's files stay out
  // of the tests.
  vi.spyOn(process, 'cwd').mockReturnValue(workingFolder);
  // Removes variables that the machine running the tests may have set.
  vi.stubEnv('POSTHOG_PROJECT_API_KEY', undefined);
  vi.stubEnv('POSTHOG_HOST', undefined);
  appState.isDev = true;
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

const writeBuildFile = (folder: string, text: string) => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, 'posthog-runtime-config.json'), text);
};
/**
 * The name appears in both values, so a result shows which file it came from.
 */
const buildFile = (name: string) => `{"posthogProjectApiKey":"${name}-key","posthogHost":"https://${name}"}`;

test('the environment wins over the local file, which wins over the build', () => {
  expect(readAnalyticsSettings(scriptsFolder)).toBeNull();

  writeBuildFile(path.join(workingFolder, 'src/main-process'), buildFile('source'));
  expect(readAnalyticsSettings(scriptsFolder)).toEqual({ projectKey: 'source-key', serviceUrl: 'https://source' });

  writeBuildFile(scriptsFolder, buildFile('build'));
  expect(readAnalyticsSettings(scriptsFolder)).toEqual({ projectKey: 'build-key', serviceUrl: 'https://build' });

  // The comment, the lower-case name and the line without a value have no effect. The later
  // assignment wins, without its spaces and quotes, and the key still comes from the build.
  writeFileSync(
    path.join(workingFolder, '.env.local'),
    `#POSTHOG_HOST=no\nposthog_host=no\nPOSTHOG_HOST=first\r\n  POSTHOG_HOST = "https://local"\r\nOTHER`,
  );
  expect(readAnalyticsSettings(scriptsFolder)).toEqual({ projectKey: 'build-key', serviceUrl: 'https://local' });

  vi.stubEnv('POSTHOG_HOST', 'https://environment');
  expect(readAnalyticsSettings(scriptsFolder)?.serviceUrl).toBe('https://environment');
  // An empty variable isn't skipped in favour of the build's key, so the key is missing and the
  // result is null.
  vi.stubEnv('POSTHOG_PROJECT_API_KEY', '');
  expect(readAnalyticsSettings(scriptsFolder)).toBeNull();
});

test('a damaged file of the build switches analytics off', () => {
  writeBuildFile(path.join(workingFolder, 'src/main-process'), buildFile('source'));
  // The intact file in the source folder must not step in for the damaged one.
  writeBuildFile(scriptsFolder, '{');
  expect(readAnalyticsSettings(scriptsFolder)).toBeNull();
});

test('an installed application obeys no file of the folder it was started in', () => {
  appState.isDev = false;
  writeBuildFile(path.join(workingFolder, 'src/main-process'), buildFile('source'));
  writeFileSync(path.join(workingFolder, '.env.local'), 'POSTHOG_PROJECT_API_KEY=k\nPOSTHOG_HOST=h');
  expect(readAnalyticsSettings(scriptsFolder)).toBeNull();
});
