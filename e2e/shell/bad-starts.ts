/*
 * Starts the application under conditions that it cannot accept, or only with a warning, and
 * checks the words that the person gets to read. Problems with settings appear as dialogs of a
 * running application, while wrong arguments and a taken port end `scripts/start.mjs` with a
 * message on stderr. The cases share one machine and its user data, so their order counts: the
 * prepared sign-in must still be unused when `startSignedIn` runs.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { RemoteDesktop } from '../../stand-ins/desktop/remote/remote-desktop';
import { projectFolder } from '../../stand-ins/project-folder';
import type { Machine } from '../support/machine';
import { npmStart } from '../support/npm-start';
import { scenario } from '../support/scenario';

/**
 * The application must give up with exit code 1 and leave the file as it was, character for
 * character. Writing its own version would destroy settings that the newer application still
 * needs.
 */
async function startWithNewerPreferences(machine: Machine, file: string): Promise<void> {
  const newer = '{"version":3,"values":{"loopPlayback":true}}';
  writeFileSync(file, newer);
  const lumarek = await machine.start({ isSignedOut: true });
  const dialog = await lumarek.desktop.expectDialog();
  assert.match(dialog.text, /^Update required\nYour settings were saved by a newer version of this app/);
  await dialog.choose('OK');
  await lumarek.ended;
  assert.equal(lumarek.exitCode, 1);
  assert.equal(readFileSync(file, 'utf8'), newer);
}

/**
 * The text breaks off in the middle of a name, as after an interrupted write, so it is not valid
 * JSON. Here the application carries on to the sign-in, but must first keep the unreadable text in
 * exactly one renamed file.
 */
async function startWithDamagedPreferences(machine: Machine, file: string): Promise<void> {
  const damaged = '{"version":1.2,"values":{"loopPl';
  writeFileSync(file, damaged);
  const lumarek = await machine.start({ isSignedOut: true });
  const dialog = await lumarek.desktop.expectDialog();
  assert.match(dialog.text, /^Your settings couldn’t be read\n.*preferences\.json\.corrupt-/);
  await dialog.choose('OK');
  await (await lumarek.window('/auth')).waitUntilShown();
  const rescued = readdirSync(machine.userData).filter((name) => name.startsWith('preferences.json.corrupt-'));
  assert.deepEqual(
    rescued.map((name) => readFileSync(path.join(machine.userData, name), 'utf8')),
    [damaged],
  );
  await lumarek.quit();
}

/** Runs `npm start` with an argument, which must fail with this message. */
async function startWith(machine: Machine, argument: string, words: RegExp, more = {}): Promise<void> {
  // The later entries win: `more` can replace inherited variables, but not the home folder.
  // `INIT_CWD` is the folder for relative arguments, so `Walk.lumarek` is reported with the path
  // of the machine's home.
  const env = { ...process.env, ...more, HOME: machine.home, XDG_CONFIG_HOME: '', INIT_CWD: machine.home };
  const start = promisify(execFile)(process.execPath, ['scripts/start.mjs', argument], { cwd: projectFolder(), env });
  // A start that succeeds fails the test, and so does an exit code other than 1, because the
  // function then returns false.
  await assert.rejects(start, ({ code, stderr }: { code: number; stderr: string }) => {
    assert.match(stderr, words);
    return code === 1;
  });
}

async function startOnTakenPort(machine: Machine): Promise<void> {
  // Port 0 lets the system choose a free port, which is known only once the server listens. If it
  // is 40123, the message must suggest `--port=40124`.
  const other = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => other.once('listening', resolve));
  const { port } = other.address() as AddressInfo;
  const words = new RegExp(`Port ${port} is in use by another program.*--port=${port + 1}`);
  await startWith(machine, `--port=${port}`, words);
  other.close();
}

/** Starts with the sign-in that is prepared for the first start. The failed starts before must not have used it. */
async function startSignedIn(machine: Machine): Promise<void> {
  const start = npmStart(machine);
  const desktop = await RemoteDesktop.connect(await start.address());
  await (await desktop.window('/dock')).waitUntilShown();
  // The application may be gone before it can answer this call, so a rejection means nothing here.
  // `start.succeeded()` decides whether it ended well.
  desktop.call('quit').catch(() => {});
  await start.succeeded();
}

/** Kills the page's process when it has its document, but not its scripts. */
async function crashInLoad(desktop: RemoteDesktop, windowId: number): Promise<void> {
  const inspect = (command: string, params: object) => desktop.call('inspectWindow', windowId, command, params);
  // The latency of five seconds leaves a gap between the document and its scripts, in which the
  // crash has to fall.
  const slow = { offline: false, latency: 5000, downloadThroughput: -1, uploadThroughput: -1 };
  await inspect('Network.emulateNetworkConditions', slow);
  // Whether the browser refuses commands, because it waits for the document. A crashed page never answers.
  const isRefused = () =>
    inspect('Page.crash', {}).then(
      () => false,
      ({ message }) => /pending/.test(message),
    );
  // Repeats the crash command while it is refused as pending. Once it is accepted no answer comes,
  // so the wait wins after a second with `false` and ends the loop.
  while (await Promise.race([isRefused(), wait(1000, false)]));
}

/** Kills the page of an opening window. The person must be informed and be able to try again. */
async function openWindowThatDies(machine: Machine): Promise<void> {
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  await (await lumarek.window('/dock')).waitUntilShown();
  // Expected before the window opens, so that the dialog cannot be missed.
  const message = desktop.expectDialog();
  await desktop.statusMenu('Dashboard');
  const { id } = await desktop.until('the window', () =>
    desktop.state.windows.find(({ title }) => title === 'Dashboard'),
  );
  await crashInLoad(desktop, id);
  const dialog = await message;
  assert.match(dialog.text, /^Couldn’t open “Dashboard”/);
  await dialog.choose('OK');
  // The dead window must not block a second attempt, which gets a new page without the slow
  // network.
  await desktop.statusMenu('Dashboard');
  await (await lumarek.window('/library')).waitUntilShown();
}

/** Checks that every problem that prevents the start is explained, with what to do about it. */
await scenario('bad-starts', async (machine) => {
  mkdirSync(machine.userData, { recursive: true });
  const file = path.join(machine.userData, 'preferences.json');
  await startWithNewerPreferences(machine, file);
  await startWithDamagedPreferences(machine, file);
  // Neither the search path nor the variable leads to a browser. The next case differs: there
  // `CHROMIUM` is set, and the message must name its wrong value.
  const withoutChromium = { PATH: '/nowhere', CHROMIUM: undefined };
  await assert.rejects(
    machine.start({ environment: withoutChromium }),
    /Chromium is missing.*apt-get install chromium/,
  );
  await startWith(machine, '--port=0', /CHROMIUM names "\/nowhere"/, { CHROMIUM: '/nowhere' });
  await startOnTakenPort(machine);
  await startSignedIn(machine);
  await startWith(machine, '--port=many', /write a number/);
  await startWith(machine, 'Walk.lumarek', new RegExp(`"${machine.home}/Walk.lumarek" can't be opened`));
  await openWindowThatDies(machine);
});
