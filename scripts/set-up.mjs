// Prepares a new machine: installs the packages of the lock file and the needed system programs. Uses only Node.js
// itself, since nothing else may be installed.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');

const X_HEADERS = '/usr/include/X11/extensions';

/** Required programs and files, with the Debian package that contains each. */
const SYSTEM_PROGRAMS = {
  chromium: 'chromium',
  Xvfb: 'xvfb',
  openbox: 'openbox',
  hsetroot: 'hsetroot',
  ffmpeg: 'ffmpeg',
  xdotool: 'xdotool',
  xprop: 'x11-utils',
  xmodmap: 'x11-xserver-utils',
  xterm: 'xterm',
  tesseract: 'tesseract-ocr',
  pocketsphinx_batch: 'pocketsphinx',
  '/usr/share/pocketsphinx/model/en-us/en-us.lm.bin': 'pocketsphinx-en-us',
  bzip2: 'bzip2',
  openssl: 'openssl',
  pulseaudio: 'pulseaudio',
  parec: 'pulseaudio-utils',
  setfattr: 'attr',
  '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc': 'fonts-noto-cjk',
  '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf': 'fonts-noto-color-emoji',
  cc: 'gcc',
  '/usr/include/stdio.h': 'libc6-dev',
  [`${X_HEADERS}/XShm.h`]: 'libxext-dev',
  [`${X_HEADERS}/Xfixes.h`]: 'libxfixes-dev',
  [`${X_HEADERS}/XInput2.h`]: 'libxi-dev',
  [`${X_HEADERS}/Xcomposite.h`]: 'libxcomposite-dev',
  '/usr/include/X11/Xcursor/Xcursor.h': 'libxcursor-dev',
};

/**
 * The command's normal output goes to stderr, which keeps stdout free for the results of the
 * calling script. A command that can't be started sets `error`; one that fails has only a status.
 */
function run(command, args) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: ['ignore', process.stderr, 'inherit'] });
  if (error || status !== 0) throw new Error(`"${command} ${args.join(' ')}" failed: ${error?.message ?? status}`);
}

/**
 * path.resolve drops the folder if the name is absolute, so this also tells whether a file such as
 * /usr/include/stdio.h exists.
 */
export const isOnPath = (program) =>
  (process.env.PATH ?? '').split(path.delimiter).some((folder) => existsSync(path.resolve(folder, program)));

function installNodePackages() {
  const lockFile = readFileSync(path.join(root, 'package-lock.json'), 'utf8');
  // The mark is a copy of the lock file that was installed last. It is written only after npm
  // succeeds, so an interrupted installation is repeated, and any change to the lock file causes a
  // new one.
  const installedMark = path.join(root, 'node_modules', '.installed-lock');
  if (existsSync(installedMark) && readFileSync(installedMark, 'utf8') === lockFile) return;
  console.error('Installing the packages of the lock file.');
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(installedMark, lockFile);
}

function installSystemPackages() {
  // A browser named in CHROMIUM replaces the one on the PATH, so that package isn't required then.
  const isChosenByHand = (program) => program === 'chromium' && process.env.CHROMIUM;
  const missing = Object.keys(SYSTEM_PROGRAMS).filter((program) => !isChosenByHand(program) && !isOnPath(program));
  if (missing.length === 0) return;
  const packages = [...new Set(missing.map((program) => SYSTEM_PROGRAMS[program]))];
  const isRoot = process.getuid?.() === 0;
  // Only root on a system with apt-get gets the packages installed. Anyone else gets an error with
  // the command to run.
  if (!isOnPath('apt-get') || !isRoot) {
    throw new Error(
      `These are missing: ${missing.join(', ')}. Install them with: sudo apt-get install ${packages.join(' ')}`,
    );
  }
  console.error(`Installing ${packages.join(', ')}.`);
  // Child processes inherit this. It keeps package scripts from asking questions, which nobody
  // could answer because `run` gives them no input.
  process.env.DEBIAN_FRONTEND = 'noninteractive';
  run('apt-get', ['update', '-qq']);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages]);
}

/**
 * Downloads the Electron program, which installing its package doesn't do. Systems that use the stand-in don't need it.
 */
function installRuntime() {
  // Electron's install script writes path.txt, so its presence means that the program was already
  // downloaded.
  if (existsSync(path.join(root, 'node_modules/electron/path.txt'))) return;
  const [major, minor] = process.versions.node.split('.').map(Number);
  // 22.11 is refused, while 22.12 and 23.0 pass.
  if (major < 22 || (major === 22 && minor < 12)) {
    throw new Error(`Electron can only be installed with Node.js 22.12 or later; this is ${process.version}.`);
  }
  run(process.execPath, ['node_modules/electron/install.js']);
}

/**
 * The order matters: `npm ci` deletes node_modules, and installRuntime runs a script from there
 * and leaves its download there.
 */
export function setUp() {
  installNodePackages();
  if (process.platform === 'linux') installSystemPackages();
  else installRuntime();
}
