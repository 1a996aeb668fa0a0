import { readdirSync } from 'node:fs';
import path from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import manifest from './package.json' with { type: 'json' };

const pagesFolder = path.resolve(import.meta.dirname, 'src/pages');

const CAPTCHA_ORIGIN = process.env.VITE_TURNSTILE_ORIGIN ?? 'https://challenges.cloudflare.com';
const LOOPBACK = 'http://127.0.0.1:*';

/** The hosted backend that this build is for. A local one is reached over the loopback address. */
function backendSources(): string[] {
  const address = process.env.VITE_SUPABASE_URL;
  if (!address?.startsWith('https:')) return [];
  const { origin, host } = new URL(address);
  return [origin, `wss://${host}`];
}

/** What a page may load and reach. */
const contentSecurityPolicy = {
  'default-src': ["'self'", 'blob:', 'data:', 'lumarek-file:', 'lumarek-thumb:'],
  // Time-stretching and the AAC encoder are WebAssembly. No page has a script of its own in its document.
  'script-src': ["'self'", "'wasm-unsafe-eval'", CAPTCHA_ORIGIN],
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'blob:', 'data:', 'lumarek-file:', 'lumarek-thumb:'],
  'media-src': ["'self'", 'blob:', 'data:', 'lumarek-file:', LOOPBACK],
  'connect-src': ["'self'", 'blob:', 'data:', 'lumarek-file:', LOOPBACK, ...backendSources()],
  'font-src': ["'self'", 'data:'],
  'worker-src': ["'self'", 'blob:'],
  'frame-src': [CAPTCHA_ORIGIN],
  'object-src': ["'none'"],
  'base-uri': ["'self'"],
};

const declareContentSecurityPolicy: Plugin = {
  name: 'declare-content-security-policy',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: {
        'http-equiv': 'Content-Security-Policy',
        content: Object.entries(contentSecurityPolicy)
          .map(([directive, sources]) => [directive, ...sources].join(' '))
          .join('; '),
      },
      injectTo: 'head-prepend',
    },
  ],
};

const FONT = { href: '/fonts/InterVariable.woff2', as: 'font', type: 'font/woff2', crossorigin: true };

/** Asked for only when the text is laid out, the font would come after the page's first picture. */
const preloadFont: Plugin = {
  name: 'preload-font',
  transformIndexHtml: () => [{ tag: 'link', attrs: { rel: 'preload', ...FONT }, injectTo: 'head-prepend' }],
};

/** By page: a small script that runs while the page's other files still load, and begins what they will wait for. */
const earlyScripts: Record<string, string> = {
  'index.html': path.join(pagesFolder, 'recording-editor/early-script.ts'),
};

const runEarlyScripts: Plugin = {
  name: 'run-early-scripts',
  transformIndexHtml(_html, { filename, bundle = {} }) {
    const script = earlyScripts[path.basename(filename)];
    if (!script) return [];
    const file = Object.values(bundle).find((each) => each.type === 'chunk' && each.facadeModuleId === script);
    if (!file) throw new Error(`The build has no file for "${script}", which ${filename} runs early.`);
    const attrs = { type: 'module', async: true, crossorigin: true, src: `/${file.fileName}` };
    return [{ tag: 'script', attrs, injectTo: 'head-prepend' }];
  },
};

/** One HTML file a route: `dock.html` is served as `/dock`. */
export default defineConfig({
  root: pagesFolder,
  // The policy comes last, so that it stands before the scripts.
  plugins: [react(), runEarlyScripts, preloadFont, declareContentSecurityPolicy],
  worker: { format: 'es' },
  define: { 'import.meta.env.VITE_APP_VERSION': JSON.stringify(manifest.version) },
  build: {
    outDir: path.resolve(import.meta.dirname, 'dist/application/out'),
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: [
        ...readdirSync(pagesFolder)
          .filter((name) => name.endsWith('.html'))
          .map((name) => path.join(pagesFolder, name)),
        ...Object.values(earlyScripts),
      ],
      // Cannot be had with joined files that import each other, and would only warn about that.
      experimental: { chunkOptimization: { avoidRedundantChunkLoads: false } },
      output: {
        // Joined files can import each other, and a module would then run before one that it needs.
        strictExecutionOrder: true,
        codeSplitting: {
          // A page waits for each of its files, so what several pages share is one file.
          groups: [
            // With all that it imports: the large files would hold it up.
            { name: 'early', test: /early-script/, priority: 1 },
            { name: 'shared', tags: ['$initial'], minShareCount: 3 },
          ],
        },
      },
    },
  },
});
