/*
 * Runs the crash report store against files in temporary folders. A run of the application is
 * simulated by a new store over the same userData folder, so state passes from one run to the next
 * only through run.json, pending.json and pending.json.gz. The tests change these files or plant
 * native dumps between two runs, then check the status and unpack the stored report. A run that
 * isn't marked as cleanly ended counts as a crash when the next one starts.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import type { CrashContext } from './crash-report-package';
import { CrashReportStore } from './crash-report-store';

const MiB = 1024 * 1024;
/**
 * Turns 180 random bytes into 240 base64 characters. Random text compresses poorly, which keeps
 * large contexts large in the gzip package.
 */
const randomText = () => randomBytes(180).toString('base64');
const none = { available: false };
const pending = expect.objectContaining({ available: true });

let folder: string;
const file = (name: string) => path.join(folder, name);
const metadata = () => JSON.parse(readFileSync(file('pending.json'), 'utf8'));
const storedReport = () => JSON.parse(gunzipSync(readFileSync(file('pending.json.gz'))).toString());

/** Simulates a new run of the application. */
async function startRun(context: Omit<CrashContext, 'crashKind'> = {}): Promise<CrashReportStore> {
  // The start writes a marker with `cleanExit: false`. A test that starts another run without
  // calling `markCleanExitSync` first therefore gets a report of kind `main`.
  const store = new CrashReportStore();
  await store.initialize(async () => context);
  return store;
}

beforeEach(() => {
  app.setPath('userData', temporaryFolder());
  app.setPath('crashDumps', temporaryFolder());
  folder = path.join(app.getPath('userData'), 'crash-reports/v1');
});

test('only a run that did not end cleanly is reported at the next start', async () => {
  const first = await startRun();
  expect(first.getStatus()).toEqual(none);
  first.markCleanExitSync();
  // This second run is left without a clean exit on purpose. It is the crash that the third run
  // finds.
  expect((await startRun()).getStatus()).toEqual(none);

  const afterCrash = await startRun({ reason: 'previous-run-ended-unexpectedly' });
  expect(afterCrash.getStatus()).toEqual(pending);
  expect(storedReport().crash).toMatchObject({ crashKind: 'main', reason: 'previous-run-ended-unexpectedly' });
  afterCrash.markCleanExitSync();
  // Equal dates show that the waiting report was restored, not replaced by a new one.
  expect((await startRun()).getStatus()).toEqual(afterCrash.getStatus());
});

test('a report goes after 24 hours, and when the user dismisses it', async () => {
  // The clock and the timers must be faked together, because the status compares dates while the
  // deletion depends on a timeout. The clock then stands still, so the limit can be tested to the
  // millisecond.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    const store = await startRun();
    const changes: unknown[] = [];
    store.subscribe(() => changes.push(store.getStatus().available));
    await store.create({ crashKind: 'renderer' });
    const day = 24 * 60 * 60 * 1000;
    expect(store.getStatus(Date.now() + day - 1)).toEqual(pending);
    expect(store.getStatus(Date.now() + day)).toEqual(none);
    vi.advanceTimersByTime(day);
    // The timer only starts the deletion, which then waits for the file system.
    await vi.waitFor(() => expect(existsSync(file('pending.json.gz'))).toBe(false));

    await store.create({ crashKind: 'renderer' });
    await store.dismiss();
    expect(existsSync(file('pending.json'))).toBe(false);
    expect(changes).toEqual([true, false, true, false]);
  } finally {
    vi.useRealTimers();
  }
});

// Each change is merged into the valid metadata. The date `soon` parses to NaN, which the store
// treats as expired.
test.each([
  ['is sound', {}, pending],
  ['is empty', { bytes: 0 }, none],
  ['is of an unknown kind', { crashKind: 'gpu' }, none],
  ['has expired', { expiresAtIso: '2020-01-01T00:00:00.000Z' }, none],
  ['has no date', { expiresAtIso: 'soon' }, none],
])('at the start, a waiting report that %s is kept or deleted', async (_case, change, status) => {
  const store = await startRun();
  await store.create({ crashKind: 'renderer' });
  // Without a clean exit, the next start would create its own report and hide what became of the
  // waiting one.
  store.markCleanExitSync();
  writeFileSync(file('pending.json'), JSON.stringify({ ...metadata(), ...change }));
  expect((await startRun()).getStatus()).toEqual(status);
  expect(existsSync(file('pending.json.gz'))).toBe(status === pending);
});

test('an empty package is not offered as a report', async () => {
  const store = await startRun();
  await store.create({ crashKind: 'renderer' });
  store.markCleanExitSync();
  // The metadata stays valid and still names a positive size, so only the check of the actual file
  // can reject this report.
  writeFileSync(file('pending.json.gz'), '');
  expect((await startRun()).getStatus()).toEqual(none);
});

test('reports that are made at once, and a dismissal meanwhile, never mix', async () => {
  const store = await startRun();
  await store.create({ crashKind: 'main' });
  // Holds 100 × 24 × 240 = 576,000 characters, so the first report takes much longer to build than
  // the second.
  const slowToCompress = Array.from({ length: 100 }, () => Array.from({ length: 24 }, randomText));
  // All four calls are made before any change runs, so both dismissals note the id of the `main`
  // report. When their turns come, another report is pending and they delete nothing. The capture
  // report is created last and stays.
  await Promise.all([
    store.create({ crashKind: 'renderer', editorKind: 'recording', diagnostics: slowToCompress }),
    store.dismiss(),
    store.create({ crashKind: 'renderer', editorKind: 'capture' }),
    store.dismiss(),
  ]);
  expect(storedReport().crash.editorKind).toBe('capture');
  // The package and its metadata are separate files, so equal ids prove that they come from the
  // same call.
  expect(storedReport().reportId).toBe(metadata().id);
});

test('a saved copy is the stored package, and a failed one keeps the report', async () => {
  const store = await startRun();
  await expect(store.saveCopy(file('copy'))).rejects.toThrow('No crash report is available.');
  await store.create({ crashKind: 'renderer' });
  const stored = readFileSync(file('pending.json.gz'));

  // A folder can't be overwritten by a file, so the write fails before the store gets to deleting
  // the report.
  await expect(store.saveCopy(folder)).rejects.toThrow('EISDIR');
  expect(store.getStatus()).toEqual(pending);
  await store.saveCopy(file('copy'));
  expect(readFileSync(file('copy')).equals(stored)).toBe(true);
  expect(store.getStatus()).toEqual(none);
});

test('nothing in a report leads to the user, and everything in it is bounded', async () => {
  const store = await startRun();
  const numbers = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`n${index}`, index]));
  await store.create({
    crashKind: 'renderer',
    editorKind: 'recording',
    reason: `"/Users/ann/x.mov" of ann@host.io ${'r'.repeat(200)}`,
    exitCode: Number.NaN,
    memory: { ...numbers(30), n0: Number.POSITIVE_INFINITY },
    gpu: { webgl: 'enabled', list: [] as never },
    diagnostics: [
      ...Array(100).fill('old'),
      { details: { inner: { deepest: { lost: 1 }, kept: 'C:\\x y' } } },
      "open '/Volumes/My disk/Film (1).mp4'",
    ],
  });
  const { crash, minidump } = storedReport();
  // Of 30 memory values 24 remain, and of 102 diagnostics the last 100. The reason is redacted
  // before it is cut: 38 characters precede the first `r`, which leaves room for 82 of them.
  // Values that JSON can't hold become null or, like the exit code, are left out. A quoted path is
  // replaced up to its closing quote, an unquoted one only up to the space.
  expect(crash).toEqual({
    crashKind: 'renderer',
    editorKind: 'recording',
    reason: `"<redacted-path>" of <redacted-email> ${'r'.repeat(120)}`.slice(0, 120),
    memory: { ...numbers(24), n0: null },
    gpu: { webgl: 'enabled', list: null },
    diagnostics: [
      ...Array(98).fill('old'),
      { details: { inner: { deepest: { lost: null }, kept: '<redacted-path> y' } } },
      "open '<redacted-path>'",
    ],
  });
  expect(minidump).toEqual({ included: false, omittedReason: 'not-found' });
});

function writeDump(name: string, minutesOld: number, content: Buffer | string): void {
  const dump = path.join(app.getPath('crashDumps'), 'completed', name);
  mkdirSync(path.dirname(dump), { recursive: true });
  writeFileSync(dump, content);
  // Sets the modification time back, since a dump is matched to a crash by its age.
  const writtenAt = new Date(Date.now() - minutesOld * 60_000);
  utimesSync(dump, writtenAt, writtenAt);
}

// The store accepts dumps up to 5 minutes older than the call, so 6 minutes is just too old. The
// dump of 9 MiB can be read, but grows to 12 MiB as base64 text.
test.each([
  ['fits', 1, 0, { included: true }],
  ['belongs to an older crash', 1, 6, { included: false, omittedReason: 'not-matching' }],
  ['is too large to read', 13, 0, { included: false, omittedReason: 'dump-budget' }],
  ['makes the package too large', 9, 0, { included: false, omittedReason: 'package-budget' }],
])('a native dump that %s', async (_case, megabytes, minutesOld, expected) => {
  const dump = randomBytes(megabytes * MiB);
  writeDump('older.dmp', 7, 'of another crash');
  writeDump('newest.dmp', minutesOld, dump);

  await (await startRun()).create({ crashKind: 'renderer', reason: 'crashed', gpu: { webgl: 'enabled' } });
  const { crash, minidump } = storedReport();
  expect(minidump).toMatchObject(expected);
  expect(crash.gpu).toEqual({ webgl: 'enabled' });
  if (minidump.included) expect(Buffer.from(minidump.base64, 'base64').equals(dump)).toBe(true);
});

test.each([
  ['is included however long ago it crashed', 60, { included: true }],
  ['is none of a run before it', 180, { included: false, omittedReason: 'not-matching' }],
])('the dump of a whole run %s', async (_case, minutesOld, expected) => {
  await startRun();
  const startedAtIso = new Date(Date.now() - 120 * 60_000).toISOString();
  // Replaces the marker of the run above with one that began 120 minutes ago. After an unclean
  // end, dumps count from the start of that run, so one of 60 minutes ago belongs to it and one of
  // 180 minutes ago doesn't.
  writeFileSync(file('run.json'), JSON.stringify({ startedAtIso, cleanExit: false }));
  writeDump('crash.dmp', minutesOld, 'dump');
  await startRun();
  expect(storedReport().minidump).toMatchObject(expected);
});

test('a context that is too large shrinks to what happened', async () => {
  const record = (entry: () => unknown) =>
    Object.fromEntries(Array.from({ length: 24 }, (_, index) => [index, entry()]));
  // Stays within the limits of 24 entries and 100 diagnostics, yet holds 100 × 24 × 24 × 240, or
  // about 13.8 million, characters.
  const diagnostics = Array.from({ length: 100 }, () => record(() => record(randomText)));
  await (await startRun()).create({ crashKind: 'renderer', reason: 'oom', exitCode: 5, diagnostics });
  expect(storedReport().crash).toEqual({ crashKind: 'renderer', reason: 'oom', exitCode: 5 });
});
