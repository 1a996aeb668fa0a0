// Writes the licence notices for all software in the application: its packages and the web engine.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
const LICENCE_FILE = /^(licen[cs]e|copying|notice)/i;

/** Development packages that are nevertheless part of the product. */
const SHIPPED_TOOLS = ['node_modules/electron', 'node_modules/inter-ui'];

/** Files with the licences of the web engine: Electron's, or else those of the installed browser. */
const WEB_ENGINE_LICENCES = [
  path.join(root, 'node_modules/electron/dist/LICENSES.chromium.html'),
  '/usr/share/doc/chromium/copyright',
];

const readJson = (filePath) => JSON.parse(readFileSync(filePath, 'utf8'));

function readPackage(folder) {
  const { name, version, description, license, homepage } = readJson(path.join(folder, 'package.json'));
  const licences = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && LICENCE_FILE.test(entry.name))
    .map((entry) => readFileSync(path.join(folder, entry.name), 'utf8').trim());
  return { title: `${name} ${version}`, description, license, homepage, licences };
}

function shippedPackages() {
  const { packages } = readJson(path.join(root, 'package-lock.json'));
  return (
    Object.entries(packages)
      .filter(([folder, { dev }]) => folder && (!dev || SHIPPED_TOOLS.includes(folder)))
      .map(([folder]) => path.join(root, folder))
      // Leaves out packages for other systems, which the lock file contains but which aren't installed.
      .filter((folder) => existsSync(folder))
      .map(readPackage)
  );
}

/** Formats a notice for the settings' view of licences. */
function notice({ title, description, license, homepage }) {
  const isOneLicence = /^[\w.-]+$/.test(license ?? '');
  const paragraphs = [
    `## ${title}`,
    description,
    homepage && `Source: ${homepage}`,
    license && `License: ${license}`,
    isOneLicence && `License text: https://spdx.org/licenses/${license}.html`,
  ];
  return paragraphs.filter(Boolean).join('\n\n');
}

const NOTICES_INTRODUCTION = `# Third-party notices

Lumarek contains the following software. The copyright notices and full licences are in THIRD_PARTY_LICENSES.txt.`;

const licenceTexts = ({ title, licences }) => [`==== ${title} ====`, ...licences].join('\n\n');

const escapeHtml = (text) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

function webEngineNotices(source) {
  const text = readFileSync(source, 'utf8');
  if (source.endsWith('.html')) return text;
  return `<!doctype html>\n<meta charset="utf-8">\n<title>Chromium licences</title>\n<pre>${escapeHtml(text)}</pre>\n`;
}

export function writeLegalNotices(folder) {
  mkdirSync(folder, { recursive: true });
  const packages = shippedPackages();
  const write = (name, sections) => writeFileSync(path.join(folder, name), `${sections.join('\n\n')}\n`);
  write('THIRD_PARTY_NOTICES.md', [NOTICES_INTRODUCTION, ...packages.map(notice)]);
  write('THIRD_PARTY_LICENSES.txt', packages.map(licenceTexts));

  const webEngineLicences = WEB_ENGINE_LICENCES.find(existsSync);
  if (webEngineLicences)
    writeFileSync(path.join(folder, 'LICENSES.chromium.html'), webEngineNotices(webEngineLicences));
  else console.warn(`The web engine's licences are missing. Expected one of: ${WEB_ENGINE_LICENCES.join(', ')}`);
}
