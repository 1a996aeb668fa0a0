// Builds the replacements for macOS commands and for the application's native helpers.
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { build as bundle } from 'esbuild';
import { isOnPath } from './set-up.mjs';

const root = path.resolve(import.meta.dirname, '..');
const source = path.join(root, 'stand-ins/tools');
const usualFolder = path.join(root, 'dist/stand-ins/tools');

const X_LIBRARIES = ['X11', 'Xext', 'Xfixes', 'Xi', 'Xcomposite', 'Xcursor', 'm'];

/**
 * Native helpers that are replaced by a command of the program for the X11 desktop, each with the name of that command.
 */
const SCREEN_HELPERS = { 'cursor-type-helper': 'cursor', 'mouse-button-tracker': 'buttons' };

/** Helpers that work without a Linux desktop, and the programs that they need. */
const PORTABLE_HELPERS = { 'media-helper': ['ffmpeg', 'ffprobe'], 'ocr-helper': ['tesseract'] };

const namesIn = (part) => readdirSync(path.join(source, part)).map((file) => path.basename(file, '.ts'));

/** Writes an executable script that runs a command and passes on all arguments. */
function writeLauncher(file, command) {
  writeFileSync(file, `#!/bin/sh\nexec ${command.map((part) => `'${part}'`).join(' ')} "$@"\n`);
  chmodSync(file, 0o755);
}

function compileScreenProgram(folder) {
  const sources = readdirSync(path.join(source, 'x11')).filter((file) => file.endsWith('.c'));
  const libraries = X_LIBRARIES.map((name) => `-l${name}`);
  const target = path.join(folder, 'screen-program');
  try {
    execFileSync('cc', ['-std=gnu11', '-O3', '-Wall', '-Wextra', '-Werror', '-o', target, ...sources, ...libraries], {
      cwd: path.join(source, 'x11'),
      stdio: 'pipe',
    });
  } catch (error) {
    const advice = 'Install the compiler and the X11 headers with "node scripts/set-up.mjs".';
    throw new Error(`The program for the X display was not built. ${advice}\n${error.stderr ?? error.message}`);
  }
}

/**
 * Builds the tools. On systems other than Linux, only the helpers that can run there are included; the application has
 * fallbacks for missing ones.
 * @param helpersFolder folder in which the main process looks for its native helpers.
 */
export async function buildTools(helpersFolder, { platform = process.platform, folder = usualFolder } = {}) {
  const isLinux = platform === 'linux';
  const canRun = (helper) => isLinux || PORTABLE_HELPERS[helper]?.every(isOnPath);
  const toolsFolder = path.join(folder, 'system');
  mkdirSync(toolsFolder, { recursive: true });
  mkdirSync(helpersFolder, { recursive: true });
  const [tools, helpers] = [isLinux ? namesIn('system') : [], namesIn('helpers').filter(canRun)];
  await bundle({
    bundle: true,
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
    entryPoints: [
      ...tools.map((name) => `system/${name}.ts`),
      ...helpers.map((name) => `helpers/${name}.ts`),
      'speech/speech-engine.ts',
    ],
    entryNames: '[name]',
    absWorkingDir: source,
    outdir: folder,
  });

  const script = (name) => [process.execPath, path.join(folder, `${name}.js`)];
  for (const name of tools) writeLauncher(path.join(toolsFolder, name), script(name));
  for (const name of helpers) writeLauncher(path.join(helpersFolder, `lumarek-${name}`), script(name));
  if (!isLinux) return;
  compileScreenProgram(folder);
  await bundle({
    bundle: true,
    platform: 'browser',
    target: 'chrome130',
    logLevel: 'warning',
    entryPoints: [path.join(source, 'export/browser/render-worker.ts')],
    outfile: path.join(folder, 'export-render-worker.js'),
  });
  for (const [name, command] of Object.entries(SCREEN_HELPERS))
    writeLauncher(path.join(helpersFolder, `lumarek-${name}`), [path.join(folder, 'screen-program'), command]);
}
