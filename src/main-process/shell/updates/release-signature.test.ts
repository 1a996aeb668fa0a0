/*
 * Signs one small release in a temporary folder, then varies one input at a time and expects
 * `assertReleaseSignature` to refuse each variant. The keys are generated for each run, and only
 * the public half is written to disk, because the check reads it from a PEM file. The file is
 * overwritten last, since no earlier signature fits it afterwards.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporary-folder';
import { assertReleaseSignature } from './release-signature';

test('only a file that our key signed for its version is accepted', async () => {
  const folder = temporaryFolder();
  const filePath = path.join(folder, 'Lumarek.zip');
  const keyPath = path.join(folder, 'key.pem');
  const ours = generateKeyPairSync('ed25519');
  const theirs = generateKeyPairSync('ed25519');
  writeFileSync(filePath, 'release');
  writeFileSync(keyPath, ours.publicKey.export({ type: 'spki', format: 'pem' }));

  const signedText = `2.0.0\n${createHash('sha256').update('release').digest('hex')}`;
  const signature = sign(null, Buffer.from(signedText), ours.privateKey).toString('base64');
  const check = (changes: object) =>
    assertReleaseSignature({ version: '2.0.0', filePath, signature, ...changes }, keyPath);

  await expect(check({})).resolves.toBeUndefined();
  // The signature covers `2.0.0` plus the hash, but the check now builds its text with `2.0.1`, so
  // the unchanged file is refused.
  await expect(check({ version: '2.0.1' })).rejects.toThrow('Release 2.0.1 is not signed');
  await expect(check({ signature: undefined })).rejects.toThrow('not signed');
  const foreign = sign(null, Buffer.from(signedText), theirs.privateKey).toString('base64');
  await expect(check({ signature: foreign })).rejects.toThrow('not signed');
  writeFileSync(filePath, 'release with something added');
  await expect(check({})).rejects.toThrow('not signed');
});
