/** State of one run of the stand-in for Electron. Set before the application is loaded. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser } from './chromium/browser';
import type { PageServer } from './page-server/page-server';

interface ApplicationPackage {
  name?: string;
  productName?: string;
  version?: string;
  main?: string;
}

interface Runtime {
  browser: Browser;
  pages: PageServer;
  /** Folder of the application that is run. */
  applicationFolder: string;
  applicationPackage: ApplicationPackage;
  isPackaged: boolean;
  isOpenedAtLogin: boolean;
  /** Arguments that start the stand-in for Electron again: its script and its options. */
  runtimeArguments: string[];
  lifeline: number | null;
  /**
   * Script that the stand-in for Electron runs in each page, as the text of a module that exports `startPage` and
   * `translateAddresses`.
   */
  pageScript: string;
}

let current: Runtime | null = null;

export function setRuntime(started: Runtime): void {
  current = started;
}

export function runtime(): Runtime {
  if (!current)
    throw new Error('Start the application with the desktop runtime: "electron" works in no other process.');
  return current;
}

export function readApplicationPackage(folder: string): ApplicationPackage {
  const file = path.join(folder, 'package.json');
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as ApplicationPackage;
  } catch (error) {
    throw new Error(`"${folder}" holds no application: ${(error as Error).message}`);
  }
}
