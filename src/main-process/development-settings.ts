import { readFileSync } from 'node:fs';
import path from 'node:path';
import { appState } from './app-state';

const settingLine = /^\s*([A-Z0-9_]+)\s*=\s*(.*)$/;
const quotedValue = /^(["'])(.*)\1$/;

/**
 * The settings in `.env.local` of the working folder. Development builds only: an installed application would obey
 * whatever folder it was started in.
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
