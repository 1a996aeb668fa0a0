/*
 * Tests `ShareThumbnailCache` on a real temporary folder. Some files are stored through the cache,
 * others are laid directly into the account's folder with a chosen age, and the tests then check
 * which of them are left.
 */
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { MAX_SHARE_THUMBNAIL_BYTES } from '#contracts/sharing/share-service';
import { temporaryFolder } from '../../testing/temporary-folder';
import { ShareThumbnailCache } from './share-thumbnail-cache';

const DAY_MS = 24 * 60 * 60 * 1000;
let cache: ShareThumbnailCache;
let accountFolder: string;

/**
 * Builds the smallest content that passes for a JPEG: three bytes at the start, two at the end and
 * zeros between, `length` bytes in all.
 */
const jpeg = (length = 8) =>
  Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), Buffer.alloc(length - 5), Buffer.from([0xff, 0xd9])]);

function lay(name: string, content: Buffer, ageMs = 0): string {
  const filePath = path.join(accountFolder, name);
  mkdirSync(path.dirname(filePath), { recursive: true });
  writeFileSync(filePath, content);
  // The cache reads the modification time as the last use, so setting it back makes a file look
  // idle.
  utimesSync(filePath, new Date(), new Date(Date.now() - ageMs));
  return filePath;
}

beforeEach(async () => {
  const root = temporaryFolder();
  cache = new ShareThumbnailCache(() => root);
  await cache.initialize('ada');
  const accounts = path.join(root, 'share-thumbnail-cache', 'v1');
  // The folder's name is a hash of the user id. It is the only entry at this point, because just
  // one account has been initialized.
  accountFolder = path.join(accounts, readdirSync(accounts)[0]!);
});

test('an account keeps the current version of each of its own shares', async () => {
  // Each string is destructured into its two characters, so 'a2' is version 2 of share a and
  // replaces 'a1'.
  for (const [shareId, versionId] of ['a1', 'a2', 'b1', 'c1']) await cache.put('ada', shareId!, versionId!, jpeg());
  await cache.put('grace', 'a', '2', jpeg(9));
  expect(await cache.get('ada', 'a', '1')).toBeNull();
  expect(await cache.get('ada', 'a', '2')).toEqual(jpeg());

  // Share b is cached in version 1 only and c has no current version, so both lose their files.
  // The id '..' would lead to the folder that holds all accounts; the last check shows that
  // another account's picture survives.
  await cache.reconcile('ada', [
    { id: 'a', currentVersionId: '2' },
    { id: 'b', currentVersionId: '2' },
    { id: 'c', currentVersionId: null },
    { id: '..', currentVersionId: null },
  ]);
  expect(await cache.getInfo('ada')).toMatchObject({ fileCount: 1, bytesUsed: 8 });
  await cache.clear('ada');
  expect(await cache.getInfo('ada')).toMatchObject({ fileCount: 0, bytesUsed: 0 });
  expect(await cache.get('grace', 'a', '2')).toEqual(jpeg(9));
});

test.each([
  ['the largest picture', 'a', jpeg(MAX_SHARE_THUMBNAIL_BYTES), true],
  ['one byte more', 'a', jpeg(MAX_SHARE_THUMBNAIL_BYTES + 1), false],
  ['a picture without its end', 'a', jpeg().subarray(0, -1), false],
  ['an id that leads out of the folder', '../a', jpeg(), false],
])('storing %s', async (_name, shareId, bytes, isStored) => {
  expect(await cache.put('ada', shareId, '1', bytes)).toBe(isStored);
  expect(existsSync(path.join(accountFolder, shareId, '1.jpg'))).toBe(isStored);
});

test('the picture that was used longest ago makes room', async () => {
  // Index 0 is the oldest and each later file is a second younger. Reading file 0 renews it, so
  // the 501st picture pushes out file 1.
  const files = Array.from({ length: 500 }, (_, index) => lay(`${index}/1.jpg`, jpeg(), DAY_MS - index * 1000));
  await cache.get('ada', '0', '1');
  await cache.put('ada', 'new', '1', jpeg());
  expect(files.filter((file) => !existsSync(file))).toEqual([files[1]]);
});

test('a start removes idle, damaged and half-written files', async () => {
  const files = [
    lay('kept/1.jpg', jpeg(), 29 * DAY_MS),
    lay('idle/1.jpg', jpeg(), 31 * DAY_MS),
    lay('damaged/1.jpg', Buffer.from('text')),
    lay('kept/.2.abc.partial', jpeg()),
  ];
  await cache.initialize('ada');
  expect(files.filter(existsSync)).toEqual([files[0]]);
});
