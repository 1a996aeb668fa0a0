// Starts the application on any machine: installs missing packages, builds, and prints the address of the page that
// shows it.
import './check-node.mjs';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { setUp } from './set-up.mjs';

const USAGE = `Usage: npm start -- [options] [files and links to open]

  --port=NUMBER        the port of the address; 4680 if not given
  --display=1600x1000  a display of the desktop, once for each; 1280x800@2 has twice the pixels a point
  --screen=:0          captures see this X display instead of one of their own
  --microphone=FILE    the microphone hears this WAV file, such as a recording of your voice; without one it beeps
  --watch              rebuilds and reloads a page when its source changes; "npm run dev" does this`;

/** Advice for errors that have a system error code. */
const ADVICE = {
  // The port in a listening error is a number, so `port + 1` adds: 4680 leads to the advice 4681.
  EADDRINUSE: ({ port }) =>
    `Port ${port} is in use by another program. End that program, or choose another port: npm start -- --port=${port + 1}`,
  ERR_SOCKET_BAD_PORT: () => 'That is no port: write a number up to 65535, such as --port=4680',
  ENOSPC: () => 'The disk is full. Free some space and start again; nothing was lost.',
  EACCES: ({ path }) => `"${path}" can't be written. Check who owns it.`,
};

/**
 * Makes a path absolute. It is relative to the folder in which the person ran npm, but npm changes to the project's
 * folder.
 */
function findFile(name) {
  // An absolute name stays as it is. Without INIT_CWD, which npm sets, the name counts from the
  // current folder.
  const file = path.resolve(process.env.INIT_CWD ?? '', name);
  if (!existsSync(file)) throw new Error(`"${file}" can't be opened: there is no such file.`);
  return file;
}

function findSound(name) {
  const file = findFile(name);
  // WAV files begin with the four letters RIFF, so only these bytes are decoded. An MP3 file, for
  // example, is refused here with the command that converts it.
  if (readFileSync(file).toString('latin1', 0, 4) === 'RIFF') return file;
  throw new Error(`"${file}" is no WAV file. Make one of it: ffmpeg -i "${file}" voice.wav`);
}

const isLink = (text) => /^[a-z]+:\/\//i.test(text);

try {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      port: { type: 'string', default: '4680' },
      display: { type: 'string', multiple: true, default: ['1600x1000'] },
      screen: { type: 'string' },
      microphone: { type: 'string' },
      watch: { type: 'boolean' },
      help: { type: 'boolean' },
    },
  });
  if (values.help) {
    console.log(USAGE);
    process.exit();
  }
  // Files are checked before anything is installed or built, so a mistyped name is reported at
  // once.
  const microphoneFile = values.microphone && findSound(values.microphone);
  const files = positionals.map((each) => (isLink(each) ? each : findFile(each)));
  setUp();
  // These modules are imported only now because they may need packages that setUp has just
  // installed. Static imports would be resolved before the first statement runs, and fail on a new
  // machine. tsImport loads the TypeScript file without a build.
  const { build } = await import('./build.mjs');
  const { tsImport } = await import('tsx/esm/api');
  const { handOver, start } = await tsImport('../stand-ins/machine/start-desktop.ts', import.meta.url);
  const { port, display: displays, screen } = values;
  const options = { port: Number(port), displays, screen, microphoneFile, files };
  // If handOver returns true, this process neither builds nor starts anything and simply ends.
  if (!(await handOver(options))) {
    await build();
    // The function from watchPages runs when `start` settles, even if it fails. Without --watch it
    // is undefined, which `finally` ignores.
    const stopWatching = values.watch ? await (await import('./watch-pages.mjs')).watchPages() : undefined;
    await start(options).finally(stopWatching);
  }
} catch (error) {
  // Errors without advice show just their message. Setting DEBUG prints the whole error with its
  // stack instead, even where there is advice.
  console.error(process.env.DEBUG ? error : (ADVICE[error.code]?.(error) ?? error.message));
  process.exitCode = 1;
}
