import { existsSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { Shell } from 'electron';
import { desktop } from '../desktop-state';

export const shell = {
  async openExternal(url: string): Promise<void> {
    if (!URL.canParse(url)) throw new Error('Invalid URL');
    desktop.change('openedAddresses', [...desktop.state.openedAddresses, url]);
  },
  showItemInFolder(fullPath: string): void {
    desktop.change('revealedFiles', [...desktop.state.revealedFiles, fullPath]);
  },
  async openPath(file: string): Promise<string> {
    if (!existsSync(file)) return 'Failed to open path';
    shell.showItemInFolder(file);
    return '';
  },
  /** Into the Trash of this system's desktop; it stays on the same disk. */
  async trashItem(file: string): Promise<void> {
    const folder = path.join(os.homedir(), '.local/share/Trash/files');
    await mkdir(folder, { recursive: true });
    const { name, ext } = path.parse(file);
    let target = path.join(folder, name + ext);
    for (let copy = 2; existsSync(target); copy += 1) target = path.join(folder, `${name} ${copy}${ext}`);
    await rename(file, target);
  },
  beep(): void {},
} satisfies Pick<Shell, 'openExternal' | 'showItemInFolder' | 'openPath' | 'trashItem' | 'beep'>;
