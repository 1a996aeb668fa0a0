import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import * as plist from 'plist';

/**
 * Marks the position of the fuses in the runtime's program. Their version, their number and one digit for each follow.
 */
const FUSE_MARK = 'dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x08';
const DEFAULT_FUSES = '10110001';
const FRAMEWORK = 'Frameworks/Electron Framework.framework/Electron Framework';

function write(file: string, content: string): void {
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, content);
}

function writeBundle(folder: string, name: string): string {
  const contents = path.join(folder, `${name}.app/Contents`);
  write(path.join(contents, 'Info.plist'), plist.build({ CFBundleExecutable: name }));
  write(path.join(contents, 'MacOS', name), '');
  return contents;
}

/** Creates the files of the macOS runtime that packaging changes, without any programs. */
export function writeRuntimeSkeleton(folder: string): void {
  const contents = writeBundle(folder, 'Electron');
  writeBundle(path.join(contents, 'Frameworks'), 'Electron Helper');
  write(path.join(contents, FRAMEWORK), FUSE_MARK + DEFAULT_FUSES);
  mkdirSync(path.join(contents, 'Resources'));
}

export const readFuses = (contents: string): string =>
  readFileSync(path.join(contents, FRAMEWORK), 'latin1').slice(FUSE_MARK.length);
