import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { deleteWithProcesses } from '../../processes-of';
import { projectFolder } from '../../project-folder';
import { endProgram, exitOf, startProgram } from '../../start-program';
import { findChromium } from '../chromium/find-chromium';

/**
 * The X display of which the application takes screenshots and recordings. The application's own windows are never on
 * it.
 */
export interface CapturedScreen {
  /** The display's name, as in the environment variable DISPLAY. */
  readonly display: string;
  readonly width: number;
  readonly height: number;
  readonly pixelsPerPoint: number;
  /** Path of the wallpaper on the X screen; null on an existing display, whose wallpaper is unknown. */
  readonly wallpaperPath: string | null;
  close(): Promise<void>;
}

interface NewScreenOptions {
  /** The width in pixels. */
  width: number;
  height: number;
  /** Scale of text and windows. */
  pixelsPerPoint?: number;
  /** Opens a terminal and a document on the screen, as something to capture. */
  withWindows?: boolean;
}

const assets = path.join(projectFolder(), 'stand-ins/desktop/captured-screen');
const wallpaperPath = path.join(assets, 'wallpaper.jpg');
/**
 * Path of the compiled program that keeps the contents of covered windows. Without it, the first picture of a window
 * may lack them.
 */
const screenProgram = path.join(projectFolder(), 'dist/stand-ins/tools/screen-program');

const USUAL_DPI = 96;

/** Xvfb chooses a free display number and writes it to the pipe once it accepts connections. */
async function startDisplayServer(width: number, height: number, pixelsPerPoint: number) {
  const size = ['-screen', '0', `${width}x${height}x24`, '-dpi', String(USUAL_DPI * pixelsPerPoint)];
  const server = startProgram('Xvfb', ['-displayfd', '3', ...size, '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe'],
  });
  const errors = text(server.stderr!);
  const number = await new Promise<string>((resolve) => {
    server.stdio[3]!.once('data', (chunk) => resolve(String(chunk).trim()));
    void exitOf(server).then(() => resolve(''));
  });
  if (number === '')
    throw new Error(`Xvfb did not start: ${(await errors).trim() || 'is the package "xvfb" installed?'}`);
  return { server, display: `:${number}` };
}

interface WindowOptions {
  chromium: string;
  env: NodeJS.ProcessEnv;
  /** The screen's width in points. */
  width: number;
  height: number;
  scale: number;
  profile: string;
}

/** Opens a terminal and a document, placed for a screen of this size. */
function openWindows({ chromium, env, width, height, scale, profile }: WindowOptions) {
  const documentWidth = Math.min(680, Math.round(width * 0.42));
  const documentHeight = Math.min(780, height - 190);
  const terminalColours = ['-bg', '#14161d', '-fg', '#d5d9e3', '-cr', '#f2a65a', '-bd', '#14161d'];
  return [
    startProgram(
      'xterm',
      [
        ...[
          '-fa',
          'DejaVu Sans Mono',
          '-fs',
          '11',
          '-b',
          String(14 * scale),
          '+sb',
          '-title',
          'Terminal',
          ...terminalColours,
        ],
        ...['-geometry', `76x22+${Math.round(width * 0.05 * scale)}+${Math.round(height * 0.14 * scale)}`],
        ...['-e', 'date; echo; df -h --output=target,size,avail,pcent /; echo; exec env PS1="$PROMPT" bash --norc'],
      ],
      { env: { ...env, PROMPT: '\\[\\e[38;5;215m\\]\\W\\[\\e[0m\\] \\$ ' }, cwd: os.homedir() },
    ),
    startProgram(
      chromium,
      [
        `--app=file://${path.join(assets, 'document.html')}`,
        `--user-data-dir=${profile}`,
        `--force-device-scale-factor=${scale}`,
        `--window-size=${documentWidth},${documentHeight}`,
        `--window-position=${Math.round(width * 0.93 - documentWidth)},${Math.round(height * 0.09)}`,
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
        ...['--ozone-platform=x11', '--disable-gpu', '--no-first-run', '--disable-sync', '--disable-quic'],
        ...['--disable-background-networking', '--disable-component-update', '--password-store=basic'],
      ],
      // Puts Chromium's socket into the profile's folder, which is deleted at the end. A killed Chromium leaves the
      // socket behind.
      { env: { ...env, TMPDIR: profile } },
    ),
  ];
}

export async function openCapturedScreen(options: NewScreenOptions): Promise<CapturedScreen> {
  const { width, height, pixelsPerPoint = 1, withWindows = false } = options;
  // Looks for Chromium first. If it were missing after the display server's start, that server would keep this process
  // running.
  const chromium = withWindows ? findChromium() : null;
  const { server, display } = await startDisplayServer(width, height, pixelsPerPoint);
  const folder = mkdtempSync(path.join(os.tmpdir(), 'captured-screen-'));
  const env = { ...process.env, DISPLAY: display, LC_ALL: 'C.UTF-8', XDG_DATA_HOME: assets };
  const programs = [
    startProgram(screenProgram, ['keep-windows-whole'], { env, stdio: ['pipe', 'ignore', 'ignore'] }),
    startProgram('openbox', ['--config-file', path.join(assets, 'openbox.xml')], { env }),
    startProgram('hsetroot', ['-cover', wallpaperPath], { env }),
    ...(chromium
      ? openWindows({
          chromium,
          env: { ...process.env, DISPLAY: display, LC_CTYPE: 'C.UTF-8' },
          width: width / pixelsPerPoint,
          height: height / pixelsPerPoint,
          scale: pixelsPerPoint,
          profile: folder,
        })
      : []),
  ];
  return {
    display,
    width,
    height,
    pixelsPerPoint,
    wallpaperPath,
    close: async () => {
      await Promise.all(programs.map((program) => endProgram(program)));
      await endProgram(server);
      await deleteWithProcesses(folder);
    },
  };
}

/** Captures an existing X display, such as the one that a person works at. */
export async function existingScreen(display: string): Promise<CapturedScreen> {
  const query = startProgram('xdotool', ['getdisplaygeometry'], {
    env: { ...process.env, DISPLAY: display },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [width, height] = (await text(query.stdout!)).split(' ').map(Number);
  if (!width || !height) throw new Error(`The X display "${display}" can't be opened. Name one that is running.`);
  return { display, width, height, pixelsPerPoint: 1, wallpaperPath: null, close: async () => {} };
}
