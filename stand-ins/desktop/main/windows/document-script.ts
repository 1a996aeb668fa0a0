/*
 * Builds the scripts that pages run before their own: one that starts a document with its settings
 * and preload script, and a smaller one that only translates addresses. Both put the runtime's
 * page script into a function with its own `module` and then call one of its exports.
 */
import { readFileSync } from 'node:fs';
import type { PageSettings } from '../../bridge/messages';
import { runtime } from '../../runtime';
import { registeredSchemeNames } from '../protocol';

const asModule = (body: string) =>
  `(() => { const module = { exports: {} }, exports = module.exports;\n${runtime().pageScript}\n${body}\n})()`;

function readBridgeScript(file: string | undefined): string | null {
  if (!file) return null;
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    // An unreadable file is treated like a missing one, so the page still starts, without a
    // bridge.
    console.error(`Unable to load preload script: ${file}`, error);
    return null;
  }
}

function addressSettings(): Pick<PageSettings, 'resourceBases'> {
  const bases = registeredSchemeNames().map((scheme) => [scheme, runtime().pages.resourceBaseOf(scheme)]);
  return { resourceBases: Object.fromEntries(bases) };
}

/** Builds the script that runs in each document before the document's own scripts. */
export function documentScript(socketUrl: string, bridgeFile: string | undefined): string {
  const settings: PageSettings = {
    ...addressSettings(),
    socketUrl,
    platform: process.env.LUMAREK_PLATFORM ?? process.platform,
    versions: {
      electron: process.versions.electron ?? '',
      chrome: process.versions.chrome ?? '',
      node: process.versions.node,
    },
    isFocused: false,
  };
  const bridge = readBridgeScript(bridgeFile);
  // The line breaks around the text keep a line comment at the end of the file from swallowing the
  // closing brace.
  const script = bridge === null ? 'null' : `function (require, module, exports, process) {\n${bridge}\n}`;
  return asModule(`module.exports.startPage(${JSON.stringify(settings)}, ${script});`);
}

export const workerScript = () => asModule(`module.exports.translateAddresses(${JSON.stringify(addressSettings())});`);
