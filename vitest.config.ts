import path from 'node:path';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { getBrowserOptions } from './e2e/support/browser/browser-options';

const electronDouble = path.resolve(import.meta.dirname, 'src/main-process/testing/electron-double.ts');

/** A busy machine is slow, not broken. CI runs once, on a machine that others share. */
const patience = {
  testTimeout: 180_000,
  // A hook that imports a module waits for its first transform, behind those of all other test files.
  hookTimeout: 180_000,
  expect: { poll: { timeout: 60_000 } },
  retry: process.env.CI ? 1 : 0,
};

/** Plain tests run in Node.js; `*.browser.test.ts(x)` run in the installed Chromium. */
export default defineConfig({
  test: {
    reporters: ['default', './scripts/flaky-reporter.mjs'],
    // Time limit for the first page, which waits until the packages of a new clone are bundled. No retry follows it.
    browser: { connectTimeout: 600_000 },
    projects: [
      {
        resolve: { alias: [{ find: /^electron(\/main)?$/, replacement: electronDouble }] },
        test: {
          name: 'node',
          environment: 'node',
          globalSetup: 'scripts/test-folder.mjs',
          setupFiles: ['scripts/patient-waiting.mjs'],
          // Programs that the tests start would warn about a locale that isn't installed, and some tests read warnings.
          env: { LC_ALL: 'C.UTF-8' },
          ...patience,
          include: ['{src,stand-ins,e2e,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
        },
      },
      {
        plugins: [react()],
        publicDir: path.resolve(import.meta.dirname, 'src/pages/public'),
        // Prepared for all tests at once: a package found in the middle of a run would reload the page under a test.
        optimizeDeps: {
          entries: ['src/{page-services,export-engine}/**/*.ts', 'src/{ui-kit,pages}/**/*.tsx'],
          include: ['@base-ui/react/*'],
        },
        test: {
          name: 'browser',
          ...patience,
          include: ['src/**/*.browser.test.{ts,tsx}'],
          setupFiles: ['src/ui-kit/base.css', 'scripts/patient-waiting.mjs'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: getBrowserOptions() }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
