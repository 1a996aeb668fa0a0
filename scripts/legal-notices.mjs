// Writes the two documents that name other people's work in the application: the packages that it contains, and the
// web engine that shows its pages.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
const LICENCE_FILE = /^(licen[cs]e|copying|notice)/i;

/** Part of the product although only the development needs their packages. */
const SHIPPED_TOOLS = ['node_modules/electron', 'node_modules/inter-ui'];

/** Where the web engine's licences lie: with the runtime, else with the browser that takes its place. */
const WEB_ENGINE_LICENCES = [
  path.join(root, 'node_modules/electron/dist/LICENSES.chromium.html'),
  '/usr/share/doc/chromium/copyright',
];

const readJson = (filePath) => JSON.parse(readFileSync(filePath, 'utf8'));

function describePackage(folder) {
  const { name, version, license, homepage } = readJson(path.join(folder, 'package.json'));
  const licences = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && LICENCE_FILE.test(entry.name))
    .map((entry) => `\`\`\`\`text\n${readFileSync(path.join(folder, entry.name), 'utf8').trim()}\n\`\`\`\`\n`);
  const facts = [`Licence: ${license ?? 'see below'}`, homepage].filter(Boolean).join(' · ');
  return `## ${name} ${version}\n\n${facts}\n\n${licences.join('\n')}`;
}

function thirdPartyNotices() {
  const { packages } = readJson(path.join(root, 'package-lock.json'));
  const shipped = Object.entries(packages)
    .filter(([folder, { dev }]) => folder && (!dev || SHIPPED_TOOLS.includes(folder)))
    .map(([folder]) => path.join(root, folder))
    // Packages for other systems are in the lock file but not installed.
    .filter((folder) => existsSync(folder));
  const introduction = '# Third-party notices\n\nLumarek contains the following software.\n';
  return [introduction, ...shipped.map(describePackage)].join('\n');
}

const escapeHtml = (text) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

function webEngineNotices(source) {
  const text = readFileSync(source, 'utf8');
  if (source.endsWith('.html')) return text;
  return `<!doctype html>\n<meta charset="utf-8">\n<title>Chromium licences</title>\n<pre>${escapeHtml(text)}</pre>\n`;
}

export function writeLegalNotices(folder) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, 'THIRD_PARTY_NOTICES.md'), thirdPartyNotices());

  const webEngineLicences = WEB_ENGINE_LICENCES.find(existsSync);
  if (webEngineLicences)
    writeFileSync(path.join(folder, 'LICENSES.chromium.html'), webEngineNotices(webEngineLicences));
  else console.warn(`The web engine's licences are missing. Expected one of: ${WEB_ENGINE_LICENCES.join(', ')}`);
}
