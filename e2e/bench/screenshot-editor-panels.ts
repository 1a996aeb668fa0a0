import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';
import { ScreenshotEditor } from '../support/screenshot-editor';

const FRAME_MS = 1000 / 60;
const STEPS = 30;
const COPIES = 5;
const SIZE = { width: 5120, height: 2880 };
const PADDING = 160;
const NEXT_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))';
const button = (name: string) => ({ role: 'button', name });

const machine = await Machine.open('bench-screenshot-editor-panels', { displays: ['1728x1080@2'] });
const bundle = path.join(machine.home, 'Large.lumarek');
const pngPath = path.join(bundle, 'screenshot.png');
mkdirSync(bundle);
await sharp(path.join(import.meta.dirname, '../../stand-ins/desktop/captured-screen/wallpaper.jpg'))
  .resize(SIZE)
  .png()
  .toFile(pngPath);
const box = { x: 0.2, y: 0.2, width: 0.2, height: 0.1 };
const manifest = {
  pngPath,
  pngDimensions: SIZE,
  settings: { video: { padding: PADDING, shadow: { enabled: true } }, background: { wallpaperId: 'custom-1' } },
  shapeOverlays: [{ id: 'arrow', ...box, kind: 'arrow', color: '#FF0000' }],
  blurOverlays: [{ id: 'blur', ...box, y: 0.6 }],
  textOverlays: [{ id: 'text', text: 'Look here' }],
};
writeFileSync(path.join(bundle, 'manifest.json'), JSON.stringify(manifest));

const lumarek = await machine.start({ arguments: [bundle] });
const { desktop } = lumarek;
const editor = await ScreenshotEditor.find(lumarek);
const { window } = editor;

/** The screenshot from its file to the bytes of a PNG as large as the framed one, with nothing else drawn. */
const BARE_PICTURE_MS = `(async () => {
  const start = performance.now();
  const picture = await createImageBitmap(await (await fetch(document.querySelector('img[alt="Screenshot"]').src)).blob());
  const canvas = new OffscreenCanvas(${SIZE.width + 2 * PADDING}, ${SIZE.height + 2 * PADDING});
  canvas.getContext('2d').drawImage(picture, 0, 0, canvas.width, canvas.height);
  await (await canvas.convertToBlob()).arrayBuffer();
  picture.close();
  return performance.now() - start;
})()`;

/** From the press until the button says that the picture is on the clipboard. */
const COPY_MS = `new Promise((resolve, reject) => {
  const copy = document.querySelector('[aria-label="Copy screenshot to clipboard"]');
  const status = copy.nextElementSibling;
  const start = performance.now();
  new MutationObserver((_, observer) => {
    if (!status.textContent) return;
    observer.disconnect();
    if (status.textContent === 'Copied!') resolve(performance.now() - start);
    else reject(new Error(status.textContent));
  }).observe(status, { childList: true, characterData: true, subtree: true });
  copy.click();
})`;

const copyRatios: number[] = [];
for (let round = 0; round < COPIES; round++) {
  // An unchanged document would be copied without being drawn.
  await editor.setNumber('Radius', 10 + round);
  const [bareMs, copyMs] = [Number(await window.evaluate(BARE_PICTURE_MS)), Number(await window.evaluate(COPY_MS))];
  copyRatios.push(copyMs / bareMs);
}

/** Processor time of the page itself: how busy the machine is doesn't count. */
const inspect = (command: string, params?: object) => desktop.call('inspectWindow', window.id, command, params);
await inspect('Performance.enable', { timeDomain: 'threadTicks' });
async function workMs(): Promise<number> {
  await window.evaluate(NEXT_FRAMES);
  const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
}

/** All the work of the costliest step of a drag, which none of its tasks can exceed. */
async function longestStepMs(name: string): Promise<number> {
  const field = `[aria-label="${name}"]`;
  const readValue = () => window.evaluate(`document.querySelector('${field}').value`);
  const start = await window.place({ css: `div:has(> ${field}) + div` });
  const at = (step: number) => ({ x: start.x - STEPS + 2 * step, y: start.y });
  await desktop.movePointer(at(0));
  await desktop.call('sendPointer', { ...at(0), type: 'down', button: 'left', buttons: 1, clickCount: 1 });
  const times = [await workMs()];
  const firstValue = await readValue();
  for (let step = 1; step <= STEPS; step++) {
    await desktop.call('sendPointer', { ...at(step), type: 'move', buttons: 1 });
    times.push(await workMs());
  }
  await desktop.call('sendPointer', { ...at(STEPS), type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  if ((await readValue()) === firstValue) throw new Error(`The drag has not changed "${name}".`);
  const steps = times.slice(1).map((time, index) => time - times[index]!);
  return Math.max(...steps);
}

const paddingMs = await longestStepMs('Padding');
await window.click(button('Add Effects'));
await window.click(button('Blur'));
await window.click(button('Noise'));
const effectMs = await longestStepMs('Blur amount');
await window.click(button('Close'));
const paddingWithEffectsMs = await longestStepMs('Padding');
await machine.close();

report([
  { name: 'Copy at 1x, to drawing and encoding the bare picture', ratio: median(copyRatios), limit: 1.5 },
  { name: 'the longest step of the padding slider, in frames', ratio: paddingMs / FRAME_MS, limit: 2 },
  { name: 'the same over a wallpaper with effects', ratio: paddingWithEffectsMs / FRAME_MS, limit: 2 },
  { name: "the longest step of an effect's slider, in frames", ratio: effectMs / FRAME_MS, limit: 2 },
]);
