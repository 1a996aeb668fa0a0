/** Starts an application on the stand-in for Electron: `node run.js [options] <application folder> [arguments]`. */
import { Browser } from './chromium/browser';
import { parseRunOptions } from './run-options';

try {
  const options = parseRunOptions(process.argv.slice(2));
  // Starts the browser first, because it takes longest.
  const browser = new Browser(options.displays);
  process.on('exit', () => browser.end());
  browser.on('ended', () => {
    console.error('Chromium has ended, and the application’s windows with it.');
    process.exit(1);
  });
  const { runApplication } = await import('./run-application');
  await runApplication(import.meta.filename, options, browser);
} catch (error) {
  console.error(error instanceof Error && !process.env.DEBUG ? error.message : error);
  process.exit(1);
}
