import { readFileSync, writeFileSync } from 'node:fs';
import { Transformer } from '@napi-rs/image';
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

/** Ends well also when it answers an error: its caller would else show the one that the system reports. */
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
