/*
 * Imports the render model's modules where `document` is undefined, so top-level code that needs
 * it fails here.
 */
import { expect, test } from 'vitest';

declare global {
  interface ImportMeta {
    glob(patterns: string[]): Record<string, () => Promise<unknown>>;
  }
}

test('every module of the render model loads without a page', async () => {
  expect(typeof document).toBe('undefined');
  const modules = import.meta.glob(['./*/*.ts', '!**/*.{test,worker}.ts', '!./{bench,gallery,testing}/*']);
  const loaded = await Promise.all(Object.values(modules).map((load) => load()));
  // Without this, patterns that match nothing would pass.
  expect(loaded).not.toEqual([]);
});
