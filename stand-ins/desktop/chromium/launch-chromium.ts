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
  // Turned off, because a spare renderer process would appear with a new window without belonging to it.
  'SpareRendererForSitePerProcess',
  // Turned off, because these checks would block pages, which load everything from this machine.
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

/** Resolves `localhost` only to 127.0.0.1, since another program may listen on ::1. */
const PAGE_HOST = 'MAP localhost 127.0.0.1, MAP *.localhost 127.0.0.1';

export interface Chromium {
  pipe: DevToolsPipe;
  process: ChildProcess;
  /** Folder for the crash dumps of the browser's processes. */
  dumpsFolder: string;
  downloadsFolder: string;
  /** Folder for files that pages create, such as blobs. The browser chooses the names. */
  pageFilesFolder: string;
  /** Kills the browser and deletes its files. */
  end(): void;
}

/**
 * Describes a display for Chromium, without its scale factor. That is set for each page, because the browser misplaces
 * windows on screens with different factors.
 */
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
      // Starts the browser in a process group of its own, so that Ctrl-C in the terminal doesn't end it: the
      // application still needs its windows to quit.
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Keeps the browser's settings and crash dumps apart from those of the person's own browser.
      env: { ...process.env, XDG_CONFIG_HOME: settings },
    },
  );
  const pipe = new DevToolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  const end = () => {
    try {
      if (browser.pid !== undefined) process.kill(-browser.pid, 'SIGKILL');
    } catch {
      // Ignores a browser that has already ended.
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
