/** Settings of macOS and its programs, which the tool "defaults" reads and writes. Each domain has its own file. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

type SettingsRecord = Record<string, unknown>;

function settingsFile(systemFolder: string, domain: string): string {
  if (!/^[\w.-]+$/.test(domain)) throw new Error(`"${domain}" is no domain of settings.`);
  return path.join(systemFolder, 'settings', `${domain}.json`);
}

export function readSettings(systemFolder: string, domain: string): SettingsRecord {
  const file = settingsFile(systemFolder, domain);
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
}

export function writeSetting(systemFolder: string, domain: string, key: string, value: unknown): void {
  const settings = { ...readSettings(systemFolder, domain), [key]: value };
  writeFileSync(settingsFile(systemFolder, domain), JSON.stringify(settings));
}
