import { readFileSync, writeFileSync } from 'node:fs';
import { Transformer } from '@napi-rs/image';
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

/**
 * Saves the desktop's wallpaper as a PNG file. An error is printed as the result, with exit status 0: after another
 * status, the caller would show the system's message instead.
 */
await runCommand(([outputPath]) => {
  try {
    if (!outputPath) throw new Error('No file for the wallpaper is named.');
    const { wallpaperPath } = readSystemState();
    if (!wallpaperPath) throw new Error('The desktop has no wallpaper.');
    writeFileSync(outputPath, new Transformer(readFileSync(wallpaperPath)).pngSync());
    return { path: outputPath };
  } catch (error) {
    return { error: (error as Error).message };
  }
});
