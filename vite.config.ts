import { readdirSync } from 'node:fs';
import path from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const pagesFolder = path.resolve(import.meta.dirname, 'src/pages');

/** One HTML file a route: `dock.html` is served as `/dock`. */
export default defineConfig({
  root: pagesFolder,
  plugins: [react()],
  worker: { format: 'es' },
  build: {
    outDir: path.resolve(import.meta.dirname, 'dist/application/out'),
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: readdirSync(pagesFolder)
        .filter((name) => name.endsWith('.html'))
        .map((name) => path.join(pagesFolder, name)),
    },
  },
});
