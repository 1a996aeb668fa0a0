/*
 * Draws one stroke in the middle of a recorded window, moves the window and draws another in its
 * new middle. Strokes are drawn in screen coordinates but stored as fractions of the window, so
 * both must come out near 0.5, 0.5. The film has to keep the window's shape.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { AnnotationDocument } from '../src/contracts/annotation-document';
import type { Rectangle } from '../src/contracts/geometry';
import { DockRecorder } from './support/dock-recorder';
import { playFilm } from './support/film';
import { road } from './support/road';

const FIND_TERMINAL = ['search', '--sync', '--name', '^Terminal$'];
const SETTLE_MS = 500;

await road(
  'strokes-on-a-window',
  async (machine) => {
    const env = { ...process.env, DISPLAY: machine.screen.display };
    // With --sync, xdotool waits until the window exists, so the application finds it when it
    // lists the windows.
    execFileSync('xdotool', FIND_TERMINAL, { env });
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
    await overlay.evaluate('pageBridge.drawOverlayReady()');
    await overlay.waitUntilShown();

    const drawInMiddle = async (id: string, { x, y, width, height }: Rectangle) => {
      const start = { id, screenX: x + width / 2, screenY: y + height / 2, color: '#00FF00' };
      await overlay.evaluate(`pageBridge.drawAnnotationStart(${JSON.stringify(start)})`);
      await overlay.evaluate(`pageBridge.drawAnnotationEnd(${JSON.stringify(id)})`);
    };
    await drawInMiddle('before', terminal);
    // The move tells old bounds from new ones: in a window 640 wide, a stroke measured against the
    // old position would be at 0.5 + 160 / 640 = 0.75.
    const moved = { ...terminal, x: terminal.x + 160, y: terminal.y + 90 };
    // xdotool chains commands, so windowmove acts on the window that the search before it found.
    execFileSync('xdotool', [...FIND_TERMINAL, 'windowmove', String(moved.x), String(moved.y)], { env });
    await sleep(SETTLE_MS);
    await drawInMiddle('after', moved);

    const annotationPath = await dock.request('stopAnnotationRecording');
    const { videoPath } = await recorder.stop();
    const { strokes } = JSON.parse(readFileSync(String(annotationPath), 'utf8')) as AnnotationDocument;
    assert.deepEqual(
      strokes.map(({ id }) => id),
      ['before', 'after'],
    );
    for (const { points } of strokes) {
      // A stroke without points counts as 0, 0 and so fails the check below.
      const [{ x, y } = { x: 0, y: 0 }] = points;
      assert.ok(Math.abs(x - 0.5) < 0.02 && Math.abs(y - 0.5) < 0.02, `The stroke is at ${x}, ${y} of the window.`);
    }
    const film = await playFilm(videoPath);
    // Compares proportions, not sizes, because the film may be scaled to its resolution.
    const shapes = [film, terminal].map(({ width, height }) => width / height);
    assert.ok(Math.abs(shapes[0]! - shapes[1]!) < 0.02, `The film has ${film.width} × ${film.height} pixels.`);
  },
  { displays: ['1280x800'], withWindows: true },
);
