/*
 * Bundles the benchmark modules of the render model with esbuild, loads the bundle into a Chromium
 * page and calls the exported functions there. Their rows come back as one flat list for `report`.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { build } from 'esbuild';
import { chromium } from 'playwright';
import { findChromium } from '../../stand-ins/desktop/chromium/find-chromium';
import { projectFolder } from '../../stand-ins/project-folder';
import { type BenchRow, report } from '../support/bench';

/**
 * Runs the measurements of the render model in a browser. Each module in this folder exports functions that return
 * rows.
 */
const folder = path.join(projectFolder(), 'src/render-model/bench');
const modules = readdirSync(folder).filter((file) => file.endsWith('.ts') && file !== 'measure.ts');

/**
 * The modules need different export names, because `export *` leaves out a name that two of them
 * share.
 */
const { outputFiles } = await build({
  stdin: { contents: modules.map((file) => `export * from './${file}';`).join('\n'), resolveDir: folder, loader: 'ts' },
  bundle: true,
  write: false,
  logLevel: 'error',
  format: 'iife',
  globalName: 'benches',
});

const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--disable-quic'],
});
const page = await browser.newPage();
await page.evaluate(outputFiles[0]!.text);
/**
 * Passed as text because `benches` exists in the page alone.
 */
const rows = (await page.evaluate(
  'Promise.all(Object.values(benches).map((bench) => bench())).then((groups) => groups.flat())',
)) as BenchRow[];
await browser.close();
report(rows);
