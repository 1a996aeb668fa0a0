import { readFileSync } from 'node:fs';
import path from 'node:path';
import { appState } from './app-state';

const settingLine = /^\s*([A-Z0-9_]+)\s*=\s*(.*)$/;
const quotedValue = /^(["'])(.*)\1$/;

/**
 * Reads `.env.local` in the working folder, in development builds only. An installed application could be started in
 * any folder and must not trust its files.
 */
export function readDevelopmentSettings(): Record<string, string> {
  if (!appState.isDev) return {};
  let text: string;
  try {
    text = readFileSync(path.resolve('.env.local'), 'utf8');
  } catch {
    return {};
  }
  const settings: Record<string, string> = {};
  for (const line of text.split(/\r?\n/)) {
    const [, name, value] = settingLine.exec(line) ?? [];
    if (name !== undefined && value !== undefined) settings[name] = quotedValue.exec(value)?.[2] ?? value;
  }
  return settings;
}
