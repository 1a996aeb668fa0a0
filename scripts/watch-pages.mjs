// Rebuilds the pages when a source file changes, and reloads open pages that are affected. Used by `npm run dev`.
import { once } from 'node:events';
import { appendFileSync, readdirSync, watch, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';
import { buildPages } from './build.mjs';
import { alone, forget } from './build-when-changed.mjs';

const root = path.resolve(import.meta.dirname, '..');
const pagesFolder = path.join(root, 'dist/application/out');
const QUIET_MS = 150;

/**
 * Reloads a page when its document changes. File names in it contain hashes, so it changes exactly when the page does.
 */
const reloadScript = (port) => `{
  const readDocument = () => fetch(location.href, { cache: 'no-store' }).then((response) => response.text());
  const loaded = readDocument();
  const waitForBuild = async () => {
    await fetch('http://127.0.0.1:${port}/' + crypto.randomUUID(), { mode: 'no-cors' });
    if ((await readDocument()) === (await loaded)) waitForBuild();
    else location.reload();
  };
  waitForBuild().catch(() => {});
}`;

function addReloadScript(port) {
  // Makes the next ordinary build create the pages again, since those of this build contain the reload script.
  forget('pages');
  writeFileSync(path.join(pagesFolder, 'reload.js'), reloadScript(port));
  for (const name of readdirSync(pagesFolder).filter((file) => file.endsWith('.html'))) {
    appendFileSync(path.join(pagesFolder, name), '<script src="/reload.js"></script>');
  }
}

/** Starts watching the pages' source files. Returns a function that stops this. */
export async function watchPages() {
  const waitingPages = [];
  const server = createServer((_request, response) => waitingPages.push(response));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address();
  addReloadScript(port);

  const rebuild = () =>
    alone(async () => {
      await buildPages();
      addReloadScript(port);
      for (const response of waitingPages.splice(0)) response.end();
      console.log('The pages are rebuilt.');
    }).catch((error) => console.error(error.message));
  let timer;
  const watcher = watch(path.join(root, 'src'), { recursive: true }, (_event, file) => {
    if (/^(main-process|bridges)\/|\.test\./.test(file ?? '')) return;
    clearTimeout(timer);
    timer = setTimeout(rebuild, QUIET_MS);
  });
  return () => {
    watcher.close();
    server.close();
    server.closeAllConnections();
  };
}
