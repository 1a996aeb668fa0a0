import { readFileSync } from 'node:fs';
import Module, { createRequire, register } from 'node:module';
import { Socket } from 'node:net';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Browser } from './chromium/browser';
import { describeProcess } from './describe-process';
import { desktop } from './desktop-state';
import { openPackagedFilesAsCopies } from './packaged-files';
import { serveOwnDesktop } from './page/serve-own-desktop';
import { PageServer } from './page-server/page-server';
import { startProgramsApart } from './programs/start-programs-apart';
import type { RunOptions } from './run-options';
import { readApplicationPackage, setRuntime } from './runtime';

const MODULE_NAMES = ['electron', 'electron/main', 'electron/common'];

function provideForRequire(exports: unknown): void {
  const loader = Module as unknown as { _load(request: string, ...rest: unknown[]): unknown };
  const load = loader._load;
  loader._load = (request, ...rest) => (MODULE_NAMES.includes(request) ? exports : load.call(Module, request, ...rest));
}

/**
 * Makes ES imports of "electron" load this stand-in, by a resolve hook in a separate thread. That isn't needed if the
 * application's packages already lead here.
 */
function provideForImport(url: string, require: NodeJS.Require): void {
  try {
    if (require.resolve(MODULE_NAMES[0]!) === fileURLToPath(url)) return;
  } catch {
    // Ignores that the application has no package of this name.
  }
  const hook = `export async function resolve(specifier, context, next) {
    return ${JSON.stringify(MODULE_NAMES)}.includes(specifier) ? { url: ${JSON.stringify(url)}, shortCircuit: true } : next(specifier, context);
  }`;
  register(`data:text/javascript,${encodeURIComponent(hook)}`);
}

function endWith(lifeline: number, end: () => void): void {
  new Socket({ fd: lifeline })
    .on('close', end)
    .on('error', () => {})
    .resume()
    .unref();
}

/** Loads the application into this process and shows its windows in the browser. */
export async function runApplication(script: string, options: RunOptions, browser: Browser): Promise<void> {
  const applicationFolder = path.resolve(options.applicationFolder);
  const applicationPackage = readApplicationPackage(applicationFolder);
  // Ignores write errors, which occur if nobody reads the console any more. Reporting them would fail, too.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

  const pages = new PageServer();
  process.env.PORT = String(await pages.listen());
  process.env.LUMAREK_PLATFORM ??= 'darwin';
  describeProcess(applicationFolder, options);
  if (options.isPackaged) openPackagedFilesAsCopies(applicationFolder);
  startProgramsApart(path.join(path.dirname(script), 'programs/starter.js'));
  desktop.change('displays', options.displays);
  void browser.version.then(({ product }) => {
    // Sets the browser's version before the first page reads it.
    Object.assign(process.versions, { chrome: product.split('/')[1] });
    // Warms the page server up now, because the application has to wait for the browser's first window anyway.
    pages.warm();
  });
  setRuntime({
    browser,
    pages,
    applicationFolder,
    applicationPackage,
    isPackaged: options.isPackaged,
    isOpenedAtLogin: options.isOpenedAtLogin,
    runtimeArguments: [script, ...options.given],
    lifeline: options.lifeline,
    pageScript: readFileSync(path.join(import.meta.dirname, 'page-side/prelude.js'), 'utf8'),
  });

  const moduleUrl = new URL('./electron.js', import.meta.url).href;
  const electron = (await import(moduleUrl)) as typeof import('./electron');
  const require = createRequire(path.join(applicationFolder, 'package.json'));
  const mainFile = require.resolve(path.join(applicationFolder, applicationPackage.main ?? 'index.js'));
  provideForRequire(electron);
  provideForImport(moduleUrl, createRequire(mainFile));
  const { app } = electron;
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => app.quit());
  if (options.lifeline !== null) {
    endWith(options.lifeline, () => {
      app.exit(0);
      // Ends the process directly, because a normal exit waits for open error boxes, which nobody is left to close.
      process.exit(0);
    });
  }

  await serveOwnDesktop();
  for (const file of options.required) require(path.resolve(file));
  const main = import(pathToFileURL(mainFile).href);
  // Waits until the main module has finished or awaits `app.whenReady()` at its top level. In the second case, it can't
  // finish before the application is ready.
  await Promise.race([main, new Promise((resolve) => app.once('-ready-awaited', () => setImmediate(resolve)))]);
  app.start();
  await main;
}
