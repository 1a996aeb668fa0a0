/*
 * Runs the journal against real files in a new temporary folder for each test. A new run of the
 * application is imitated by loading the module again, which empties its memory but leaves the
 * files. Reads wait for the appends before them, so a test can check the files as soon as a read
 * has returned.
 */
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../testing/temporary-folder';

let userData: string;
let live: string;
let previous: string;
let diagnostics: typeof import('./local-diagnostics');

/** Loads the module as in a new run of the application. */
const startRun = async () => {
  // The reset drops the Electron double as well, so the path has to be set on the instance that is
  // imported after it.
  vi.resetModules();
  const double = await import('../../testing/electron-double');
  double.app.setPath('userData', userData);
  return import('./local-diagnostics');
};

beforeEach(async () => {
  userData = temporaryFolder();
  live = path.join(userData, 'logs/media-diagnostics.jsonl');
  previous = path.join(userData, 'logs/media-diagnostics.previous.jsonl');
  diagnostics = await startRun();
});
afterEach(() => vi.restoreAllMocks());

/**
 * Both ends are included: lines(81, 160) gives 80 entries, numbered by their event.
 */
const lines = (from: number, to: number) =>
  Array.from(
    { length: to - from + 1 },
    (_, index) => `{"atIso":"t","category":"c","event":"${from + index}","details":{}}\n`,
  ).join('');

const recentEvents = async () => (await diagnostics.getRecentLocalDiagnostics()).map(({ event }) => event);

test('a read right after an append includes it, also in the next run', async () => {
  diagnostics.appendLocalDiagnostic('derived-media', 'proxy-start', { sourceBytes: 5 });
  const expected = {
    atIso: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
    category: 'derived-media',
    event: 'proxy-start',
    details: { sourceBytes: 5 },
  };
  const entries = await diagnostics.getRecentLocalDiagnostics();
  expect(entries).toEqual([expected]);

  // Callers get copies, down to the details, so a change to one must not show up in the next read.
  entries[0]!.details.sourceBytes = 'changed';
  expect(await diagnostics.getRecentLocalDiagnostics()).toEqual([expected]);

  diagnostics = await startRun();
  diagnostics.appendLocalDiagnostic('renderer', 'capture-editor-gone');
  expect(await recentEvents()).toEqual(['proxy-start', 'capture-editor-gone']);
});

test('the last 100 valid entries of both files are read, the older file first', async () => {
  mkdirSync(path.dirname(live));
  writeFileSync(previous, lines(1, 80));
  // The first four lines are skipped: one has no event, one isn't JSON, one is null and one is
  // empty. That leaves 80 + 80 entries, and the last 100 are 61 to 160, of which 61 to 80 come
  // from the older file.
  writeFileSync(live, `{"atIso":"t"}\nnot json\nnull\n\n${lines(81, 160)}`);
  const events = await recentEvents();
  expect(events).toHaveLength(100);
  expect([events[0], events[19], events[20], events[99]]).toEqual(['61', '80', '81', '160']);
});

test('the journal moves aside before an entry would take it past 1 MiB', async () => {
  const limit = 1024 * 1024;
  // The three event names of this test have seven characters each and the timestamp has a fixed
  // length, so this line is as long as the two that follow.
  diagnostics.appendLocalDiagnostic('c', 'measure');
  await recentEvents();
  const lineBytes = statSync(live).size;

  writeFileSync(previous, lines(1, 1));
  // The filler takes up the limit minus one line, so the next entry fills the file to exactly 1
  // MiB. That is still allowed, as only a larger size moves the file. The filler itself is no
  // valid entry and is skipped by reads.
  writeFileSync(live, `${' '.repeat(limit - lineBytes - 1)}\n`);
  diagnostics.appendLocalDiagnostic('c', 'fits-it');
  await recentEvents();
  expect(statSync(live).size).toBe(limit);

  diagnostics.appendLocalDiagnostic('c', 'too-big');
  expect(await recentEvents()).toEqual(['fits-it', 'too-big']);
  expect(statSync(previous).size).toBe(limit);
  // One entry, and the empty text after its line break.
  expect(readFileSync(live, 'utf8').split('\n')).toHaveLength(2);
});

test('memory answers when no entry can be written', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // With a file in its place, the folder can't be created, so each of the 101 appends warns and
  // none is written.
  writeFileSync(path.dirname(live), 'a file where the folder should be');
  for (let number = 1; number <= 101; number++) diagnostics.appendLocalDiagnostic('c', String(number));
  const events = await recentEvents();
  expect([events.length, events[0], events[99]]).toEqual([100, '2', '101']);
  expect(warn).toHaveBeenCalledTimes(101);
  expect(warn).toHaveBeenCalledWith('[diagnostics] Failed to append local diagnostics:', expect.any(Error));
});
