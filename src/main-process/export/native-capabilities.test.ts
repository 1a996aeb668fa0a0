/*
 * Puts small shell scripts in the helper's place and checks how their answers are converted, and
 * which of them are cached.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { appState } from '../app-state';
import { provideHelper } from '../testing/provide-helper';
import { temporaryFolder } from '../testing/temporary-folder';
import { getNativeExportCapabilities } from './native-capabilities';

// Gets the probe past its macOS check on any system.
vi.mock('../platform', () => ({ isMac: () => true, platform: () => 'darwin' }));

test('a failed probe is tried again, and a good answer is shared and kept', async () => {
  const folder = temporaryFolder();
  const runs = path.join(folder, 'runs');
  appState.isDev = false;
  // The first script fails in JSON.parse, the second through its exit code despite valid JSON. If
  // a failure stayed cached, the next script would never run.
  for (const script of ['echo no JSON', `echo '{"available":true}'; exit 1`]) {
    provideHelper(folder, 'lumarek-export-helper', script);
    expect(await getNativeExportCapabilities()).toMatchObject({ version: 'error', available: false });
  }

  // The 1 becomes true, the 4 is dropped because it isn't a string, and the missing version
  // becomes 'unknown'.
  const answer = '{"available":1,"supportedOutputModes":["mp4",4]}';
  // Appends a line per run, so the single line read at the end proves that three calls shared one
  // run.
  provideHelper(folder, 'lumarek-export-helper', `echo "$@" >> '${runs}'; echo '${answer}'`);
  const [first] = await Promise.all([getNativeExportCapabilities(), getNativeExportCapabilities()]);
  expect(first).toMatchObject({
    version: 'unknown',
    platform: 'darwin',
    available: true,
    supportedOutputModes: ['mp4'],
  });
  expect(await getNativeExportCapabilities()).toEqual(first);
  expect(readFileSync(runs, 'utf8')).toBe('--capabilities\n');
});
