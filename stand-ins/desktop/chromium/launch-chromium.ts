import { type ChildProcess, spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import type { DesktopDisplay } from '../desktop-records';
import { DevToolsPipe } from './devtools-pipe';
import { findChromium } from './find-chromium';
import { createProfileFolder } from './profile-folder';

/**
 * The first three are parts of the browser's own tool bar, which no window here shows: each would keep a page busy
 * all the time. Without spare processes, the process that appears with a window is that window's.
 */
const FEATURES_OFF = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'PaintHolding',
  'SpareRendererForSitePerProcess',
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
  // Pages come from this address alone: nothing else that listens on the other loopback address may answer.
  '--host-resolver-rules=MAP localhost 127.0.0.1',
  `--disable-features=${FEATURES_OFF.join(',')}`,
];

export interface Chromium {
  pipe: DevToolsPipe;
  process: ChildProcess;
  /** Ends the browser at once and leaves nothing on disk. */
  end(): void;
}

/** Scale factors are set page by page: the browser misplaces windows on screens of different ones. */
const describeScreen = ({ bounds }: DesktopDisplay) => `{${bounds.x},${bounds.y} ${bounds.width}x${bounds.height}}`;

/** The browser ends by itself when this process does, however that happens: it then loses its pipe. */
export function launchChromium(displays: readonly DesktopDisplay[]): Chromium {
  const program = findChromium();
  const profile = createProfileFolder();
  const isRoot = process.getuid?.() === 0;
  const browser = spawn(
    program,
    [
      ...SWITCHES,
      ...(isRoot ? ['--no-sandbox'] : []),
      `--user-data-dir=${profile}`,
      `--screen-info=${displays.map(describeScreen).join('')}`,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const pipe = new DevToolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  const end = () => {
    browser.kill('SIGKILL');
    rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 20 });
  };
  return { pipe, process: browser, end };
}
