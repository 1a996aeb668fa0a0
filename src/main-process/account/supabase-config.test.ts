/*
 * Checks which source supplies the backend's address and key, with two temporary folders as the
 * scripts' folder and the working folder. The first test adds sources from the weakest to the
 * strongest and reads again after each step. The second turns development mode off and expects
 * files in the working folder to have no effect.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState } from '../app-state';
import { temporaryFolder } from '../testing/temporary-folder';
import { readSupabaseConfig } from './supabase-config';

let scriptsFolder: string;
let workingFolder: string;

beforeEach(() => {
  scriptsFolder = temporaryFolder();
  workingFolder = temporaryFolder();
  vi.spyOn(process, 'cwd').mockReturnValue(workingFolder);
  for (const name of ['SUPABASE_URL', 'SUPABASE_PUBLISHABLE_KEY', 'SUPABASE_ANON_KEY']) {
    // Removes the variables, so that values from the shell that runs the tests can't win over the
    // files.
    vi.stubEnv(name, undefined);
    vi.stubEnv(`VITE_${name}`, undefined);
  }
  appState.isDev = true;
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

const read = () => readSupabaseConfig(scriptsFolder);

test('the environment wins over the local file, which wins over the build', () => {
  expect(read()).toBeNull();
  writeFileSync(
    path.join(scriptsFolder, 'supabase-runtime-config.json'),
    '{"supabaseUrl":"https://build","supabaseAnonKey":"build-key"}',
  );
  expect(read()).toEqual({ url: 'https://build', anonKey: 'build-key' });

  writeFileSync(path.join(workingFolder, '.env.local'), 'SUPABASE_ANON_KEY=old\nSUPABASE_PUBLISHABLE_KEY = "new"');
  // The address still comes from the build, because each of the two settings is looked up by
  // itself.
  expect(read()).toEqual({ url: 'https://build', anonKey: 'new' });
  vi.stubEnv('SUPABASE_ANON_KEY', 'environment');
  vi.stubEnv('SUPABASE_URL', 'https://main');
  vi.stubEnv('VITE_SUPABASE_URL', 'https://pages');
  expect(read()).toEqual({ url: 'https://pages', anonKey: 'environment' });

  vi.stubEnv('VITE_SUPABASE_URL', '');
  expect(read()).toBeNull();
});

test('an installed application sends no token to a host that the working folder names', () => {
  appState.isDev = false;
  const content = '{"supabaseUrl":"https://folder","supabaseAnonKey":"key"}';
  mkdirSync(path.join(workingFolder, 'src/main-process'), { recursive: true });
  writeFileSync(path.join(workingFolder, 'src/main-process/supabase-runtime-config.json'), content);
  writeFileSync(path.join(workingFolder, '.env.local'), 'SUPABASE_URL=https://folder\nSUPABASE_ANON_KEY=key');
  expect(read()).toBeNull();
});
