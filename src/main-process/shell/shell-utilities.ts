/** Handles small requests of pages, for instance for legal documents. */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { app, clipboard, shell } from 'electron';
import { registerIpc } from './ipc/register-ipc';

const MAX_CLIPBOARD_CHARACTERS = 4 * 1024 * 1024;

function writeClipboardText(text: unknown): void {
  if (typeof text !== 'string' || text.length > MAX_CLIPBOARD_CHARACTERS) throw new Error('Invalid clipboard text.');
  clipboard.writeText(text);
}

async function openExternalLink(link: unknown): Promise<void> {
  if (typeof link !== 'string') throw new Error('External link must be a string.');
  const url = new URL(link);
  if (url.protocol !== 'https:') throw new Error('Only HTTPS external links are allowed.');
  await shell.openExternal(url.href);
}

/**
 * Returns the path of a legal document. The build writes them beside the main process's folder; a package has them in
 * its resources.
 */
const getLegalResourcePath = (name: string) =>
  app.isPackaged
    ? path.join(process.resourcesPath, 'licenses', name)
    : path.join(import.meta.dirname, '..', 'legal', name);

const readLegalResource = (name: string) => readFile(getLegalResourcePath(name), 'utf8');

export function registerShellUtilityHandlers(): void {
  registerIpc('clipboard:write-text', (_event, text) => writeClipboardText(text));
  registerIpc('legal:open-external-link', (_event, link) => openExternalLink(link));
  registerIpc('app:get-version', () => app.getVersion());
  registerIpc('legal:get-third-party-notices', () => readLegalResource('THIRD_PARTY_NOTICES.md'));
  registerIpc('legal:get-web-engine-notices', () => readLegalResource('LICENSES.chromium.html'));
}
