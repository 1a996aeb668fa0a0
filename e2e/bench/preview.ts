/*
 * Measures how much of the frame rate of a bare video the editor's preview keeps. A project with a
 * background, cursor data and zooms is written to disk and opened. Each run then counts the page's
 * animation frames for 10 seconds twice: while `playBare` draws the video alone onto a canvas, and
 * while the editor plays. Both happen in the same page, so the conditions are alike.
 */
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { median, report } from '../support/bench';
import { createScreenScene, makeScreenRecording } from '../support/export/screen-recording-sample';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { PREVIEW_CANVAS } from '../support/preview';
import { writeProject } from '../support/write-project';

const RUNS = 3;
/** Length of the video in seconds, enough for a complete zoom. */
const SECONDS = 10;
/**
 * The report compares with an upper limit, so the share is turned around there: 480 frames against
 * 600 bare ones are 0.8, reported as 1.25.
 */
const LEAST_SHARE_OF_FRAMES = 0.8;

const machine = await Machine.open('bench-preview');
const [lumarek, screen] = await Promise.all([machine.start(), makeScreenRecording(machine.temporaryFolder)]);
const { settings, videoSegments, cursorData, zoomPoints } = createScreenScene(screen, 60);
/**
 * Drops the uploaded wallpaper, because the project sets a `wallpaperId` instead.
 */
const { wallpaperUploadUrl: _, ...background } = settings.background;
const projectDir = writeProject(
  path.join(machine.home, 'Bench.lumarek'),
  { sources: [screen] },
  {
    settings: { ...settings, background: { ...background, wallpaperId: 'mac-1' } },
    videoSegments,
    cursorData,
    zoomPoints,
  },
);
const editor = await openEditor(lumarek, { projectDir });
// A count of 0 becomes `undefined`, so that `until` goes on waiting.
await until('a frame', async () => (await editor.count({ css: `[data-drawn] ${PREVIEW_CANVAS}` })) || undefined);

/** Counts the page's animation frames while `drawFrame` runs in each of them. */
const countFrames = (drawFrame = '') => `new Promise((resolve) => {
  const endMs = performance.now() + ${1000 * SECONDS};
  let frames = 0;
  requestAnimationFrame(function count() {
    ${drawFrame};
    frames++;
    if (performance.now() < endMs) requestAnimationFrame(count);
    else resolve(frames);
  });
})`;

async function playInEditor(): Promise<number> {
  await editor.click({ role: 'button', name: 'Play' });
  const frames = Number(await editor.evaluate(countFrames()));
  // Pausing keeps the editor's playback from running during the next bare measurement.
  await editor.click({ role: 'button', name: 'Pause' });
  return frames;
}

/**
 * Draws into a copy of the preview's canvas with the same size, laid over the preview. At the end,
 * removing `src` and calling `load()` releases the video, so that it doesn't play on beside the
 * editor.
 */
const playBare = async () =>
  Number(
    await editor.evaluate(`(async () => {
      const preview = document.querySelector('${PREVIEW_CANVAS}');
      const canvas = preview.cloneNode();
      canvas.style.cssText += 'position: absolute; top: 0';
      preview.after(canvas);
      const context = canvas.getContext('2d', { alpha: false });
      const video = Object.assign(document.createElement('video'), { muted: true, src: document.querySelector('video').src });
      await video.play();
      const frames = await ${countFrames('context.drawImage(video, 0, 0, canvas.width, canvas.height)')};
      video.removeAttribute('src');
      video.load();
      canvas.remove();
      return frames;
    })()`),
  );

const shares: number[] = [];
for (let run = 0; run < RUNS; run++) {
  const [bare, composed] = [await playBare(), await playInEditor()];
  shares.push(composed / bare);
}
await machine.close();
report([
  {
    name: 'frames of the bare video, to those of the preview with background, shadow, cursor and zooms',
    ratio: 1 / median(shares),
    limit: 1 / LEAST_SHARE_OF_FRAMES,
  },
]);
