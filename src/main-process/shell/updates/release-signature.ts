import { createHash, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

interface DownloadedRelease {
  version: string;
  filePath: string;
  /** Base64, as the feed gives it for this file. */
  signature: unknown;
}

/**
 * Refuses a release that our own key did not sign: whoever can write to the feed still can't bring us to install
 * anything. What is signed is the version, a line break and the file's SHA-256 in hexadecimal digits, so that an old
 * release can't be offered again as a newer one.
 */
export async function assertReleaseSignature(release: DownloadedRelease, publicKeyPath: string): Promise<void> {
  const { version, filePath, signature } = release;
  const publicKey = await readFile(publicKeyPath, 'utf8');
  const hash = createHash('sha256');
  await pipeline(createReadStream(filePath), hash);
  const signedText = `${version}\n${hash.digest('hex')}`;
  const isGenuine =
    typeof signature === 'string' && verify(null, Buffer.from(signedText), publicKey, Buffer.from(signature, 'base64'));
  if (!isGenuine) throw new Error(`Release ${version} is not signed with the key of this application; it was refused.`);
}
