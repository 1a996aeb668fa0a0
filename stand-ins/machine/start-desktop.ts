import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { type Cloud, startCloud } from '../cloud/cloud';
import { type CapturedScreen, existingScreen, openCapturedScreen } from '../desktop/captured-screen/captured-screen';
import { sizeOfScreen } from '../desktop/captured-screen/screen-size';
import { openLoudspeaker } from '../desktop/loudspeaker';
import { arrangeDisplays } from '../desktop/run-options';
import { prepareSystem } from '../tools/system-state';
import { isSignInDue, prepareSignIn } from './prepare-sign-in';
import { findRealRuntime, runOnRealRuntime } from './real-runtime';
import { type RunningApplication, startApplication } from './start-application';

interface StartOptions {
  port: number;
  /** Sizes of the displays, such as "1600x1000". */
  displays: string[];
  /** An X display to capture instead of a new one. */
  screen?: string | undefined;
  /** A WAV file that the microphone plays. Without a file, it beeps. */
  microphoneFile?: string | undefined;
  /** Files and links for the application to open. */
  files: string[];
}

const SAME_INTERRUPT_MS = 1000;
const USUAL_QUIT_MS = 3000;
const STILL_RUNS = 'Lumarek still runs: it may ask something on its page. Press Ctrl-C again to end it at once.';

/**
 * Folder for what the next start needs: the accounts, the token in the page's address, and the address while the
 * application runs.
 */
const stateFolder = () =>
  path.join(process.env.XDG_CONFIG_HOME || path.join(os.homedir(), '.config'), 'Lumarek Local Desktop');
const runningFile = () => path.join(stateFolder(), 'running');

function readToken(): string {
  const file = path.join(stateFolder(), 'token');
  if (!existsSync(file)) writeFileSync(file, randomBytes(18).toString('base64url'), { mode: 0o600 });
  return readFileSync(file, 'utf8');
}

async function runningAddress(): Promise<string | null> {
  try {
    const address = readFileSync(runningFile(), 'utf8');
    return (await fetch(address)).ok ? address : null;
  } catch {
    return null;
  }
}

/** Returns the person's real home and temporary folders, which the application uses here. */
const usualFolders = () => ({ home: os.homedir(), temporaryFolder: os.tmpdir() });

/** Passes the files to a running application. Returns false if there is none. */
export async function handOver({ displays, files }: StartOptions): Promise<boolean> {
  const address = await runningAddress();
  if (address === null) return false;
  const launch = startApplication({ ...usualFolders(), displays, page: null, arguments: files });
  await launch.ended;
  console.log(`Lumarek already runs:\n\n  ${address}\n`);
  return true;
}

/** Checks that the port is free before anything else starts. Throws if it is in use. */
async function requireFreePort(port: number): Promise<void> {
  const probe = createServer();
  await new Promise<void>((resolve, reject) => probe.once('error', reject).listen(port, '127.0.0.1', resolve));
  await new Promise((resolve) => probe.close(resolve));
}

function openScreen({ screen, displays }: StartOptions): Promise<CapturedScreen> {
  if (screen !== undefined) return existingScreen(screen);
  return openCapturedScreen({ ...sizeOfScreen(arrangeDisplays(displays)), withWindows: true });
}

/**
 * Forwards signals to the application. It also gets Ctrl-C from the terminal directly, and may first ask about unsaved
 * changes. npm repeats the same signal, so only a later one means that the person insists.
 */
function followSignals(application: RunningApplication): void {
  let firstMs = 0;
  process.on('SIGINT', () => {
    if (firstMs === 0) setTimeout(() => console.error(STILL_RUNS), USUAL_QUIT_MS).unref();
    firstMs ||= Date.now();
    if (Date.now() - firstMs > SAME_INTERRUPT_MS) void application.end();
  });
  process.on('SIGTERM', () => application.process.kill('SIGTERM'));
}

async function runOnDesktopPage(options: StartOptions, environment: NodeJS.ProcessEnv) {
  await requireFreePort(options.port);
  const parts = [openScreen(options), openLoudspeaker()] as const;
  try {
    const [screen, loudspeaker] = await Promise.all(parts);
    const application = startApplication({
      ...usualFolders(),
      displays: options.displays,
      page: { port: options.port, token: readToken() },
      arguments: options.files,
      environment: {
        ...environment,
        ...prepareSystem(path.join(stateFolder(), 'system'), screen),
        PULSE_SERVER: loudspeaker.server,
        ...(options.microphoneFile && { LUMAREK_MICROPHONE_FILE: options.microphoneFile }),
      },
    });
    followSignals(application);
    const address = await application.address;
    writeFileSync(runningFile(), address, { mode: 0o600 });
    console.log(`Lumarek runs. Open it in a browser on this machine:\n\n  ${address}\n`);
    await application.ended;
    const { exitCode, signalCode } = application.process;
    if (signalCode ?? exitCode) {
      const output = application.output().trim();
      const heading = output && '\n\nAll that it wrote since its start, which need not be the cause:\n\n';
      throw new Error(`Lumarek has ended with ${signalCode ?? `code ${exitCode}`}.${heading}${output}`);
    }
  } finally {
    rmSync(runningFile(), { force: true });
    // Closes every started service, even if closing another one fails, since an open one keeps this process running.
    await Promise.allSettled(parts.map(async (part) => (await part).close()));
  }
}

const settingsOfRealRuntime = ({ backend }: Cloud) => ({
  // Replaces the backend address that the pages were built for, because the person's own browser can't reach that one.
  SUPABASE_URL: backend.origin,
  LUMAREK_UPDATE_URL: backend.origin,
  // Removes the variable, because the tiny model of the tests would replace the real one on this machine.
  LUMAREK_SPEECH_MODEL: undefined,
});

/** Runs the application until it ends. The first start signs in a local account, which stays signed in. */
export async function start(options: StartOptions): Promise<void> {
  mkdirSync(stateFolder(), { recursive: true, mode: 0o700 });
  const cloud = await startCloud({ dataFolder: stateFolder() });
  try {
    const signIn = isSignInDue(cloud, stateFolder()) && prepareSignIn(cloud, stateFolder());
    const environment = { ...cloud.environment, ...signIn };
    const program = findRealRuntime();
    if (program) await runOnRealRuntime(program, options, { ...environment, ...settingsOfRealRuntime(cloud) });
    else await runOnDesktopPage(options, environment);
  } finally {
    await cloud.close();
  }
}
