/*
 * Tests hiding and restoring the desktop icons against fake `defaults` and `killall` scripts in a
 * temporary folder that also serves as home and user data folder. The scripts share three files:
 * `commands` logs each call, `setting` holds the last written value, and `shown` receives that
 * value when the fake Finder restarts. Tests replace a script to make a step fail or wait, then
 * compare these files with the flag and the launch agent. The service keeps its state in module
 * variables, so it carries over from test to test.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../testing/electron-double';
import { provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { desktopIcons } from './desktop-icons';
import { buildDesktopIconsLaunchAgentPlist, installDesktopIconsLaunchAgent } from './desktop-icons-launch-agent';

let folder: string;
const at = (name: string) => path.join(folder, name);

/** Installs fake system tools that behave like the Finder: a changed setting takes effect only after a restart. */
function provideFinder({ defaults = ':', killall = ':' } = {}): void {
  // The fourth argument of `defaults write com.apple.finder CreateDesktop true` is the value. The
  // injected snippet runs between the log entry and the change, so `exit 1` gives a call that is
  // logged but has no effect.
  provideTool(
    folder,
    'defaults',
    `echo "defaults $*" >> '${at('commands')}'; ${defaults}; echo "$4" > '${at('setting')}'`,
  );
  provideTool(
    folder,
    'killall',
    `echo "killall $*" >> '${at('commands')}'; ${killall}; cp '${at('setting')}' '${at('shown')}'`,
  );
}
/**
 * Reading also empties the log, so each call returns what has run since the previous one. Some
 * tests call it just to discard earlier commands.
 */
const commands = () => {
  const lines = existsSync(at('commands')) ? readFileSync(at('commands'), 'utf8').trim().split('\n') : [];
  rmSync(at('commands'), { force: true });
  return lines.map((line) => line.replace('defaults write com.apple.finder ', ''));
};
const areShown = () => readFileSync(at('shown'), 'utf8').trim() === 'true';
/** Whether both the flag and the launch agent that restore the icons are installed. */
const isRestoreInstalled = () => {
  const parts = ['desktop-icons-hidden.flag', 'Library/LaunchAgents/com.lumarek.restore-desktop-icons.plist'];
  const [flag, agent] = parts.map((name) => existsSync(at(name)));
  // Fails when just one of the two files exists. Inside `vi.waitFor`, such a half-finished state
  // therefore leads to another try.
  expect(flag).toBe(agent);
  return flag;
};

beforeEach(async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  folder = temporaryFolder();
  app.setPath('userData', folder);
  app.setPath('home', folder);
  provideFinder();
  // Shows the desktop icons again, which an earlier test may have left hidden.
  await desktopIcons.setDesktopIconsHidden(false);
  // Drops the commands of the reset above, which runs some only if the icons were still hidden.
  rmSync(at('commands'), { force: true });
  // Vitest runs the returned function after each test.
  return () => {
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  };
});

test('the icons go and come back, each with one restart of the Finder', async () => {
  // All four requests are queued at once, starting with visible icons. The second finds them
  // already hidden, so it returns false and runs no command, which leaves three changes with one
  // restart each.
  const changes = await Promise.all([true, true, false, true].map(desktopIcons.setDesktopIconsHidden));
  expect(changes).toEqual([true, false, true, true]);
  expect(commands()).toEqual(
    ['false', 'true', 'false'].flatMap((value) => [`CreateDesktop ${value}`, 'killall Finder']),
  );
  expect([areShown(), isRestoreInstalled()]).toEqual([false, true]);
  await desktopIcons.setDesktopIconsHidden(false);
  expect([areShown(), isRestoreInstalled()]).toEqual([true, false]);
});

test('what brings them back is there before they go', async () => {
  // Lists the agent's folder from inside the fake `defaults`, before the setting changes. The log
  // then holds the command at index 0 and the agent's file name at index 1.
  provideFinder({ defaults: `ls '${at('Library/LaunchAgents')}' >> '${at('commands')}'` });
  await desktopIcons.setDesktopIconsHidden(true);
  expect(commands()[1]).toBe('com.lumarek.restore-desktop-icons.plist');
});

test('a Finder that doesn’t restart keeps its icons, also at its next start', async () => {
  provideFinder({ killall: 'exit 1' });
  expect(await desktopIcons.setDesktopIconsHidden(true)).toBe(false);
  // Hiding had already written `false` when the restart failed. Without the revert, the Finder
  // would hide the icons whenever it next starts.
  expect(readFileSync(at('setting'), 'utf8')).toBe('true\n');
  expect(isRestoreInstalled()).toBe(false);
});

test('icons that can’t be shown again stay under the care of the next start', async () => {
  await desktopIcons.setDesktopIconsHidden(true);
  provideFinder({ killall: 'exit 1' });
  expect(await desktopIcons.setDesktopIconsHidden(false)).toBe(false);
  // This attempt fails at `killall` too, and returns before it would remove the flag and the
  // agent.
  desktopIcons.restoreBeforeQuit();
  expect(isRestoreInstalled()).toBe(true);

  provideFinder();
  commands();
  desktopIcons.restoreAfterCrash();
  // The restore returns no promise, so the test has to poll. Removing the two files is its last
  // step, so the icons are back by then.
  await vi.waitFor(() => expect(isRestoreInstalled()).toBe(false));
  expect([areShown(), commands()]).toEqual([true, ['CreateDesktop true', 'killall Finder']]);
});

test('a start removes an agent that has brought the icons back but not deleted itself', async () => {
  installDesktopIconsLaunchAgent();
  // Leaves the agent's file alone, which is enough for a restore to count as owed.
  rmSync(at('desktop-icons-hidden.flag'));
  desktopIcons.restoreAfterCrash();
  await vi.waitFor(() => expect(isRestoreInstalled()).toBe(false));
});

test('a hiding that fails leaves the care of icons that a crash has left hidden', async () => {
  installDesktopIconsLaunchAgent();
  provideFinder({ defaults: 'exit 1' });
  desktopIcons.restoreAfterCrash();
  // The failed restore is ahead in the queue, so awaiting this request waits for both. Hiding
  // found the files already there when it began, and so keeps them after its own failure.
  expect(await desktopIcons.setDesktopIconsHidden(true)).toBe(false);
  expect(isRestoreInstalled()).toBe(true);
});

test('a quit waits until the icons are back, and does nothing when they are there', async () => {
  desktopIcons.restoreBeforeQuit();
  expect(commands()).toEqual([]);
  await desktopIcons.setDesktopIconsHidden(true);
  // Runs its tools synchronously, so the result can be checked on the next line without waiting.
  desktopIcons.restoreBeforeQuit();
  expect([areShown(), isRestoreInstalled()]).toEqual([true, false]);
});

test('a quit that is called off hides them again, unless nobody wants that any more', async () => {
  await desktopIcons.setDesktopIconsHidden(true);
  desktopIcons.restoreBeforeQuit();
  desktopIcons.resumeAfterQuit();
  await vi.waitFor(() => expect([areShown(), isRestoreInstalled()]).toEqual([false, true]));

  desktopIcons.restoreBeforeQuit();
  // An explicit request to show the icons cancels the pending wish to hide them again, even though
  // they are already visible.
  await desktopIcons.setDesktopIconsHidden(false);
  commands();
  desktopIcons.resumeAfterQuit();
  // Waits behind anything that the resume may have queued. Had that hidden the icons again, this
  // request would show them and return true.
  expect(await desktopIcons.setDesktopIconsHidden(false)).toBe(false);
  expect([areShown(), commands()]).toEqual([true, []]);
});

test('a hide that is under way at the quit leaves what shows the icons again', async () => {
  // Writing `false` blocks until the file `released` exists, while writing `true` passes at once.
  // Otherwise the synchronous restore at the quit would hang on the same script.
  provideFinder({ defaults: `until [ "$4" = true ] || [ -e '${at('released')}' ]; do sleep 0.01; done` });
  const hiding = desktopIcons.setDesktopIconsHidden(true);
  await vi.waitFor(() => expect(isRestoreInstalled()).toBe(true));
  desktopIcons.restoreBeforeQuit();
  // The hide is still open in the queue and may yet take effect, so the quit must not remove the
  // files.
  expect(isRestoreInstalled()).toBe(true);
  // Lets the hide finish within this test, before the next one switches folders.
  writeFileSync(at('released'), '');
  await hiding;
});

test('the agent’s paths are arguments of its script, never a part of it', () => {
  const plist = buildDesktopIconsLaunchAgentPlist({
    label: 'agent',
    flagPath: '/Users/a & b/$(rm).flag',
    plistPath: '/Users/<me>/agent.plist',
  });
  // Takes the strings as they stand in the XML, hence the escaped `&amp;` and `&lt;` below. After
  // `-c` and the script, the shell takes the next string as `$0`, so the two paths become `$1` and
  // `$2`, and `$(rm)` stays plain text.
  const strings = [...plist.matchAll(/<string>(.*)<\/string>/g)].map(([, text]) => text);
  expect(strings).toEqual([
    'agent',
    '/bin/sh',
    '-c',
    'defaults write com.apple.finder CreateDesktop true; killall Finder; rm -f -- "$1" "$2"',
    'restore-desktop-icons',
    '/Users/a &amp; b/$(rm).flag',
    '/Users/&lt;me&gt;/agent.plist',
  ]);
});
