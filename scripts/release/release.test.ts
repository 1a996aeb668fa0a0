/*
 * Tests the release scripts together with the code that reads their results. Input files go into
 * temporary folders, a script function changes the feed on disk, and electron-updater's own parser
 * reads it back. The signing test then hands the parsed signatures to the application's check, so
 * a change to the signed format on only one side fails here.
 */
import { generateKeyPairSync } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { parseUpdateInfo } from 'electron-updater/out/providers/Provider';
import * as plist from 'plist';
import { expect, onTestFinished, test } from 'vitest';
import { assertReleaseSignature } from '../../src/main-process/shell/updates/release-signature';
import { readReleaseSettings } from './release-settings.mjs';
import { requireSystem } from './require-system.mjs';
import { signFeed } from './sign-feed.mjs';

const EXAMPLE = path.join(import.meta.dirname, '../../packaging/release.example.json');

/**
 * Without a folder it makes a new one; passing the folder of an earlier file puts files side by
 * side, as signFeed expects. A shared folder is registered for removal several times, and `force`
 * lets the later removals pass.
 */
function fileWith(name: string, content: string | Buffer, folder?: string): string {
  const parent = folder ?? mkdtempSync(path.join(os.tmpdir(), 'lumarek-test-'));
  onTestFinished(() => rmSync(parent, { recursive: true, force: true }));
  writeFileSync(path.join(parent, name), content);
  return path.join(parent, name);
}

test('the example settings are accepted, with their paths counted from their own folder', () => {
  expect(readReleaseSettings(EXAMPLE).helpersFolder).toBe(path.join(path.dirname(EXAMPLE), 'helpers'));
});

// Each change replaces a whole top-level setting. JSON.stringify drops `undefined`, so the second
// row tests a missing `backend`, while the third adds a misspelled key, which the strict schema
// refuses.
test.each([
  [{ shareServiceUrl: 'http://share.example' }, /HTTPS only.*\n.*shareServiceUrl/],
  [{ backend: undefined }, /backend/],
  [{ analytic: {} }, /analytic/],
])('settings with %j are refused', (change, message) => {
  const settings = { ...JSON.parse(readFileSync(EXAMPLE, 'utf8')), ...change };
  expect(() => readReleaseSettings(fileWith('release.json', JSON.stringify(settings)))).toThrow(message);
});

test('an installed application accepts each file of a signed feed, and only for that version', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519');
  const names = ['Lumarek-1.2.0-mac.zip', 'Lumarek-1.2.0.dmg'];
  const entries = names.map((name) => `  - url: ${name}\n    size: 1\n`);
  const feed = fileWith('latest-mac.yml', `version: 1.2.0\nfiles:\n${entries.join('')}`);
  const folder = path.dirname(feed);
  const keyFile = fileWith('key.pem', publicKey.export({ type: 'spki', format: 'pem' }), folder);
  // The content of each file is its own name, so the two have different hashes and signatures.
  for (const name of names) fileWith(name, name, folder);

  signFeed(feed, '1.2.0', privateKey);

  const { files } = parseUpdateInfo(readFileSync(feed, 'utf8'), 'latest-mac.yml', new URL('https://updates.example'));
  expect(files.map(({ url }) => url)).toEqual(names);
  for (const file of files) {
    const release = { filePath: path.join(folder, file.url), signature: Object(file).signature };
    await assertReleaseSignature({ ...release, version: '1.2.0' }, keyFile);
    // The version is part of the signed text, so the same file and signature must fail for another
    // version.
    await expect(assertReleaseSignature({ ...release, version: '1.3.0' }, keyFile)).rejects.toThrow('not signed');
  }
});

// Up to macOS 15 the Darwin major is 9 higher, and from 26 on it is 1 lower. Minor versions are
// dropped: 15.4 gives 15 + 9 = 24, so 24.0.0.
test.each([
  ['12.0', '21.0.0'],
  ['13.0.0', '22.0.0'],
  ['15.4', '24.0.0'],
  ['26.0', '25.0.0'],
])('a release that needs macOS %s is offered from Darwin %s on', (macVersion, darwinVersion) => {
  // The feed must end with a line break, because requireSystem appends its line to the end as it
  // is.
  const feed = fileWith('latest-mac.yml', "version: 1.2.0\nfiles: []\nreleaseDate: '2026-01-01T00:00:00.000Z'\n");
  const info = fileWith('Info.plist', plist.build({ LSMinimumSystemVersion: macVersion }), path.dirname(feed));
  requireSystem(feed, info);
  const update = parseUpdateInfo(readFileSync(feed, 'utf8'), 'latest-mac.yml', new URL('https://updates.example'));
  expect(update.minimumSystemVersion).toBe(darwinVersion);
});
