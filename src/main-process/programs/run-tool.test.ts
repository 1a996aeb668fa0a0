/*
 * Checks `runTool` and `runToolSync` with shell scripts that take the place of system tools.
 * `provideTool` writes a script and names its folder in an environment variable, so it has to be
 * called before the tool is run.
 */
import { chmodSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../testing/temporary-folder';
import { runTool, runToolSync } from './run-tool';

/** Installs a fake system tool in the folder that the simulated desktop uses. */
function provideTool(name: string, script: string): void {
  const folder = temporaryFolder();
  const file = path.join(folder, name);
  writeFileSync(file, `#!/bin/sh\n${script}\n`);
  chmodSync(file, 0o755);
  // Replaces the folder of an earlier call, so one provided tool is in effect at a time.
  vi.stubEnv('LUMAREK_SYSTEM_TOOLS', folder);
}

test('a tool of the desktop stand-in goes before the system’s, also when called by its full path', async () => {
  // `cat` ends only when its input is closed, so the calls without input also show that they don't
  // leave it open.
  provideTool('uname', 'echo "stand-in: $1, $(cat)"');
  // A shell would run `id` and split the text at the semicolon. It comes back unchanged only if it
  // is passed as a plain argument.
  const dangerous = '$(id); "x"';

  expect(await runTool('uname', [dangerous], { input: 'größer' })).toBe(`stand-in: ${dangerous}, größer\n`);
  expect(await runTool('/usr/bin/uname', ['-a'])).toBe('stand-in: -a, \n');
  expect(runToolSync('/usr/bin/uname', ['-a'], { timeoutMs: 5000 })).toBe('stand-in: -a, \n');
  expect(await runTool('/bin/echo', ['none here'])).toBe('none here\n');
});

test('a failure says what went wrong', async () => {
  provideTool('grab', 'echo "no such display" >&2; exit 3');
  await expect(runTool('grab', [])).rejects.toMatchObject({
    code: 3,
    message: 'no such display',
  });
  expect(() => runToolSync('grab', [], { timeoutMs: 5000 })).toThrow('no such display');
  await expect(runTool('lumarek-no-such-tool', [])).rejects.toThrow('ENOENT');
});

test('a time-out and an abort end the tool', async () => {
  const abort = new AbortController();
  const aborted = runTool('sleep', ['20'], { signal: abort.signal });
  abort.abort();
  await expect(aborted).rejects.toThrow('aborted');
  // `killed` tells a tool that was ended at the time limit from one that failed by itself.
  await expect(runTool('sleep', ['20'], { timeoutMs: 50 })).rejects.toMatchObject({ killed: true });
});
