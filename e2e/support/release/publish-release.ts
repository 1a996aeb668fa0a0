/*
 * Runs a loopback HTTP server that offers a signed release, then writes the feed's address and the
 * public key into the application's resources. Each call creates its own key pair, so a signature
 * matches only the key file from the same call. The server must listen first, because its port is
 * part of the address.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';

const RELEASE = Buffer.from('a new release');

/**
 * Serves an update feed with one release until this process ends, and configures the installed application for it.
 * Returns the requests for the release, which keep being added.
 */
export async function publishRelease(version: string, resources: string): Promise<string[]> {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  // Creates a new hash each time, since one can't be used again after `digest`.
  const digest = (algorithm: string) => createHash(algorithm).update(RELEASE);
  // Ed25519 takes no separate digest, hence null. The signature covers the version too: for 2.0.0,
  // it signs "2.0.0", a line break and 64 hex digits.
  const signature = sign(null, Buffer.from(`${version}\n${digest('sha256').digest('hex')}`), privateKey);
  const file = {
    url: 'Lumarek.zip',
    sha512: digest('sha512').digest('base64'),
    signature: signature.toString('base64'),
  };
  const downloads: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    if (url.startsWith('/latest')) return response.end(JSON.stringify({ version, files: [file] }));
    if (!url.startsWith('/Lumarek.zip')) return response.writeHead(404).end();
    downloads.push(url);
    return response.end(RELEASE);
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');

  mkdirSync(resources, { recursive: true });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const feed = { provider: 'generic', url, updaterCacheDirName: 'updates' };
  // JSON is also valid YAML, so the file needs no YAML writer.
  writeFileSync(path.join(resources, 'app-update.yml'), JSON.stringify(feed));
  writeFileSync(path.join(resources, 'update-public-key.pem'), publicKey.export({ type: 'spki', format: 'pem' }));
  return downloads;
}
