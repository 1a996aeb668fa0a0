/*
 * Records addresses to open and files to reveal in the desktop's shared state, each time as a new
 * array; text that is no URL is refused before any change.
 */
import type { Shell } from 'electron';
import { desktop } from '../desktop-state';
import { mapHost } from '../mapped-hosts';

export const shell = {
  async openExternal(url: string): Promise<void> {
    if (!URL.canParse(url)) throw new Error('Invalid URL');
    desktop.change('openedAddresses', [...desktop.state.openedAddresses, mapHost(url)]);
  },
  showItemInFolder(fullPath: string): void {
    desktop.change('revealedFiles', [...desktop.state.revealedFiles, fullPath]);
  },
} satisfies Pick<Shell, 'openExternal' | 'showItemInFolder'>;
