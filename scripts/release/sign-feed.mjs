/*
 * Rewrites an update feed in place, adding to each file entry an Ed25519-style signature over the
 * release version and the file's SHA-256, which binds the file to that version.
 */
import { createHash, sign } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** Signs each file of the update feed. Installed applications refuse unsigned files. */
export function signFeed(feedFile, version, privateKey) {
  const signed = readFileSync(feedFile, 'utf8').replace(/^( *)- url: (.+)$/gm, (line, indent, name) => {
    const content = readFileSync(path.join(path.dirname(feedFile), name));
    const signedText = `${version}\n${createHash('sha256').update(content).digest('hex')}`;
    // Two spaces more than the dash align the key with `url`, so YAML keeps it in the same entry.
    return `${line}\n${indent}  signature: ${sign(null, Buffer.from(signedText), privateKey).toString('base64')}`;
  });
  writeFileSync(feedFile, signed);
}
