import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { AccountRecords } from './accounts';
import buildSettings from './build-settings.json';
import { type HostedBackend, startHostedBackend } from './hosted-backend';

/** Every service on the network that the application knows, on this machine. */
export interface Cloud {
  readonly backend: HostedBackend;
  /** The settings that point an application at these services. */
  readonly environment: Record<string, string>;
  close(): Promise<void>;
}

export interface CloudOptions {
  /** Keeps the accounts from one start to the next; without it they end with the process. */
  dataFolder?: string;
}

/** The pages are built for one address of the backend. Each run's browser leads it to the backend of that run. */
const builtInHost = new URL(buildSettings.VITE_SUPABASE_URL).host;

/** One JSON document, always whole on disk. */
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
  const backend = await startHostedBackend(document ? { records: document.read(), save: document.write } : {});
  return {
    backend,
    environment: {
      SUPABASE_URL: backend.origin,
      SUPABASE_PUBLISHABLE_KEY: backend.publishableKey,
      LUMAREK_BROWSER_HOSTS: `MAP ${builtInHost} ${new URL(backend.origin).host}`,
    },
    close: () => backend.close(),
  };
}
