/*
 * Compares the time until the editor shows a recording's first frame with the time that a bare
 * window needs for the same video. Both windows open in the same application: the editor through a
 * request to the dock, the bare one through a signal to a script loaded at the start. Each page
 * sets the same performance mark, which timeFirstFrame reads. The two kinds take turns, so that
 * load on the machine affects both.
 */
import { once } from 'node:events';
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';
import { makeNumberedVideo } from '../support/numbered-video';
import { expectEditor, recordingPath } from '../support/open-editor';

const RUNS = 15;
/**
 * The bare page sets this mark itself, and the editor's page must set one of the same name, or the
 * wait for its first frame never succeeds.
 */
const MARK = 'project-open-first-frame';

const BARE_PAGE = `<video src="/video.mp4" width="100%" muted></video>
<script>document.querySelector('video').requestVideoFrameCallback(() => performance.mark('${MARK}'))</script>`;

/** Script for a bare Electron application, which opens a window with only the video at each SIGUSR2 signal. */
const openBareWindows = (url: string) => `
const { BrowserWindow, screen } = require('electron');
process.on('SIGUSR2', () => void new BrowserWindow(screen.getPrimaryDisplay().workArea).loadURL('${url}'));`;

const machine = await Machine.open('bench-editor-first-frame');
const video = await makeNumberedVideo(path.join(machine.folder, 'video.mp4'), {
  seconds: 5,
  width: 1920,
  height: 1080,
});
/**
 * Any path but /bare gets the video.
 */
const site = createServer(({ url }, response) => {
  response.setHeader('Content-Type', url === '/bare' ? 'text/html' : 'video/mp4');
  response.end(url === '/bare' ? BARE_PAGE : readFileSync(video));
});
await once(site.listen(0, '127.0.0.1'), 'listening');
const script = path.join(machine.folder, 'bare-window.cjs');
writeFileSync(script, openBareWindows(`http://127.0.0.1:${(site.address() as AddressInfo).port}/bare`));
/**
 * Node loads the script into the application's main process before the application's own code, so
 * the signal handler is ready when the first signal comes.
 */
const lumarek = await machine.start({ runtimeOptions: [`--require=${script}`] });
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
// The benchmark closes each editor without saving, and a question about that would keep the window
// open.
await dock.request('updateAppPreferences', { askBeforeClosingUnsavedRecordings: false });

/**
 * The start and the mark come from different processes, so both are times since the epoch:
 * Date.now() here, and timeOrigin plus startTime in the page.
 */
async function timeFirstFrame(open: () => Promise<RemoteWindow>): Promise<number> {
  const startMs = Date.now();
  const window = await open();
  // Until the mark exists, the sum isn't a number, which becomes undefined below and makes the
  // wait try again.
  const readMark = () =>
    window.evaluate(`performance.timeOrigin + performance.getEntriesByName('${MARK}')[0]?.startTime`);
  const paintedMs = await until('the first frame', async () => Number(await readMark()) || undefined);
  await window.close();
  // A window still closing could be taken for the new one in the next run.
  await window.waitUntilClosed();
  return paintedMs - startMs;
}

/**
 * The last position is at 299 × 16 = 4784 ms, within the five seconds of video.
 */
const positions = Array.from({ length: 300 }, (_, index) => ({ x: index / 300, y: 0.5, timestamp: index * 16 }));
const [editorMs, bareMs]: [number[], number[]] = [[], []];
for (let run = 0; run < RUNS; run++) {
  // Each run gets files of its own, so that nothing kept for an earlier recording can speed up a
  // later one.
  const [videoPath, cursorPath] = [recordingPath(machine, `${run}.mp4`), recordingPath(machine, `${run}.json`)];
  copyFileSync(video, videoPath);
  writeFileSync(cursorPath, JSON.stringify({ positions, screenWidth: 1920, screenHeight: 1080 }));
  const handoff = JSON.stringify({ videoPath, cursorPath, hasMicAudio: true });
  editorMs.push(await timeFirstFrame(() => expectEditor(lumarek, () => dock.request('openEditorWindow', handoff))));
  bareMs.push(
    await timeFirstFrame(() => {
      process.kill(lumarek.processId, 'SIGUSR2');
      return lumarek.window('/bare');
    }),
  );
}
await machine.close();
console.error({ editorMs, bareMs });
report([
  {
    name: "from the end of a recording to the editor's first frame, to a bare window's",
    ratio: median(editorMs) / median(bareMs),
    limit: 2,
  },
]);
