import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { CompressionType, ResizeFit, Transformer } from '@napi-rs/image';
import { projectFolder } from '../project-folder';
import { runProgram } from './run-program';
import { pixelsPerPoint, toScreenPixels } from './screen-geometry';
import { readSettings } from './settings';
import { readSystemState, systemFolder } from './system-state';

const iconsPicture = path.join(projectFolder(), 'stand-ins/tools/desktop-icons.png');
const ICONS_WIDTH = 104;
/** Below the menu bar. */
const ICONS_TOP = 36;
const ICONS_RIGHT = 8;

/** The wallpaper and, unless the Finder's settings hide them, the icons on it. */
export function paintDesktop(): void {
  const folder = systemFolder();
  const system = readSystemState();
  if (!system.wallpaperPath) return;
  const { width, height } = system.screen;
  const picture = new Transformer(readFileSync(system.wallpaperPath)).resize({ width, height, fit: ResizeFit.Cover });
  const [mainDisplay] = system.displays;
  if (mainDisplay && readSettings(folder, 'com.apple.finder').CreateDesktop !== 'false') {
    const { x, y, width: displayWidth } = mainDisplay.bounds;
    const place = { x: x + displayWidth - ICONS_RIGHT - ICONS_WIDTH, y: y + ICONS_TOP, width: ICONS_WIDTH, height: 1 };
    const { x: left, y: top } = toScreenPixels(system, place);
    const icons = new Transformer(readFileSync(iconsPicture)).resize(Math.round(ICONS_WIDTH * pixelsPerPoint(system)));
    picture.overlay(icons.pngSync(), left, top);
  }
  const file = path.join(folder, 'desktop.png');
  writeFileSync(file, picture.pngSync({ compressionType: CompressionType.Fast }));
  runProgram('hsetroot', ['-full', file]);
}
