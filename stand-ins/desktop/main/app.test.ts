/*
 * Starts sample applications as real processes and checks how they quit, exit, relaunch, share the
 * single-instance lock and clean up after themselves. The functions given to `run` and `finish`
 * execute inside the sample's process, so results come back as return values, as messages with an
 * id that `answerTo` awaits, as console output or as the exit code. Several tests kill a sample
 * first and reuse its home or temporary folder, to show that the next start copes with what was
 * left.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { endSamples, launchSample, type SampleApplication, startSample } from '../testing/sample-application';

afterAll(endSamples);

/** Processes whose command line names this run's browser profile. */
function browserProcesses(runtimeId: number): string[] {
  // The hyphen after the id keeps process 12 from matching the profile of process 123.
  const { stdout } = spawnSync('pgrep', ['-f', '-l', `lumarek-chromium-${runtimeId}-`], { encoding: 'utf8' });
  return stdout.split('\n').filter((line) => line && !line.includes('pgrep'));
}

async function expectNothingLeft({ process }: SampleApplication): Promise<void> {
  // Polls, because browser processes may outlive the sample's own process for a moment.
  await expect.poll(() => browserProcesses(process.pid!), { timeout: 20_000 }).toEqual([]);
}

test('a quit asks every window, stops at the first refusal, and ends once all agree', async () => {
  const sample = await startSample();
  const events = await sample.run(async ({ electron: { app }, openWindow }) => {
    const log: string[] = [];
    for (const name of ['before-quit', 'window-all-closed', 'will-quit'] as const) {
      app.on(name as 'will-quit', () => {
        log.push(name);
        // The process ends right after this event, so the log travels as a message instead of a
        // return value.
        if (name === 'will-quit') process.send?.({ id: 1000, value: log });
      });
    }
    const [calm, busy] = [await openWindow(), await openWindow()];
    // Refuses only the first close, so that the second quit below can go through.
    busy.once('close', (event) => {
      log.push('refused');
      event.preventDefault();
    });
    app.quit();
    // Waits in steps of 100 ms until the refusal is logged, since the closing may go on after
    // `quit` has returned.
    do await new Promise((resolve) => setTimeout(resolve, 100));
    while (!log.includes('refused'));
    log.push(`${calm.isDestroyed()} ${busy.isDestroyed()}`);
    return log;
  });
  // "window-all-closed" is missing because the busy window is still open.
  expect(events).toEqual(['before-quit', 'refused', 'true false']);

  // Listens before the quit starts, or the message could arrive unheard. The second quit logs no
  // "window-all-closed" either: while quitting, the last closed window leads straight to
  // "will-quit".
  const atEnd = sample.answerTo(1000);
  expect(await sample.finish(({ electron: { app } }) => app.quit())).toBe(0);
  expect(await atEnd).toEqual([...events, 'before-quit', 'will-quit']);
  await expectNothingLeft(sample);
});

test('an exit closes the windows without asking anybody, and gives its own code', async () => {
  const sample = await startSample();
  await sample.run(async ({ electron: { app }, openWindow }) => {
    for (const name of ['before-quit', 'window-all-closed', 'will-quit']) {
      app.on(name as 'will-quit', () => console.log('told of', name));
    }
    // This handler would veto every ordinary close, so the exit succeeds only because it destroys
    // the windows instead.
    (await openWindow()).on('close', (event) => event.preventDefault());
  });
  expect(await sample.finish(({ electron: { app } }) => app.exit(3))).toBe(3);
  expect(sample.output).not.toContain('told of');
});

test('an error box that nobody closes keeps no application alive whose desktop has gone', async () => {
  const sample = await startSample();
  await sample.run(({ electron: { app, dialog } }) => {
    dialog.showErrorBox('Update required', '');
    app.exit(1);
  });
  // The exit is still waiting for the error box here, so it is the cut lifeline that lets the
  // process end.
  sample.cutLifeline();
  await sample.exit;
  await expectNothingLeft(sample);
});

test('a second launch hands its arguments to the first and ends, also after a run that was killed', async () => {
  const killed = await startSample();
  await killed.run(({ electron: { app } }) => app.requestSingleInstanceLock());
  // SIGKILL leaves the process no chance to release its lock, which the next start with the same
  // home must nevertheless obtain.
  killed.process.kill('SIGKILL');
  await killed.exit;
  await expectNothingLeft(killed);

  const first = await startSample({ home: killed.home });
  const heard = first.answerTo(1000);
  const hasLock = await first.run(({ electron: { app } }) => {
    app.on('second-instance', (_event, argv) => process.send?.({ id: 1000, value: argv.slice(2) }));
    return app.requestSingleInstanceLock();
  });
  expect(hasLock).toBe(true);

  mkdirSync(path.join(first.home, 'a project.lumarek'));
  // The second launch gets a relative path, but the first must hear an absolute one, because the
  // two may run in different folders. The link has to arrive unchanged.
  const relative = path.relative(process.cwd(), path.join(first.home, 'a project.lumarek'));
  const second = await startSample({ home: first.home, arguments: ['lumarek://open', relative] });
  // Exit code 0 means that the lock was refused, as it should be while the first launch holds it.
  const exitCode = await second.finish(({ electron: { app } }) => app.exit(app.requestSingleInstanceLock() ? 1 : 0));
  expect(exitCode).toBe(0);
  expect(await heard).toEqual(['lumarek://open', path.join(first.home, 'a project.lumarek')]);
});

test('a start after a killed run stays, however long the machine takes to tell that nothing else runs', async () => {
  const killed = await startSample();
  await killed.run(({ electron: { app } }) => app.requestSingleInstanceLock());
  killed.process.kill('SIGKILL');
  await killed.exit;

  // Script that delays only the process that looks for a running application.
  const delay = path.join(killed.home, 'delay.cjs');
  // Nothing ever wakes this `Atomics.wait`, so it blocks the thread for the full 6 seconds.
  // NODE_OPTIONS loads the script into every Node process that inherits it, and the check for `-e`
  // spares the application itself.
  writeFileSync(
    delay,
    `if (process.execArgv.includes('-e')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 6000);`,
  );
  const next = await startSample({ home: killed.home, environment: { NODE_OPTIONS: `--require=${delay}` } });
  expect(await next.run(({ electron: { app } }) => app.requestSingleInstanceLock())).toBe(true);
});

test('a relaunch starts the application again with the same home', async () => {
  const sample = await startSample();
  // Registered before the relaunch, so that early output is not missed.
  const again = sample.outputWith('relaunched');
  // Waited for at the end of the test, because the process's streams close only after the relaunched process has ended,
  // too.
  const end = sample.finish(({ electron: { app } }) => {
    process.env.SAMPLE_RELAUNCHED = '1';
    app.relaunch();
    app.quit();
  });
  await again;
  // Ends the relaunched application, without which `end` would stay pending.
  sample.cutLifeline();
  expect(await end).toBe(0);
});

test.each([
  ['no Chromium', { CHROMIUM: '/nowhere/chromium' }, /CHROMIUM names "\/nowhere\/chromium"/],
  ['an empty PATH', { PATH: '/nowhere', CHROMIUM: '' }, /sudo apt-get install chromium/],
])('with %s a start ends at once and says what to do', async (_name, environment, message) => {
  const sample = launchSample({ environment });
  expect((await sample.exit).code).toBe(1);
  expect(sample.output).toMatch(message);
});

test('no run leaves anything on disk, once the next start has removed what a killed one left', async () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'left-'));
  // Node's `os.tmpdir` follows TMPDIR, so both runs keep their temporary files in a folder that
  // holds nothing else.
  const environment = { TMPDIR: folder };
  const killed = await startSample({ environment });
  killed.process.kill('SIGKILL');
  await killed.exit;
  await expectNothingLeft(killed);
  // Makes sure that the killed run did leave something; otherwise the last check would prove
  // nothing about removal.
  expect(readdirSync(folder)).not.toEqual([]);

  const next = await startSample({ environment });
  expect(await next.finish(({ electron: { app } }) => app.quit())).toBe(0);
  expect(readdirSync(folder)).toEqual([]);
});

test('a file on the command line of the first launch causes no event, as on the real runtime', async () => {
  const home = (await startSample()).home;
  const file = path.join(home, 'notes.txt');
  writeFileSync(file, '');
  const sample = await startSample({ home, arguments: [file] });
  // Waits for the end of the start, before which the missing event would mean little.
  await sample.outputWith('ready\n');
  expect(sample.output).not.toContain('open-file');
});
