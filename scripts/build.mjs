// Builds everything that runs: the application, its pages, and the stand-ins for what this machine lacks.
// dist/application/main-process  the main process and the page-bridge scripts
// dist/application/out           the pages, one HTML file a route
// dist/application/legal         the licences of what the application contains
// dist/stand-ins                 the desktop runtime, the system tools and the local cloud
// dist/node_modules              the desktop runtime, under the name of the real one
// dist/desktop-page              the page that shows the desktop in a browser
import './check-node.mjs';
import { mkdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { build as bundle, stop as stopBundler } from 'esbuild';
import { buildRuntime } from './build-runtime.mjs';
import { buildTools } from './build-tools.mjs';
import { alone, whenChanged } from './build-when-changed.mjs';
import { writeLegalNotices } from './legal-notices.mjs';

const root = path.resolve(import.meta.dirname, '..');
const inRoot = (relativePath) => path.join(root, relativePath);

const shared = { absWorkingDir: root, bundle: true, sourcemap: true, logLevel: 'warning' };
const forNode = {
  ...shared,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  packages: 'external',
  splitting: true,
  outExtension: { '.js': '.js' },
};

/** One file for each bridge script, because a sandboxed page can't load modules. */
const forBridges = {
  ...shared,
  platform: 'browser',
  target: 'chrome130',
  format: 'cjs',
  external: ['electron', 'electron/renderer'],
  outExtension: { '.js': '.cjs' },
};

/** Options for the page that shows the desktop in a browser. */
const forDesktopPage = {
  ...shared,
  platform: 'browser',
  target: 'es2022',
  format: 'esm',
  minify: true,
  jsx: 'automatic',
  define: { 'process.env.NODE_ENV': '"production"' },
  loader: { '.html': 'copy', '.jpg': 'file', '.woff2': 'file' },
};

/** Builds the main process, the speech process and the bridge scripts. */
export const buildMainProcess = (outdir, options = {}) =>
  Promise.all(
    [
      { ...forNode, entryPoints: ['src/main-process/main.ts'] },
      { ...forNode, splitting: false, entryPoints: ['src/main-process/editing/speech/transcript-worker.ts'] },
      {
        ...forBridges,
        entryPoints: ['main', 'auth', 'permissions', 'export'].map((name) => `src/bridges/${name}-bridge.ts`),
      },
    ].map((program) => bundle({ ...program, ...options, outdir })),
  );

const buildApplicationPrograms = () =>
  Promise.all([
    buildMainProcess(inRoot('dist/application/main-process')),
    bundle({
      ...forNode,
      entryPoints: [inRoot('e2e/support/sign-in.ts')],
      outdir: inRoot('dist/e2e'),
      format: 'cjs',
      splitting: false,
      outExtension: { '.js': '.cjs' },
      define: { 'import.meta.dirname': '__dirname' },
    }),
  ]);

const buildStandIns = () =>
  Promise.all([
    buildRuntime(inRoot('dist/stand-ins/desktop')),
    bundle({
      ...forDesktopPage,
      entryPoints: ['index.html', 'desktop-page.tsx', 'desktop-page.css'].map((name) =>
        inRoot(`stand-ins/desktop/page/client/${name}`),
      ),
      outdir: inRoot('dist/desktop-page'),
    }),
  ]);

/** Links the stand-in for Electron into the built application's packages, so that "electron" can be imported. */
function linkRuntime() {
  const link = inRoot('dist/node_modules/electron');
  mkdirSync(path.dirname(link), { recursive: true });
  rmSync(link, { force: true });
  symlinkSync('../stand-ins/desktop', link);
}

/** Builds the pages. `variables` are the `VITE_` settings that are compiled into them. */
export async function buildPagesWith(variables, outDir) {
  // Imported only here, because loading it takes time that most builds don't need.
  const vite = await import('vite');
  const environment = process.env;
  const others = Object.entries(environment).filter(([name]) => !name.startsWith('VITE_'));
  process.env = { ...Object.fromEntries(others), ...variables };
  try {
    await vite.build({ configFile: inRoot('vite.config.ts'), logLevel: 'warn', build: { outDir } });
  } finally {
    // Restores the environment variables. An application started later in this process would otherwise use the build's
    // settings.
    process.env = environment;
  }
}

/** Builds the pages for the local services, unless the environment names others. */
export function buildPages() {
  const localCloud = JSON.parse(readFileSync(inRoot('stand-ins/cloud/build-settings.json'), 'utf8'));
  return buildPagesWith({ ...localCloud, ...process.env }, inRoot('dist/application/out'));
}

const sharedSources = ['src/contracts', 'src/render-model', 'scripts', 'package.json', 'package-lock.json'];
const pageSources = [
  'src/pages',
  'src/ui-kit',
  'src/page-services',
  'src/export-engine',
  'vite.config.ts',
  'stand-ins/cloud/build-settings.json',
];
const programSources = [...sharedSources, 'src/main-process', 'src/bridges', 'stand-ins', 'e2e/support'];

const toolSources = [...sharedSources, 'src/export-engine', 'stand-ins'];

/** Builds the system tools, and the native helpers in the folder where the main process looks for them. */
const makeTools = () =>
  whenChanged('tools', toolSources, () => buildTools(inRoot('dist/application/main-process/native/.generated')));

/** Builds everything that has changed since the last build. */
export const build = () =>
  alone(async () => {
    await Promise.all([
      makeTools(),
      whenChanged('legal', ['package-lock.json', 'scripts/legal-notices.mjs'], async () =>
        writeLegalNotices(inRoot('dist/application/legal')),
      ),
      whenChanged('programs', programSources, buildApplicationPrograms),
      whenChanged('stand-ins', programSources, async () => {
        await buildStandIns();
        linkRuntime();
      }),
      whenChanged('pages', [...sharedSources, ...pageSources], buildPages),
    ]);
    // Ends the bundler's process, since the calling script may run for hours.
    await stopBundler();
  });

// With the argument "tools", only the tools are built, for their tests.
if (process.argv[1] === import.meta.filename) await (process.argv[2] === 'tools' ? alone(makeTools) : build());
