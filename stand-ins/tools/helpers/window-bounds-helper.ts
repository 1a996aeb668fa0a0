import { existsSync, readFileSync, readlinkSync, watch } from 'node:fs';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { ResizeFit, Transformer } from '@napi-rs/image';
import type { Rectangle } from '../../desktop/desktop-records';
import { endWithInput } from '../end-with-input';
import { runCommand } from '../run-program';
import { toGlobalPoints } from '../screen-geometry';
import { listWindows, type ScreenWindow, startScreenProgram } from '../screen-program';
import { readSystemState, stateFile, systemFolder } from '../system-state';

const ICON_SIZE = 64;
/** Margin of the white tile behind icons. macOS draws one, too, since many icons are dark and transparent. */
const ICON_MARGIN = 8;
const ICON_FOLDERS = ['64x64', '128x128', '48x48'].map((size) => `/usr/share/icons/hicolor/${size}/apps`);

const print = (value: unknown) => process.stdout.write(`${JSON.stringify(value)}\n`);

/** Returns the path of the program that owns a window, in place of the path of a macOS application. */
function findProgram({ processId }: ScreenWindow): string | undefined {
  try {
    return readlinkSync(`/proc/${processId}/exe`);
  } catch {
    return undefined;
  }
}

/** Returns the application's icon from the system, or else the window's own one, which is often small. */
function makeIcon({ owner, icon }: ScreenWindow): string | undefined {
  const file = ICON_FOLDERS.map((folder) => path.join(folder, `${owner.toLowerCase()}.png`)).find(existsSync);
  if (!file && !icon) return undefined;
  const image = file
    ? new Transformer(readFileSync(file))
    : Transformer.fromRgbaPixels(
        Buffer.from(icon!.argb.replace(/(..)(......)/g, '$2$1'), 'hex'),
        icon!.width,
        icon!.height,
      );
  const length = ICON_SIZE - 2 * ICON_MARGIN;
  const drawing = image.resize({ width: length, height: length, fit: ResizeFit.Fill }).pngSync();
  const tile = Transformer.fromRgbaPixels(Buffer.alloc(4 * ICON_SIZE ** 2, 0xff), ICON_SIZE, ICON_SIZE);
  const png = tile.overlay(drawing, ICON_MARGIN, ICON_MARGIN).pngSync();
  return `data:image/png;base64,${png.toString('base64')}`;
}

function describeWindows(withIcons: boolean) {
  const system = readSystemState();
  return listWindows(withIcons).map((window) => ({
    id: window.id,
    name: window.name,
    owner: window.owner,
    ...toGlobalPoints(system, window),
    bundlePath: findProgram(window),
    appIcon: withIcons ? makeIcon(window) : undefined,
  }));
}

function watchWindow(id: string): void {
  const system = readSystemState();
  const program = startScreenProgram(['watch-window', id], ['pipe', 'pipe', 'inherit']);
  createInterface({ input: program.stdout! }).on('line', (line) => {
    const bounds: Rectangle | null = JSON.parse(line);
    print(bounds && toGlobalPoints(system, bounds));
  });
}

function watchDock(): void {
  let last: string | null = null;
  const report = () => {
    const { systemDock } = readSystemState();
    const next = JSON.stringify(systemDock);
    if (next !== last) print(systemDock);
    last = next;
  };
  // Watches the folder instead of the state's file, because each change replaces that file.
  watch(systemFolder(), (_event, name) => name === path.basename(stateFile()) && report());
  report();
}

await runCommand(([option, id]) => {
  if (option === undefined || option === '--icons') return describeWindows(option !== undefined);
  endWithInput();
  if (option === '--watch' && id) return watchWindow(id);
  if (option === '--watch-dock') return watchDock();
  throw new Error('usage: lumarek-window-bounds-helper [--icons | --watch WINDOW_ID | --watch-dock]');
});
