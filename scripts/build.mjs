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

/** One self-contained script a bridge: a sandboxed page can load nothing else. */
const forBridges = {
  ...shared,
  platform: 'browser',
  target: 'chrome130',
  format: 'cjs',
  external: ['electron', 'electron/renderer'],
  outExtension: { '.js': '.cjs' },
};

/** The page that shows the desktop in any browser. */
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

/** The main process, the speech process and the page-bridge scripts. */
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

/** The application finds the desktop runtime by itself. The real one never looks for its own name among packages. */
function linkRuntime() {
  const link = inRoot('dist/node_modules/electron');
  mkdirSync(path.dirname(link), { recursive: true });
  rmSync(link, { force: true });
  symlinkSync('../stand-ins/desktop', link);
}

/** `variables` are the `VITE_` settings that are compiled into the pages. */
export async function buildPagesWith(variables, outDir) {
  // Takes a while to load, which most builds can do without.
  const vite = await import('vite');
  const environment = process.env;
  const others = Object.entries(environment).filter(([name]) => !name.startsWith('VITE_'));
  process.env = { ...Object.fromEntries(others), ...variables };
  try {
    await vite.build({ configFile: inRoot('vite.config.ts'), logLevel: 'warn', build: { outDir } });
  } finally {
    // An application that is started next would take them for its own, and miss the cloud of its run.
    process.env = environment;
  }
}

/** For the local cloud, unless the environment names other services. */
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

/** What takes the place of the system's tools, and the native helpers where the main process looks for them. */
const makeTools = () =>
  whenChanged('tools', toolSources, () => buildTools(inRoot('dist/application/main-process/native/.generated')));

/** Makes what has changed since the last build. */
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
    // Whoever has built may run for hours, and the bundler's process with it.
    await stopBundler();
  });

// "tools" makes those alone, for their tests.
if (process.argv[1] === import.meta.filename) await (process.argv[2] === 'tools' ? alone(makeTools) : build());
