/*
 * Builds the application with the real packaging script, inspects the result on disk and then runs
 * it from sign-in to an exported video. The addresses of the services are written into the
 * package, so the HTTPS fronts must be up before it is built. The archive is unpacked once, and
 * both the checks and the running application use that folder. Whatever the application knows
 * about its services must come from the package, because the variables that normally carry this
 * are removed.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { extractAll } from '@electron/asar';
import * as plist from 'plist';
import { UNPACKED_COPY } from '../../stand-ins/desktop/packaged-files';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { projectFolder } from '../../stand-ins/project-folder';
import { withOwnBrowser } from '../support/browser/own-browser';
import { choosingPath } from '../support/editor-projects';
import { describeStreams } from '../support/export/read-video';
import type { Lumarek, Machine } from '../support/machine';
import { expectEditor } from '../support/open-editor';
import { createHttpsFront } from '../support/release/https-front';
import { readFuses, writeRuntimeSkeleton } from '../support/release/runtime-skeleton';
import { scenario } from '../support/scenario';

const EXPORT_LIMIT_MS = 120_000;
const button = (name: string) => ({ role: 'button', name });
const filesIn = (folder: string) => readdirSync(folder, { recursive: true }) as string[];

/** Runs `npm run package` for these services. Returns the application's "Contents" folder. */
async function makePackage(machine: Machine, backendUrl: string, shareServiceUrl: string): Promise<string> {
  const folder = path.join(machine.folder, 'release');
  const inFolder = (name: string) => path.join(folder, name);
  mkdirSync(folder);
  writeRuntimeSkeleton(inFolder('runtime'));
  // A fresh signing key for each run. Only its public half may end up in the bundle, which
  // checkBundle verifies.
  writeFileSync(
    inFolder('key.pem'),
    generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }),
  );
  const settings = {
    backend: { url: backendUrl, publishableKey: machine.cloud.backend.publishableKey },
    shareServiceUrl,
    updates: { feedUrl: `${backendUrl}/app`, signingKeyFile: 'key.pem' },
    helpersFolder: path.join(projectFolder(), 'dist/application/main-process/native/.generated'),
  };
  writeFileSync(inFolder('settings.json'), JSON.stringify(settings));
  const args = [inFolder('settings.json'), '--dir', '--out', inFolder('out'), '--runtime', inFolder('runtime')];
  // The promise rejects if the script exits with an error, so a failed build stops the scenario
  // here.
  await promisify(execFile)(process.execPath, ['scripts/package.mjs', ...args], { cwd: projectFolder() });
  // The folder is found by the start of its name, so a suffix after "mac" makes no difference.
  const [platformFolder] = readdirSync(inFolder('out')).filter((name) => name.startsWith('mac'));
  return inFolder(`out/${platformFolder}/Lumarek.app/Contents`);
}

function checkBundle(contents: string): void {
  // Object() returns the parsed dictionary itself, but typed loosely enough to read nested keys
  // without casts. A missing key then shows up as a failed check or a TypeError.
  const info = Object(plist.parse(readFileSync(path.join(contents, 'Info.plist'), 'utf8')));
  assert.deepEqual(info.CFBundleURLTypes[0].CFBundleURLSchemes, ['lumarek']);
  const [{ CFBundleTypeExtensions, LSTypeIsPackage }] = info.CFBundleDocumentTypes;
  assert.deepEqual([CFBundleTypeExtensions, LSTypeIsPackage], [['lumarek'], true]);
  for (const text of [info.NSCameraUsageDescription, info.NSMicrophoneUsageDescription]) assert.match(text, /^Lumarek/);
  assert.ok(existsSync(path.join(contents, 'Resources', info.CFBundleIconFile)));
  assert.equal(readFuses(contents), '01001100');
  assert.doesNotMatch(readFileSync(path.join(contents, 'Resources/update-public-key.pem'), 'utf8'), /PRIVATE/);
}

function checkArchive(resources: string, application: string): void {
  const files = filesIn(application);
  assert.deepEqual(readdirSync(application), ['main-process', 'node_modules', 'out', 'package.json']);
  // The system can't load native libraries from inside an archive, so each one must also lie in
  // the unpacked folder beside it. Both lists hold relative paths, which makes them comparable
  // after sorting.
  const unpacked = filesIn(path.join(resources, 'app.asar.unpacked'));
  // Matches names such as "a.node", "b.dylib", "c.so" and "c.so.1.2".
  const isNative = (name: string) => /\.(node|dylib|so[.\d]*)$/.test(name);
  // Without this, the next comparison would also pass if no native file had been packaged at all.
  assert.notDeepEqual(files.filter(isNative), []);
  assert.deepEqual(unpacked.filter(isNative).sort(), files.filter(isNative).sort());
  // Looks only at the application's own folders, not at node_modules. The file's name is passed as
  // the message, so a failure tells where the text was found.
  for (const name of files.filter((file) => /^(main-process|out)\/.*\.(c?js|html|json|map)$/.test(file))) {
    assert.doesNotMatch(readFileSync(path.join(application, name), 'utf8'), /stand-ins\/|127\.0\.0\.1:4690/, name);
  }
}

async function signIn(lumarek: Lumarek): Promise<void> {
  const { desktop } = lumarek;
  const window = await lumarek.window('/auth');
  await window.click(button('Continue with Google'));
  // The sign-in page must come from a local server. Any port will do, because the scenario sets
  // the callback port to 0.
  assert.match(String(await window.evaluate('location.origin')), /^http:\/\/127\.0\.0\.1:\d+$/);
  // The consent page isn't opened by the test's desktop itself; its address is recorded there, and
  // a separate browser has to visit it.
  const address = await until('the consent page', () => desktop.state.openedAddresses[0]);
  await withOwnBrowser(async (browser) => {
    const consent = await browser.newPage({ ignoreHTTPSErrors: true });
    await consent.goto(address);
    await consent.getByLabel('Another address').fill('ada@example.org');
    await consent.getByRole('button', { name: 'Continue' }).click();
    // Waiting inside the callback keeps the browser in use until the sign-in has reached the
    // application, which shows by the window closing.
    await window.waitUntilClosed();
  });
  const onboarding = await lumarek.window('/permissions');
  // The step with the permissions continues by itself, because all are granted.
  await onboarding.click(button('Not now'));
  await onboarding.click(button('Start using Lumarek'));
}

/** Deletes unpacked files, as the system does after some days. Windows that open later need them again. */
function clearUnpackedCopies({ temporaryFolder }: Machine): void {
  const copies = readdirSync(temporaryFolder).filter((name) => name.startsWith(UNPACKED_COPY));
  for (const name of copies) rmSync(path.join(temporaryFolder, name), { recursive: true });
}

/** Runs the packaged application as if it were installed, with only its built-in settings. */
await scenario('packaged', async (machine) => {
  const { cloud } = machine;
  const https = createHttpsFront(machine.folder);
  // Both fronts are awaited as arguments, so their addresses exist before the settings are
  // written.
  const contents = await makePackage(
    machine,
    await https.serve(cloud.backend.origin),
    await https.serve(cloud.shareService.origin),
  );
  const resources = path.join(contents, 'Resources');
  // Unpacks the application, because only the real runtime can run files inside the archive.
  const applicationFolder = path.join(resources, 'app');
  extractAll(path.join(resources, 'app.asar'), applicationFolder);
  checkBundle(contents);
  checkArchive(resources, applicationFolder);

  // Each variable of the cloud is set to undefined, which overrides a value that would otherwise
  // be passed on. The order matters: the entries for HTTPS are spread afterwards, so they win if a
  // name occurs in both.
  const lumarek = await machine.start({
    isSignedOut: true,
    runtimeOptions: ['--packaged'],
    applicationFolder,
    environment: {
      ...Object.fromEntries(Object.keys(cloud.environment).map((name) => [name, undefined])),
      ...https.environment,
      LUMAREK_AUTH_CALLBACK_PORT: '0',
      LUMAREK_RESOURCES: resources,
    },
  });
  await signIn(lumarek);

  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  // The m flag lets the heading stand at the start of any line, not just of the whole text.
  assert.match(await dock.request('getThirdPartyNotices'), /^## react /m);
  assert.equal((await dock.request('shareCapabilities')).ok, true);
  // Done while the application runs and before the editor opens, so the editor's window is one
  // that has to get its files again.
  clearUnpackedCopies(machine);
  await dock.click(button('Record'));
  await dock.click(button('Record'));
  // Comparing as text works because the format is fixed for such short times: "0:03" and "0:10"
  // both sort after "0:02", so a skipped second does no harm.
  await until('two seconds', async () => (await dock.text({ role: 'timer' })) >= '0:02' || undefined, 30_000);
  // The click is handed over as a function, so that expectEditor decides when it happens.
  const editor = await expectEditor(lumarek, () => dock.click(button('Stop recording')));
  const file = path.join(machine.home, 'Packaged.mp4');
  await choosingPath(lumarek, file, () => editor.click({ css: '[data-export-trigger] > button:first-child' }));
  await until('the export', () => existsSync(file) || undefined, EXPORT_LIMIT_MS);
  machine.keep('exported.png', await lumarek.picture());
  const [video] = await describeStreams(file);
  // The timer had reached two seconds, so 1.5 leaves half a second for a late start or early end
  // of the video.
  assert.deepEqual([video.codec_name, video.duration >= 1.5], ['h264', true]);
});
