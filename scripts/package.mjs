// Builds the macOS application, its disk image and its update feed.
import './check-node.mjs';
import { createPrivateKey, createPublicKey } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { setUp } from './set-up.mjs';

const USAGE = `Usage: npm run package -- SETTINGS.json [options]

  --dir             only the application's folder: no disk image, no archive, no feed
  --out FOLDER      where the results go (dist/release)
  --runtime FOLDER  a folder with the runtime's Electron.app, in place of a download

packaging/release.example.json shows the settings. Signing and notarising take electron-builder's usual variables.`;

const root = path.resolve(import.meta.dirname, '..');
/**
 * Unknown options make parseArgs throw, so a misspelt one ends the script before anything is
 * built.
 */
const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: { dir: { type: 'boolean' }, out: { type: 'string' }, runtime: { type: 'string' } },
});
if (positionals.length !== 1) {
  console.error(USAGE);
  process.exit(1);
}

// Installs missing packages before the imports below, which would fail in a fresh clone.
setUp();
const { build } = await import('electron-builder');
const { writeLegalNotices } = await import('./legal-notices.mjs');
const { readReleaseSettings } = await import('./release/release-settings.mjs');
const { requireSystem } = await import('./release/require-system.mjs');
const { signFeed } = await import('./release/sign-feed.mjs');
const { stageApplication } = await import('./release/stage-application.mjs');
const { writeIcon } = await import('./release/write-icon.mjs');

const settings = readReleaseSettings(path.resolve(positionals[0]));
const entitlements = path.join(root, 'packaging/entitlements.plist');
/**
 * Read before the long build, so that a missing key file stops the script early. Even --dir needs
 * the key, because the public half goes into the application's resources.
 */
const signingKey = createPrivateKey(readFileSync(settings.updates.signingKeyFile));
const output = path.resolve(options.out ?? path.join(root, 'dist/release'));
const staging = path.join(output, 'staging');
const [application, resources, icon] = ['application', 'resources', 'icon.icns'].map((name) =>
  path.join(staging, name),
);

// Clears what a failed run left behind, since the removal at the end is reached only after
// success.
rmSync(staging, { recursive: true, force: true });
mkdirSync(resources, { recursive: true });
/**
 * Fills the folder that the build below takes as its `app` directory, and returns the version with
 * which the feed is signed.
 */
const { version } = await stageApplication(settings, application);
await writeIcon(path.join(root, 'packaging/app-icon.svg'), icon);
writeLegalNotices(path.join(resources, 'licenses'));
/**
 * Derived from the same key that signs the feed, so the two halves match. Only this half is
 * written to the resources, which `extraResources` copies into the bundle.
 */
const publicKey = createPublicKey(signingKey).export({ type: 'spki', format: 'pem' });
writeFileSync(path.join(resources, 'update-public-key.pem'), publicKey);
// Only a warning: `filter(Boolean)` below then leaves the folder out of the extra resources.
if (!settings.helpersFolder) console.warn('No "helpersFolder" is set: the application takes its fallbacks.');

/**
 * The file's settings are spread first into `config` below, so the values computed here replace
 * those of the same name. Fuses and `mac` are merged one level deeper, to keep the file's other
 * entries.
 */
const { $schema, ...config } = JSON.parse(readFileSync(path.join(root, 'packaging/electron-builder.json'), 'utf8'));
let bundleFolder;
// An empty `mac` list leaves the targets to the configuration, while 'dir' replaces them. 'never'
// prevents an upload; the `publish` entry in `config` still supplies the address for the feed.
await build({
  projectDir: root,
  mac: options.dir ? ['dir'] : [],
  publish: 'never',
  config: {
    ...config,
    directories: { app: application, output },
    electronDist: options.runtime && path.resolve(options.runtime),
    // Skips the installation of packages, which are already complete and built for this system.
    beforeBuild: async () => false,
    // The packager decides the output folder's name, so the bundle's path is known only in this
    // callback. It runs before `build` resolves, which lets the code after it read the bundle's
    // Info.plist.
    afterPack: ({ appOutDir }) => {
      bundleFolder = path.join(appOutDir, `${config.productName}.app`);
    },
    files: ['**', { from: 'node_modules', to: 'node_modules' }],
    extraResources: [resources, settings.helpersFolder].filter(Boolean).map((from) => ({ from, to: '.' })),
    publish: { provider: 'generic', url: settings.updates.feedUrl },
    electronFuses: {
      ...config.electronFuses,
      // Renews the signature only on macOS. Changing Electron's fuses breaks the signature, which Apple Silicon
      // requires.
      resetAdHocDarwinSignature: process.platform === 'darwin',
    },
    mac: { ...config.mac, icon, entitlements, entitlementsInherit: entitlements },
  },
});
// Both calls need the feed file that the build writes for an archive, and --dir produces neither.
if (!options.dir) {
  const feed = path.join(output, 'latest-mac.yml');
  signFeed(feed, version, signingKey);
  requireSystem(feed, path.join(bundleFolder, 'Contents/Info.plist'));
}
rmSync(staging, { recursive: true });
