/*
 * Checks how the preferences file is read, migrated and replaced, using real files in a temporary
 * folder. store() prepares a folder with or without a file, the tests load or save there, and the
 * resulting text and folder listing are compared, so leftover files are noticed as well. The last
 * two tests break a save on purpose, once by a mocked error and once by killing a separate
 * process.
 */
import { spawnSync } from 'node:child_process';
import fs, { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type AppPreferences, createDefaultAppPreferences } from '#contracts/application/preferences';
import { temporaryFolder } from '../../testing/temporary-folder';
import { loadPreferencesState, savePreferencesFile } from './preferences-store';

const defaults = createDefaultAppPreferences(false);
/**
 * The files are compared as text, so key order, indentation and the final line break count too.
 */
const documentOf = (values: AppPreferences, legacyImports: object = {}) =>
  `${JSON.stringify({ version: 1.2, values, legacyImports }, null, 2)}\n`;

const store = (content?: string) => {
  const folder = temporaryFolder();
  const filePath = path.join(folder, 'preferences.json');
  // An empty string still creates a file, which the damaged file test needs.
  if (content !== undefined) writeFileSync(filePath, content);
  return { folder, filePath, read: () => readFileSync(filePath, 'utf8') };
};

test('saved preferences come back, with the imports that were made', () => {
  const { filePath, folder, read } = store();
  expect(loadPreferencesState(filePath, false)).toEqual({ version: 1.2, values: defaults, legacyImports: {} });
  expect(readdirSync(folder)).toEqual([]);

  const values = { ...defaults, askBeforeClosingUnsavedRecordings: false, captureFolder: '/shots' };
  savePreferencesFile(filePath, values, { first: true });
  expect(loadPreferencesState(filePath, false)).toEqual({ version: 1.2, values, legacyImports: { first: true } });
  expect(read()).toBe(documentOf(values, { first: true }));
  expect(readdirSync(folder)).toEqual(['preferences.json']);
});

// askBeforeClosingUnsavedRecordings ends up true after a migration even where false was stored.
// Import ids count by their presence, so { a: 0 } becomes { a: true }. The text '1.2' is no
// version number, so that document is read as a bare record and its nested loopPlayback is not
// found.
test.each([
  [
    'a version 1.1 document',
    { version: 1.1, values: { loopPlayback: true, askBeforeClosingUnsavedRecordings: false }, legacyImports: { a: 0 } },
    { loopPlayback: true },
    { a: true },
  ],
  ['a bare record', { loopPlayback: true, askBeforeClosingUnsavedRecordings: false }, { loopPlayback: true }, {}],
  ['a version as text', { version: '1.2', values: { loopPlayback: true } }, {}, {}],
])('%s is migrated and written back', (_, stored, changes, legacyImports) => {
  const { filePath, read } = store(JSON.stringify(stored));
  const values = { ...defaults, ...changes };
  expect(loadPreferencesState(filePath, false)).toEqual({ version: 1.2, values, legacyImports });
  expect(read()).toBe(documentOf(values, legacyImports));
});

test('a document of a newer version is refused and stays as it is', () => {
  const content = '{"version":1.3,"values":{"loopPlayback":true}}';
  const { filePath, folder, read } = store(content);
  expect(() => loadPreferencesState(filePath, false)).toThrow(
    'Preferences version 1.3 is newer than supported version 1.2.',
  );
  expect(read()).toBe(content);
  expect(readdirSync(folder)).toEqual(['preferences.json']);
});

// The first two fail to parse. '[1]' and 'null' are valid JSON but no record, and get the same
// treatment.
test.each(['', '{"version":1.2,"val', '[1]', 'null'])('a damaged file (%j) is set aside for defaults', (content) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { filePath, folder, read } = store(content);
  expect(loadPreferencesState(filePath, false).values).toEqual(defaults);
  expect(read()).toBe(documentOf(defaults));
  const setAside = readdirSync(folder).find((name) => /^preferences\.json\.corrupt-\d+$/.test(name));
  expect(readFileSync(path.join(folder, setAside!), 'utf8')).toBe(content);
});

test('a migration that cannot be written back keeps the values and the file', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const content = '{"version":1,"values":{"loopPlayback":true}}';
  const { filePath, folder, read } = store(content);
  const write = vi.spyOn(fs, 'writeFileSync').mockImplementation(() => {
    throw new Error('ENOSPC: no space left on device');
  });
  // Copies the mocked function to the named exports of node:fs, so that modules importing
  // writeFileSync by name get it too. The restoring below has to repeat this, or later tests would
  // still fail to write.
  syncBuiltinESMExports();
  onTestFinished(() => {
    write.mockRestore();
    syncBuiltinESMExports();
  });
  expect(loadPreferencesState(filePath, false).values.loopPlayback).toBe(true);
  expect(write).toHaveBeenCalledOnce();
  expect(read()).toBe(content);
  expect(readdirSync(folder)).toHaveLength(1);
});

// The new value counts only once the rename has happened.
test.each([
  ['half written', defaults],
  ['before the rename', defaults],
  ['after the rename', { ...defaults, loopPlayback: true }],
])('a process killed in the middle of a save (%s) leaves whole preferences', (moment, expected) => {
  const { filePath, folder } = store();
  savePreferencesFile(filePath, defaults);
  const script = path.join(import.meta.dirname, '../../testing/save-preferences-killed.ts');
  const { signal } = spawnSync(process.execPath, ['--import', 'tsx', script, filePath, moment]);
  // Shows that the script was killed and did not end by itself.
  expect(signal).toBe('SIGKILL');
  expect(loadPreferencesState(filePath, false).values).toEqual(expected);
  expect(readdirSync(folder).filter((name) => name.includes('.corrupt'))).toEqual([]);
});
