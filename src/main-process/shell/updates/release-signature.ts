import { createHash, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

interface DownloadedRelease {
  version: string;
  filePath: string;
  /** The file's signature in base64, as given in the feed. */
  signature: unknown;
}

/**
 * Throws if a release isn't signed with our key, so that write access to the feed isn't enough to install anything. The
 * signed text is the version, a line break and the file's SHA-256 in hexadecimal. An old release can therefore not be
 * offered as a newer one.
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
