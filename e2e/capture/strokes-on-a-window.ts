/*
 * Records a window while strokes are drawn over it, moves the window between two strokes, and
 * checks that both are stored relative to the window. Both strokes cover the same part of the
 * window, so they must have the same relative ends although their places on the screen differ. The
 * cursor track and the shape of the video are checked against the same window.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Rectangle } from '../../src/contracts/base/geometry';
import type { AnnotationDocument } from '../../src/contracts/capture/annotation-document';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';
import { runOnScreen } from '../support/screen-pixels';

/**
 * Pause between moving the window and drawing on it again, for which this scenario has no
 * condition to wait for.
 */
const SETTLE_MS = 500;

await scenario(
  'strokes-on-a-window',
  async (machine) => {
    // Searches for the terminal's window repeatedly, because a search fails if another window closes during it.
    const windowId = await until('the terminal', () =>
      String(runOnScreen(machine, 'xdotool', 'search', '--name', '^Terminal$')).trim(),
    );
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    const terminal = (await dock.request('getWindowBounds')).find(({ name }) => name === 'Terminal');
    assert.ok(terminal);

    const recorder = new DockRecorder(dock);
    await recorder.start({ type: 'window', windowId: terminal.id, fps: 30, resolution: '720p' }, terminal);
    await dock.request('startAnnotationRecording', { windowId: terminal.id });
    await dock.request('openDrawOverlay');
    const overlay = await lumarek.window('/draw-overlay');
    await overlay.waitUntilShown();

    // Draws from the middle to three quarters of the width. In a window of 800 × 600 at 100, 100
    // this goes from 500, 400 to 700, 400, which is 0.5 to 0.75 across and 0.5 down.
    const drawFromMiddle = async ({ x, y, width, height }: Rectangle) => {
      const middle = { x: x + width / 2, y: y + height / 2 };
      await lumarek.desktop.drag(middle, { x: middle.x + width / 4, y: middle.y });
    };
    await drawFromMiddle(terminal);
    // Computes the new bounds itself, and keeps the size, so the second stroke starts from the
    // moved middle.
    const moved = { ...terminal, x: terminal.x + 160, y: terminal.y + 90 };
    runOnScreen(machine, 'xdotool', 'windowmove', windowId, String(moved.x), String(moved.y));
    await sleep(SETTLE_MS);
    await drawFromMiddle(moved);
    machine.keep('strokes.png', await lumarek.picture());

    const { videoPath, positions } = await recorder.stop();
    const annotationPath = await dock.request('stopAnnotationRecording');
    const { x, y } = positions.at(-1)!;
    // The pointer rests where the second stroke ended. Measured against the window's old place, it
    // would be off by 160 and 90 pixels.
    assert.ok(Math.abs(x - 0.75) < 0.01 && Math.abs(y - 0.5) < 0.01, `The cursor is at ${x}, ${y} of the window.`);
    const { strokes } = JSON.parse(readFileSync(String(annotationPath), 'utf8')) as AnnotationDocument;
    assert.equal(strokes.length, 2);
    // The expected ends are the same for both strokes, so a stroke stored relative to the old
    // place fails.
    for (const { points } of strokes) {
      for (const [point, x] of [
        [points[0]!, 0.5],
        [points.at(-1)!, 0.75],
      ] as const) {
        const isThere = Math.abs(point.x - x) < 0.02 && Math.abs(point.y - 0.5) < 0.02;
        assert.ok(isThere, `The stroke is at ${point.x}, ${point.y} of the window.`);
      }
    }
    const video = await playVideo(videoPath);
    // Compares proportions instead of sizes, because the 720p setting may scale the window.
    const shapes = [video, terminal].map(({ width, height }) => width / height);
    assert.ok(Math.abs(shapes[0]! - shapes[1]!) < 0.02, `The video has ${video.width} × ${video.height} pixels.`);
  },
  { displays: ['1280x800'], withWindows: true },
);
