// Builds only the stand-in for Electron, into any folder of the project: `node scripts/build-runtime.mjs FOLDER`.
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { build as bundle } from 'esbuild';

const source = path.resolve(import.meta.dirname, '../stand-ins/desktop');

/** Makes the stand-in for Electron importable as "electron" through a link in the application's packages. */
const manifest = {
  name: 'electron',
  type: 'module',
  exports: { '.': './electron.js', './main': './electron.js', './common': './electron.js' },
};

export async function buildRuntime(folder) {
  const shared = { bundle: true, logLevel: 'warning', outbase: source, outdir: folder };
  await Promise.all([
    bundle({
      ...shared,
      // Shares modules between all entry points, since they are loaded into a single process.
      splitting: true,
      entryPoints: ['run.ts', 'electron.ts', 'desktop-state.ts', 'programs/starter.ts', 'programs/utility-host.ts'].map(
        (name) => path.join(source, name),
      ),
      platform: 'node',
      target: 'node20',
      format: 'esm',
      packages: 'external',
      sourcemap: true,
    }),
    bundle({
      ...shared,
      entryPoints: [path.join(source, 'page-side/prelude.ts')],
      platform: 'browser',
      target: 'chrome130',
      format: 'cjs',
    }),
  ]);
  writeFileSync(path.join(folder, 'package.json'), JSON.stringify(manifest));
}

if (process.argv[1] === import.meta.filename) await buildRuntime(path.resolve(process.argv[2]));
