/*
 * Compares how many pictures a playing editor draws with how many reach a browser that shows the
 * desktop page. Both pages get the same counting script and run it at the same time, while the
 * recording plays. The result is drawn pictures divided by seen ones, so a higher ratio means that
 * more were lost on the way.
 */
import { until } from '../../stand-ins/desktop/remote/deadline';
import { report } from '../support/bench';
import { openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { shownFrame } from '../support/preview';

const MEASURED_MS = 8000;
/**
 * The share of drawn pictures that must arrive. Its inverse, about 1.43, is the limit: 240 drawn
 * and 180 seen give 1.33 and pass.
 */
const LEAST_SHARE = 0.7;

/** Counts the animation frames in which the page draws on a canvas that matches the selector. */
const countDrawnFrames = (selector: string) => `new Promise((resolve) => {
  const { prototype } = CanvasRenderingContext2D;
  const { drawImage } = prototype;
  let [hasDrawn, count] = [false, 0];
  prototype.drawImage = function (...args) {
    hasDrawn ||= this.canvas.matches(${JSON.stringify(selector)});
    return drawImage.apply(this, args);
  };
  const endMs = performance.now() + ${MEASURED_MS};
  requestAnimationFrame(function step(nowMs) {
    count += Number(hasDrawn);
    hasDrawn = false;
    nowMs < endMs ? requestAnimationFrame(step) : resolve(count);
  });
})`;

const machine = await Machine.open('bench-desktop-pictures');
const lumarek = await machine.start();
const editor = await openEditor(lumarek, await makeRecording(machine, 30));
let ratio = Number.NaN;
await withOwnBrowser(async (browser) => {
  const viewer = await openDesktopPage(browser, await lumarek.address);
  await editor.press(' ');
  // Counting starts only after frame 30, so that the start of playback isn't measured. A preview
  // without a frame counts as 0 and the wait goes on.
  await until('a second to play', async () => ((await shownFrame(editor))?.frame ?? 0) > 30 || undefined);
  // Both counts must cover the same eight seconds, or a pause in playback would affect only one of
  // them.
  const [drawn, seen] = await Promise.all([
    editor.evaluate(countDrawnFrames('[aria-label=Preview]')),
    viewer.evaluate(countDrawnFrames('canvas')),
  ]);
  ratio = Number(drawn) / Number(seen);
});
await machine.close();
report([
  { name: 'pictures that a playing editor draws, to those that reach the desktop page', ratio, limit: 1 / LEAST_SHARE },
]);
