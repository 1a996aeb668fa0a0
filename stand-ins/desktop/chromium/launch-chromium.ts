import type { ChildProcess } from 'node:child_process';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { startProgram } from '../../start-program';
import type { DesktopDisplay } from '../desktop-records';
import { DevToolsPipe } from './devtools-pipe';
import { findChromium } from './find-chromium';
import { createProfileFolder, removeProfileFolder } from './profile-folder';
import { TOOL_BAR_FEATURES } from './tool-bar-features';

const FEATURES_OFF = [
  ...TOOL_BAR_FEATURES,
  'PaintHolding',
  // So that the process which appears with a window is that window's.
  'SpareRendererForSitePerProcess',
  // Everything that pages reach lies on this machine.
  'LocalNetworkAccessChecks',
];

const SWITCHES = [
  '--headless=new',
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-hang-monitor',
  '--disable-quic',
  '--disable-sync',
  '--autoplay-policy=no-user-gesture-required',
  '--use-fake-device-for-media-stream',
  '--password-store=basic',
  `--disable-features=${FEATURES_OFF.join(',')}`,
];

/** Pages come from this address alone: nothing else that listens on the other loopback address may answer. */
const PAGE_HOST = 'MAP localhost 127.0.0.1, MAP *.localhost 127.0.0.1';

export interface Chromium {
  pipe: DevToolsPipe;
  process: ChildProcess;
  /** Where the browser puts the dumps of processes that crash. */
  dumpsFolder: string;
  downloadsFolder: string;
  /** Where the browser keeps the files that pages make for themselves, under names of its own. */
  pageFilesFolder: string;
  /** Ends the browser at once and leaves nothing on disk. */
  end(): void;
}

/** Scale factors are set page by page: the browser misplaces windows on screens of different ones. */
const describeScreen = ({ bounds }: DesktopDisplay) => `{${bounds.x},${bounds.y} ${bounds.width}x${bounds.height}}`;

export function launchChromium(displays: readonly DesktopDisplay[] = [], switches: readonly string[] = []): Chromium {
  const program = findChromium();
  const profile = createProfileFolder();
  const isRoot = process.getuid?.() === 0;
  const settings = path.join(profile, 'settings');
  const microphoneFile = process.env.LUMAREK_MICROPHONE_FILE;
  const browser = startProgram(
    program,
    [
      ...SWITCHES,
      ...switches,
      `--host-resolver-rules=${[PAGE_HOST, process.env.LUMAREK_BROWSER_HOSTS].filter(Boolean).join(', ')}`,
      ...(microphoneFile ? [`--use-file-for-fake-audio-capture=${microphoneFile}%noloop`] : []),
      ...(isRoot ? ['--no-sandbox'] : []),
      `--user-data-dir=${profile}`,
      ...(displays.length > 0 ? [`--screen-info=${displays.map(describeScreen).join('')}`] : []),
    ],
    {
      // Interrupting the application in a terminal asks it to quit, which takes its windows still to be there.
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Keeps the person's own browser settings out of it, and its crash dumps out of theirs.
      env: { ...process.env, XDG_CONFIG_HOME: settings },
    },
  );
  const pipe = new DevToolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  const end = () => {
    try {
      if (browser.pid !== undefined) process.kill(-browser.pid, 'SIGKILL');
    } catch {
      // It has ended already.
    }
    removeProfileFolder(profile);
  };
  return {
    pipe,
    process: browser,
    dumpsFolder: path.join(settings, 'chromium/Crash Reports/pending'),
    downloadsFolder: path.join(profile, 'downloads'),
    pageFilesFolder: path.join(profile, 'Default/File System'),
    end,
  };
}
