/*
 * Rewrites the argument list and then defines Electron's fields on the global `process`, so code
 * that reads them before this call sees Node's own values.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { processMemoryInfo, systemMemoryInfo } from './main/process-metrics';
import type { RunOptions } from './run-options';

/** The Electron version of the type declarations that the application is checked against. */
function runtimeVersion(): string {
  try {
    const file = createRequire(import.meta.url).resolve('electron/package.json');
    return (JSON.parse(readFileSync(file, 'utf8')) as { version: string }).version;
  } catch {
    return '0.0.0';
  }
}

const MACOS_VERSION = '15.1.0';

/** Adds Electron's properties to `process`. */
export function describeProcess(applicationFolder: string, options: RunOptions): void {
  const { isPackaged, applicationArguments } = options;
  // An unpackaged run has the folder as its second entry, so its own arguments start at index 2;
  // in a packaged run they start at index 1.
  process.argv = [process.execPath, ...(isPackaged ? [] : [applicationFolder]), ...applicationArguments];
  const fields = {
    versions: { ...process.versions, electron: runtimeVersion(), chrome: '', standIn: '1' },
    type: 'browser',
    resourcesPath: process.env.LUMAREK_RESOURCES ?? applicationFolder,
    ...(!isPackaged && { defaultApp: true }),
    getProcessMemoryInfo: async () => processMemoryInfo(),
    getSystemMemoryInfo: systemMemoryInfo,
    getSystemVersion: () => MACOS_VERSION,
  };
  for (const [name, value] of Object.entries(fields)) {
    // Defines the property instead of assigning it, because Node's `process.versions` is read-only
    // and an assignment would throw in a module.
    Object.defineProperty(process, name, { value, writable: true, enumerable: true, configurable: true });
  }
}
