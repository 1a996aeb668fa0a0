import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { AccountRecords } from './accounts';
import buildSettings from './build-settings.json';
import { type HostedBackend, startHostedBackend } from './hosted-backend';
import { type ModelHost, startModelHost } from './model-host';
import type { ShareRecords } from './share-service/share-records';
import { type ShareService, startShareService } from './share-service/share-service';

/** Local replacements for every network service that the application calls. */
export interface Cloud {
  readonly backend: HostedBackend;
  readonly modelHost: ModelHost;
  readonly shareService: ShareService;
  /** Environment variables that point an application at these services. */
  readonly environment: Record<string, string>;
  close(): Promise<void>;
}

interface CloudOptions {
  /** Folder that keeps accounts and shares between starts. Without it, they end with the process. */
  dataFolder?: string;
}

/** The fixed backend address that the pages are built with. The simulated desktop redirects it to the local backend. */
const builtIn = new URL(buildSettings.VITE_SUPABASE_URL);

/** Reads and writes one JSON document. Writes are atomic. */
function documentIn<Content>(folder: string, name: string) {
  const filePath = path.join(folder, name);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return {
    read: () => (existsSync(filePath) ? (JSON.parse(readFileSync(filePath, 'utf8')) as Content) : undefined),
    write: (content: Content) => {
      writeFileSync(`${filePath}.new`, JSON.stringify(content), { mode: 0o600 });
      renameSync(`${filePath}.new`, filePath);
    },
  };
}

export async function startCloud({ dataFolder }: CloudOptions = {}): Promise<Cloud> {
  const document = dataFolder === undefined ? null : documentIn<AccountRecords>(dataFolder, 'accounts.json');
  const backend = await startHostedBackend(
    document ? { preferredPort: Number(builtIn.port), records: document.read(), save: document.write } : {},
  );
  const modelHost = await startModelHost();
  const shares = dataFolder === undefined ? null : documentIn<ShareRecords>(dataFolder, 'shares.json');
  const objectsFolder = dataFolder
    ? path.join(dataFolder, 'shares')
    : mkdtempSync(path.join(os.tmpdir(), 'lumarek-shares-'));
  const shareService = await startShareService(backend, {
    objectsFolder,
    // Uses the same port at each start, because earlier links contain it.
    ...(shares && { preferredPort: Number(builtIn.port) + 1, records: shares.read(), save: shares.write }),
  });
  return {
    backend,
    shareService,
    modelHost,
    environment: {
      SUPABASE_URL: builtIn.origin,
      LUMAREK_UPDATE_URL: builtIn.origin,
      LUMAREK_SHARE_SERVICE_URL: shareService.origin,
      LUMAREK_AUTH_CALLBACK_PORT: '0',
      LUMAREK_MAILBOX_URL: `${backend.origin}/mailbox`,
      SUPABASE_PUBLISHABLE_KEY: backend.publishableKey,
      LUMAREK_SPEECH_MODEL: JSON.stringify(modelHost.archive),
      LUMAREK_BROWSER_HOSTS: `MAP ${builtIn.host} ${new URL(backend.origin).host}`,
    },
    async close() {
      await Promise.all([backend.close(), shareService.close(), modelHost.close()]);
      if (dataFolder === undefined) await rm(objectsFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
