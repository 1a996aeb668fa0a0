/*
 * Runs the real update client and the real update library against a local feed, with only Electron
 * and the system's updater simulated. `publishRelease` prepares all that the library reads: the
 * server, the configuration, our public key and the Electron module. It must therefore run before
 * `createUpdateClient(...).check()`, which loads the library. The client then downloads and
 * verifies the file and hands it to `SystemUpdater`, whose events decide how the download ends.
 * `asked` records what reached that updater, and the shared `listeners` record what the client
 * reported.
 */
import { createHash, generateKeyPairSync, type KeyObject, sign } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import Module from 'node:module';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../testing/temporary-folder';
import { createUpdateClient, InstallationError } from './update-client';

const RELEASE = Buffer.from('a new release');
const { publicKey, privateKey } = generateKeyPairSync('ed25519');

/** Simulates the system's updater, which downloads, checks and installs what it is pointed to. */
class SystemUpdater extends EventEmitter {
  /**
   * Records what the updater has fetched or done, in order. An empty list proves that no release
   * was handed over.
   */
  readonly asked: string[] = [];
  check = async () => {};
  /** Error with which the updater rejects the feed. */
  refusal: Error | null = null;
  private feedUrl = '';
  private headers: Record<string, string> = {};

  setFeedURL({ url, headers }: { url: string; headers: Record<string, string> }) {
    this.feedUrl = url;
    this.headers = headers;
    // Emits the error while the feed is being set, so the client must already be listening. An
    // `error` event without a listener would be thrown here instead.
    if (this.refusal) this.emit('error', this.refusal);
  }
  async checkForUpdates() {
    // A refused feed leads to no further event, so a client that missed the error would wait
    // forever.
    if (this.refusal) return;
    const { url } = (await (await fetch(this.feedUrl, { headers: this.headers })).json()) as { url: string };
    this.asked.push(`staged ${await (await fetch(url)).text()}`);
    // Both outcomes are given as events only. The returned promise doesn't reject if the check
    // fails.
    await this.check().then(
      () => this.emit('update-downloaded'),
      (error) => this.emit('error', error),
    );
  }
  quitAndInstall() {
    this.asked.push('restarted');
  }
}

/**
 * Hoisted because `vi.mock` runs before the rest of the module, when `SystemUpdater` isn't defined
 * yet. The getter below reads `current` at each access, so it returns the instance that
 * `beforeEach` created for the test.
 */
const systemUpdater = vi.hoisted(() => ({ current: null as unknown as SystemUpdater }));
vi.mock('electron', () => ({
  get autoUpdater() {
    return systemUpdater.current;
  },
}));
let server: http.Server;
const loadModule = (Module as unknown as { _load: (...args: unknown[]) => unknown })._load;
/**
 * Plain Node has no `resourcesPath`, so this may be undefined. `afterEach` then deletes the
 * property instead of restoring it.
 */
const resourcesPath = Object.getOwnPropertyDescriptor(process, 'resourcesPath');

/** Publishes a feed with one release signed with this key. The installed application has our key. */
async function publishRelease(signingKey: KeyObject, requirements: object = {}): Promise<void> {
  // Returns a new hash at each call, since a hash object can be digested only once. SHA-512 is the
  // library's own checksum and SHA-256 is part of our signed text, so a release signed with
  // another key still has a correct checksum.
  const hash = (name: string) => createHash(name).update(RELEASE);
  const signature = sign(null, Buffer.from(`2.0.0\n${hash('sha256').digest('hex')}`), signingKey).toString('base64');
  const feed = {
    version: '2.0.0',
    files: [{ url: 'Lumarek.zip', sha512: hash('sha512').digest('base64'), signature }],
  };
  // Any path that doesn't start with `/latest` returns the release itself. The feed is sent as
  // JSON, which the library can read because JSON is also valid YAML.
  server = http.createServer((request, response) =>
    response.end(
      request.url?.startsWith('/latest')
        ? JSON.stringify({ ...feed, ...requirements, showUpdateNotes: false })
        : RELEASE,
    ),
  );
  // Port 0 lets the system choose a free port, which is known only once the server is listening.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');

  const folder = temporaryFolder();
  vi.stubEnv('XDG_CACHE_HOME', path.join(folder, 'cache'));
  Object.defineProperty(process, 'resourcesPath', { value: folder, configurable: true });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  writeFileSync(
    path.join(folder, 'app-update.yml'),
    JSON.stringify({ provider: 'generic', url, updaterCacheDirName: 'updates' }),
  );
  // Writes our key whatever `signingKey` is, so a release signed with another key can't match it.
  writeFileSync(path.join(folder, 'update-public-key.pem'), publicKey.export({ type: 'spki', format: 'pem' }));
  mkdirSync(path.join(folder, 'userData'));

  const app = Object.assign(new EventEmitter(), {
    isPackaged: true,
    whenReady: async () => {},
    // Must be lower than the feed's `2.0.0`, or the library would report no update.
    getVersion: () => '1.0.0',
    getName: () => 'Lumarek',
    getPath: (name: string) => path.join(folder, name),
  });
  // Gives the library the same updater instance that the client listens to. With two instances,
  // the client would never see the events that the library causes.
  const runtime = {
    app,
    autoUpdater: systemUpdater.current,
    session: { fromPartition: () => null },
    net: { request: (options: http.RequestOptions) => http.request(options) },
  };
  // Replaces Electron for the update library, a separate package whose imports the test runner doesn't mock.
  (Module as unknown as { _load: typeof loadModule })._load = (name, ...rest) =>
    name === 'electron' ? runtime : loadModule(name, ...rest);
}

const listeners = { failed: vi.fn(), available: vi.fn(), notAvailable: vi.fn(), downloaded: vi.fn() };

beforeEach(() => {
  systemUpdater.current = new SystemUpdater();
});
afterEach(() => {
  (Module as unknown as { _load: typeof loadModule })._load = loadModule;
  if (resourcesPath) Object.defineProperty(process, 'resourcesPath', resourcesPath);
  else Reflect.deleteProperty(process, 'resourcesPath');
  server.close();
  vi.unstubAllEnvs();
  vi.clearAllMocks();
});

test('a release of ours is downloaded on request, and announced when the system can install it', async () => {
  await publishRelease(privateKey);
  let accept = () => {};
  // `accept` is set when the updater starts its check, directly after it has added to `asked`.
  // Once the entry is visible, the test can therefore call it.
  systemUpdater.current.check = () =>
    new Promise((resolve) => {
      accept = resolve;
    });
  const client = createUpdateClient(listeners);
  await client.check();
  expect(listeners.available).toHaveBeenCalledWith('2.0.0');
  // The second call must join the first. Two separate downloads would leave two entries in
  // `asked`.
  const downloads = [client.download(), client.download()];
  await vi.waitFor(() => expect(systemUpdater.current.asked).toEqual(['staged a new release']));
  // The system has the file but hasn't accepted it yet, so announcing it now would be too early.
  expect(listeners.downloaded).not.toHaveBeenCalled();
  accept();
  await Promise.all(downloads);
  expect(listeners.downloaded).toHaveBeenCalledWith('2.0.0', false);
  client.installAndRestart();
  expect(systemUpdater.current.asked).toEqual(['staged a new release', 'restarted']);
});

test('what the system finds wrong with a release reaches the user, and it can be tried again', async () => {
  await publishRelease(privateKey);
  const client = createUpdateClient(listeners);
  await client.check();
  systemUpdater.current.check = async () => {
    throw new Error('The code signature is not valid.');
  };
  await expect(client.download()).rejects.toThrow(new InstallationError('The code signature is not valid.'));
  systemUpdater.current.check = async () => {};
  // Covers the other way to fail: the feed itself is rejected, before the updater fetches
  // anything.
  systemUpdater.current.refusal = new Error('The application has no code signature.');
  await expect(client.download()).rejects.toThrow(new InstallationError('The application has no code signature.'));
  expect(listeners.downloaded).not.toHaveBeenCalled();
  systemUpdater.current.refusal = null;
  await client.download();
  // Exactly one call shows that neither failed attempt was announced and that the third started
  // afresh.
  expect(listeners.downloaded).toHaveBeenCalledOnce();
});

test('a release that needs a newer system is named, but not offered', async () => {
  await publishRelease(privateKey, { minimumSystemVersion: '999.0.0' });
  await createUpdateClient(listeners).check();
  // Waits because the client's handler first awaits `isUpdateSupported`, so its report can come
  // after `check` has resolved.
  await vi.waitFor(() => expect(listeners.notAvailable).toHaveBeenCalledWith('2.0.0'));
  expect(listeners.available).not.toHaveBeenCalled();
});

test('a release that someone else has signed never reaches the installer', async () => {
  await publishRelease(generateKeyPairSync('ed25519').privateKey);
  const client = createUpdateClient(listeners);
  await client.check();
  await expect(client.download()).rejects.toThrow('not signed with the key of this application');
  expect(listeners.failed).toHaveBeenCalledOnce();
  expect(listeners.downloaded).not.toHaveBeenCalled();
  // The signature is checked before the library's own `done` step, so the system's updater was
  // never pointed to the file.
  expect(systemUpdater.current.asked).toEqual([]);
});
