// Saves the gallery's pictures as PNG files in .output/gallery: `npm run gallery [words] [-- --scale N]`. Files called
// `name.gallery.tsx` in src define them (see src/ui-kit/gallery/picture.ts); the words select some by name. By default,
// pictures have the scale of a screen with two pixels per point; --scale 0.8 is that of an ordinary screen.
import './check-node.mjs';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';

// Imported dynamically: a static import would fail in an old Node.js before the version check could report it.
const { build, preview } = await import('vite');
const { default: react } = await import('@vitejs/plugin-react');

const { values, positionals: words } = parseArgs({
  allowPositionals: true,
  options: { scale: { type: 'string', default: '1.6' } },
});

const root = path.resolve(import.meta.dirname, '..');
const outDir = mkdtempSync(path.join(tmpdir(), 'lumarek-gallery-'));
const vite = {
  configFile: false,
  root,
  publicDir: path.join(root, 'src/pages/public'),
  plugins: [react()],
  logLevel: 'error',
  worker: { format: 'es' },
  build: {
    outDir,
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: { input: path.join(root, 'src/ui-kit/gallery/gallery.html') },
  },
  preview: { host: '127.0.0.1', port: 0 },
};

/** Draws a picture of the gallery and saves it as PNG. Returns an error message, or nothing. */
async function take(
  context,
  address,
  { file, name, width, height, press = [], doublePress, type, focus, hover, waitMs },
) {
  const page = await context.newPage();
  const errors = [];
  page.on('pageerror', (error) => errors.push(error.message));
  try {
    await page.setViewportSize({ width, height });
    await page.goto(`${address}?${new URLSearchParams({ file, name })}`);
    await page.locator('body[data-ready]').waitFor({ timeout: 20_000 });
    for (const target of [press].flat()) await page.locator(target).first().click({ timeout: 5000 });
    if (doublePress) await page.locator(doublePress).first().dblclick({ timeout: 5000 });
    if (type) await page.keyboard.type(type);
    if (focus) await page.locator(focus).first().focus({ timeout: 5000 });
    if (hover) await page.locator(hover).first().hover({ timeout: 5000 });
    if (waitMs) await page.waitForTimeout(waitMs);
    await page.evaluate(() =>
      Promise.allSettled(
        [...document.images].filter(({ loading }) => loading !== 'lazy').map((image) => image.decode()),
      ),
    );
    const folder = path.join(root, '.output/gallery', path.basename(file).split('.')[0]);
    mkdirSync(folder, { recursive: true });
    await page.screenshot({ path: path.join(folder, `${name}.png`), omitBackground: true });
  } catch (error) {
    errors.push(error.message);
  }
  await page.close();
  return errors;
}

let server;
let browser;
try {
  await build(vite);
  server = await preview(vite);
  const address = `http://127.0.0.1:${server.httpServer.address().port}/src/ui-kit/gallery/gallery.html`;
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
  const context = await browser.newContext({ deviceScaleFactor: Number(values.scale), reducedMotion: 'reduce' });

  const list = await context.newPage();
  await list.goto(address);
  const pictures = JSON.parse(await list.locator('body[data-pictures]').getAttribute('data-pictures'));
  const wanted = pictures.filter(({ file, name }) => words.every((word) => `${file} ${name}`.includes(word)));

  let taken = 0;
  // Draws the pictures one after another, because parallel ones get mixed up.
  for (const picture of wanted) {
    const errors = await take(context, address, picture);
    if (errors.length === 0) taken += 1;
    else console.error(`${picture.file}, "${picture.name}": ${errors.join('\n')}`);
  }
  console.log(`${taken} of ${wanted.length} pictures are in .output/gallery`);
  if (taken < wanted.length) process.exitCode = 1;
} finally {
  await browser?.close();
  await server?.close();
  rmSync(outDir, { recursive: true });
}
