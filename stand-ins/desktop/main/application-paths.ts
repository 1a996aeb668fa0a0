/*
 * Turns path names such as 'userData' or 'logs' into folders, where a folder given to set wins
 * over the usual one. Some usual folders are built from others by calling get again, so setting
 * 'appData' also moves 'userData', 'sessionData', 'logs' and 'crashDumps', unless one of these was
 * set itself.
 */
import { existsSync, mkdirSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

/** Names of the usual folders in a person's home folder. */
const HOME_FOLDERS: Record<string, string> = {
  desktop: 'Desktop',
  documents: 'Documents',
  downloads: 'Downloads',
  music: 'Music',
  pictures: 'Pictures',
  videos: 'Videos',
};

export class ApplicationPaths {
  private readonly chosen = new Map<string, string>();

  constructor(private readonly name: string) {}

  get(kind: string): string {
    const folder = this.chosen.get(kind) ?? this.usual(kind);
    // These folders exist once get returns. For others, such as 'userData', the caller gets a path
    // that may not exist yet.
    if (kind in HOME_FOLDERS || kind === 'logs' || kind === 'crashDumps') mkdirSync(folder, { recursive: true });
    return folder;
  }

  set(kind: string, folder: string): void {
    if (!path.isAbsolute(folder)) throw new Error('Path must be absolute');
    // Called only for its error: an unknown kind throws here, before anything is stored.
    this.usual(kind);
    if (!existsSync(folder)) throw new Error('Failed to set path');
    this.chosen.set(kind, folder);
  }

  private usual(kind: string): string {
    const homeFolder = HOME_FOLDERS[kind];
    if (homeFolder) return path.join(os.homedir(), homeFolder);
    switch (kind) {
      case 'home':
        return os.homedir();
      case 'appData':
        return process.env.XDG_CONFIG_HOME || path.join(os.homedir(), '.config');
      case 'userData':
        return path.join(this.get('appData'), this.name);
      case 'sessionData':
        return this.get('userData');
      case 'logs':
        return path.join(this.get('userData'), 'logs');
      case 'crashDumps':
        return path.join(this.get('userData'), 'Crashpad');
      case 'temp':
        return os.tmpdir();
      case 'exe':
      case 'module':
        return process.execPath;
      default:
        throw new Error(`Failed to get '${kind}' path`);
    }
  }
}
