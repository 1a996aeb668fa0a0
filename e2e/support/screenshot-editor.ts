import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import type { Point, Rectangle } from '../../src/contracts/base/geometry';
import type { CaptureManifest } from '../../src/contracts/project/capture-manifest';
import type { Modifiers } from '../../stand-ins/desktop/desktop-records';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek, Machine } from './machine';

/** A position in fractions of the canvas. */
export type Place = readonly [x: number, y: number];

const AT_REST = `(async () => {
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
})()`;

/** Controls a screenshot editor and uses the mouse on its canvas. */
export class ScreenshotEditor {
  constructor(
    private readonly lumarek: Lumarek,
    readonly window: RemoteWindow,
  ) {}

  /** Returns the newest editor once it shows its screenshot. */
  static async find(lumarek: Lumarek): Promise<ScreenshotEditor> {
    const window = await lumarek.window('/capture-editor');
    await window.waitUntilShown();
    const isLoaded = () => window.evaluate(`document.querySelector('img[alt="Screenshot"]')?.naturalWidth > 0`);
    await until('the screenshot to be shown', async () => (await isLoaded()) || undefined);
    return new ScreenshotEditor(lumarek, window);
  }

  /** Takes a screenshot of an area, or else of the display, and clicks "Edit" in its preview. */
  static async take(lumarek: Lumarek, rect?: Rectangle): Promise<{ editor: ScreenshotEditor; file: string }> {
    const { card, file } = await takeScreenshot(lumarek, rect);
    await card.click({ role: 'button', name: 'Edit' });
    return { editor: await ScreenshotEditor.find(lumarek), file };
  }

  /** Returns an element's bounds in fractions of the page. */
  private async measure(selector: string): Promise<Rectangle> {
    await this.window.evaluate(AT_REST);
    return (await this.window.evaluate(`(({ x, y, width, height }) =>
      ({ x: x / innerWidth, y: y / innerHeight, width: width / innerWidth, height: height / innerHeight }))(
      document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect())`)) as Rectangle;
  }

  /** Converts positions on the canvas into points of the desktop. */
  async locate(...places: Place[]): Promise<Point[]> {
    const frame = await this.measure('[data-capture-frame]');
    const { bounds } = this.window.record;
    return places.map(([x, y]) => ({
      x: Math.round(bounds.x + (frame.x + x * frame.width) * bounds.width),
      y: Math.round(bounds.y + (frame.y + y * frame.height) * bounds.height),
    }));
  }

  async click(at: Place, options: { modifiers?: Modifiers; count?: number } = {}): Promise<void> {
    const [point] = await this.locate(at);
    await this.lumarek.desktop.click(point!, { ...options, window: this.window });
  }

  async drag(from: Place, to: Place, options: Parameters<Lumarek['desktop']['drag']>[2] = {}): Promise<void> {
    const [start, end] = await this.locate(from, to);
    await this.lumarek.desktop.drag(start!, end!, options);
  }

  /** Chooses a tool by its key and drags from one position to another. */
  async draw(key: string, from: Place, to: Place): Promise<void> {
    await this.window.press(key);
    await this.drag(from, to);
  }

  /** Clicks an item in one of the submenus of the application's menu. */
  async menu(name: 'File' | 'Edit' | 'Preferences', entry: string): Promise<void> {
    await this.window.click({ role: 'button', name: 'Lumarek Capture menu' });
    await this.window.hover({ role: 'menuitem', name });
    await this.window.click({ role: 'menuitem', name: entry });
  }

  /** Types a number into a field, such as that of a slider. */
  async setNumber(name: string, value: number): Promise<void> {
    await this.window.fill({ role: 'spinbutton', name }, String(value));
    await this.window.press('Enter');
  }

  countLayers = async (): Promise<number> =>
    Number(
      await this.window.evaluate(
        `new Set([...document.querySelectorAll('[data-capture-frame] [data-layer-id]')].map((each) => each.dataset.layerId)).size`,
      ),
    );

  /** Returns a PNG of the canvas as the editor shows it. */
  async pictureOfCanvas(): Promise<Buffer> {
    const shown = await this.measure('[data-capture-window]');
    const picture = sharp(await this.window.picture());
    const { width, height } = await picture.metadata();
    const [left, top] = [Math.round(shown.x * width), Math.round(shown.y * height)];
    const size = { width: Math.round(shown.width * width), height: Math.round(shown.height * height) };
    return picture
      .extract({ left, top, ...size })
      .png()
      .toBuffer();
  }
}

export async function takeScreenshot(lumarek: Lumarek, rect?: Rectangle) {
  const dock = await lumarek.window('/dock');
  await until('the dock to load', async () => (await dock.evaluate('"pageBridge" in window')) || undefined);
  const shot = await dock.request('captureTake', rect ? { mode: 'area', rect } : { mode: 'full-screen' });
  assert.ok(shot.ok, JSON.stringify(shot));
  const card = await lumarek.window('/capture-preview');
  await card.waitUntilShown();
  return { card, file: shot.path };
}

/** Waits until the stored edits of the only screenshot outside a project are the expected ones. */
export function untilAutosaved(machine: Machine, what: string, isIt: (manifest: CaptureManifest) => boolean) {
  const folder = path.join(machine.userData, 'capture-manifests');
  return until(`the autosave of ${what}`, () => {
    const name = readdirSync(folder).find((each) => each.endsWith('.json'));
    const manifest: CaptureManifest = JSON.parse(readFileSync(path.join(folder, name!), 'utf8'));
    return isIt(manifest) ? manifest : undefined;
  });
}

export function untilCheckpointHas(machine: Machine, shapeCount: number): Promise<unknown> {
  const folder = path.join(machine.userData, 'editor-recovery');
  const countShapes = (name: string) =>
    JSON.parse(readFileSync(path.join(folder, name), 'utf8')).manifest.shapeOverlays.length;
  return until(`a checkpoint with ${shapeCount} shapes`, () =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('current.json'))
      .find((name) => countShapes(name) === shapeCount),
  );
}
