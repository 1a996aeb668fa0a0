import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import type { Size } from '../../src/contracts/base/geometry';
import type { Machine } from './machine';
import { ScreenshotEditor } from './screenshot-editor';

export const LARGE_SIZE: Size = { width: 5120, height: 2880 };

export const readPhoto = () =>
  sharp(path.join(import.meta.dirname, '../../stand-ins/desktop/captured-screen/wallpaper.jpg'));

const BOX = { x: 0.2, y: 0.2, width: 0.2, height: 0.1 };

/** Creates edits with a wallpaper, a shadow, and one layer of each common kind. */
export const makeFramedEdits = (padding: number) => ({
  settings: { video: { padding, shadow: { enabled: true } }, background: { wallpaperId: 'custom-1' } },
  shapeOverlays: [{ id: 'arrow', ...BOX, kind: 'arrow', color: '#FF0000' }],
  blurOverlays: [{ id: 'blur', ...BOX, y: 0.6 }],
  textOverlays: [{ id: 'text', text: 'Look here' }],
});

/** Starts the application with a project that has a 5K screenshot and these edits. */
export async function openLargeScreenshot(machine: Machine, edits: object) {
  const bundle = path.join(machine.home, 'Large.lumarek');
  const [pngPath, manifestPath] = [path.join(bundle, 'screenshot.png'), path.join(bundle, 'manifest.json')];
  mkdirSync(bundle);
  await readPhoto().resize(LARGE_SIZE).png().toFile(pngPath);
  writeFileSync(manifestPath, JSON.stringify({ pngPath, pngDimensions: LARGE_SIZE, ...edits }));
  const lumarek = await machine.start({ arguments: [bundle] });
  return { lumarek, editor: await ScreenshotEditor.find(lumarek), manifestPath };
}

/**
 * An expression that measures how long the page takes to convert the screenshot's file into a PNG of this size, without
 * anything else.
 */
export const barePictureMs = ({ width, height }: Size) => `(async () => {
  const start = performance.now();
  const picture = await createImageBitmap(await (await fetch(document.querySelector('img[alt="Screenshot"]').src)).blob());
  const canvas = new OffscreenCanvas(${width}, ${height});
  canvas.getContext('2d').drawImage(picture, 0, 0, canvas.width, canvas.height);
  await (await canvas.convertToBlob()).arrayBuffer();
  picture.close();
  canvas.width = 0;
  return performance.now() - start;
})()`;
