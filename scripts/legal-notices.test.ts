/*
 * Writes the notices for the packages that are really installed into a temporary folder, and
 * checks both text files with react, electron and vitest as samples. It therefore needs a complete
 * node_modules.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeLegalNotices } from './legal-notices.mjs';

test('the notices give the licence text of what ships, and leave out the tools of the development', () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeLegalNotices(folder);
  const notices = readFileSync(path.join(folder, 'THIRD_PARTY_NOTICES.md'), 'utf8');
  // Follows the order in which a notice joins its paragraphs: title, description, source, licence.
  expect(notices).toMatch(/^## react \d.*\n\n.+\n\nSource: https:.+\n\nLicense: MIT\n/m);
  const licences = readFileSync(path.join(folder, 'THIRD_PARTY_LICENSES.txt'), 'utf8');
  expect(licences).toMatch(/^==== react \d.*\n\nMIT License\n\nCopyright \(c\) Meta/m);
  // Electron gets in through SHIPPED_TOOLS, the exception for development packages.
  expect(notices).toMatch(/^## electron \d/m);
  expect(notices).not.toMatch(/^## vitest /m);
});
