import { createHash } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { CompressionType, ResizeFit, Transformer } from '@napi-rs/image';
import { projectFolder } from '../project-folder';
import { runProgram } from './run-program';
import { pixelsPerPoint, toScreenPixels } from './screen-geometry';
import { readSettings } from './settings';
import { readSystemState, type SystemState, systemFolder } from './system-state';

const iconsPicture = path.join(projectFolder(), 'stand-ins/tools/desktop-icons.png');
const ICONS_WIDTH = 104;
/** Distance of the first desktop icon from the top of the screen; the menu bar is above it. */
const ICONS_TOP = 36;
const ICONS_RIGHT = 8;

/** Returns the icons' positions in pixels of the screen, or null if the Finder's settings hide them. */
function placeIcons(system: SystemState) {
  const [mainDisplay] = system.displays;
  if (!mainDisplay || readSettings(systemFolder(), 'com.apple.finder').CreateDesktop === 'false') return null;
  const { x, y, width } = mainDisplay.bounds;
  const place = { x: x + width - ICONS_RIGHT - ICONS_WIDTH, y: y + ICONS_TOP, width: ICONS_WIDTH, height: 1 };
  return { ...toScreenPixels(system, place), width: Math.round(ICONS_WIDTH * pixelsPerPoint(system)) };
}

/**
 * Draws the wallpaper with the icons. Each version is drawn once and cached, because an application that quits waits
 * only briefly for it.
 */
export function paintDesktop(): void {
  const system = readSystemState();
  if (!system.wallpaperPath) return;
  const [wallpaper, icons, place] = [
    readFileSync(system.wallpaperPath),
    readFileSync(iconsPicture),
    placeIcons(system),
  ];
  const look = createHash('sha1')
    .update(wallpaper)
    .update(icons)
    .update(JSON.stringify([system.screen, place]));
  const file = path.join(systemFolder(), `desktop-${look.digest('hex')}.png`);
  if (!existsSync(file)) {
    const picture = new Transformer(wallpaper).resize({ ...system.screen, fit: ResizeFit.Cover });
    if (place) picture.overlay(new Transformer(icons).resize(place.width).pngSync(), place.x, place.y);
    const staged = `${file}.${process.pid}`;
    writeFileSync(staged, picture.pngSync({ compressionType: CompressionType.Fast }));
    renameSync(staged, file);
  }
  runProgram('hsetroot', ['-full', file]);
}
