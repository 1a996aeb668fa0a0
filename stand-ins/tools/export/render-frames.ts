/*
 * Draws the frames of an export in workers of a browser page and passes their pixels to one
 * encoder per range. A local server connects the two sides: workers fetch the job and the media,
 * take ranges from a common queue and report each frame, whose pixels arrive through a file
 * instead of the request. A single promise decides the outcome. It resolves when all ranges are
 * encoded, and rejects on a failure, a lost browser or a stall.
 */
import { availableParallelism } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { clamp } from '#render-model/base/numbers';
import type { Chromium } from '../../desktop/chromium/launch-chromium';
import { projectFolder } from '../../project-folder';
import { PixelFiles } from './pixel-files';
import type { FrameRange, RenderJob } from './render-job';
import { type Route, sendFile, serveRoutes } from './render-server';
import type { VideoPart } from './video-parts';

const MOST_WORKERS = 4;
/**
 * Most ranges of frames for each worker. Several ranges even out that frames with zooms take many times as long as a
 * still screen.
 */
const MOST_RANGES_PER_WORKER = 4;
/**
 * Fewest frames for which a further worker is worthwhile. Each range of frames costs about thirty more, which the
 * decoder reads ahead and drops.
 */
const WORTHWHILE_RANGE_FRAMES = 200;
const SHORTEST_RANGE_FRAMES = 60;
/**
 * Counts anew from each encoded frame, so it must also cover the start of the page, the slowest
 * single frame and the end of the last encoder.
 */
const STALL_LIMIT_MS = 120_000;

const WORKER_SCRIPT = path.join(import.meta.dirname, 'export-render-worker.js');
const FONT_FILE = 'src/pages/public/fonts/InterVariable.woff2';

/**
 * Splits the frames into ranges of nearly equal length. For example, 3000 frames give 3000 / 4 /
 * 200 = 3.75, so 3 ranges per worker and 12 ranges of 250 frames. With 130 frames, the shortest
 * length decides: 2 ranges of 65.
 */
export function splitIntoRanges(frameCount: number): FrameRange[] {
  const perWorker = clamp(Math.floor(frameCount / MOST_WORKERS / WORTHWHILE_RANGE_FRAMES), 1, MOST_RANGES_PER_WORKER);
  const count = clamp(Math.floor(frameCount / SHORTEST_RANGE_FRAMES), 1, MOST_WORKERS * perWorker);
  // Neighbouring ranges share this rounded boundary, so no frame is lost or drawn twice: 250
  // frames in 4 ranges start at 0, 63, 125 and 188.
  const startOf = (index: number) => Math.round((index * frameCount) / count);
  return Array.from({ length: count }, (_, index) => ({ index, start: startOf(index), end: startOf(index + 1) }));
}

/**
 * The relative addresses resolve against the page's own, and so keep the server's path prefix. An
 * error event without a message, as when the script doesn't load, gets the fallback text.
 */
const buildPage = (workerCount: number) => `<!doctype html><script>
  window.workers = Array.from({ length: ${workerCount} }, () => Object.assign(new Worker('worker'), {
    onerror: (event) => fetch('failure', { method: 'POST', body: event.message || 'A worker could not be started.' }),
  }));
</script>`;

interface Rendering {
  job: RenderJob;
  /** The only files that the browser may read. */
  mediaPaths: ReadonlySet<string>;
  ranges: readonly FrameRange[];
  /**
   * Has the same order as `ranges`, because requests select a part by the index of its range.
   */
  parts: readonly VideoPart[];
  onFrame: () => void;
}

function createRoutes(
  { job, mediaPaths, ranges, parts, onFrame }: Rendering,
  pixelFiles: PixelFiles,
  end: (error?: unknown) => void,
) {
  // A copy, since workers remove ranges from it. Once it is empty, `next-range` answers `null`.
  const waiting = [...ranges];
  let openRanges = ranges.length;
  /** Wraps a request handler so that an error in it ends the export. */
  const essential =
    (route: Route): Route =>
    (...call) =>
      Promise.resolve(route(...call)).catch(end);
  // For example, 6 cores and 12 ranges give min(12, 4, 3) = 3 workers. The encoders run at the
  // same time.
  const workerCount = Math.min(ranges.length, MOST_WORKERS, Math.ceil(availableParallelism() / 2));
  return {
    page: (_, response) => response.writeHead(200, { 'Content-Type': 'text/html' }).end(buildPage(workerCount)),
    worker: (request, response) =>
      sendFile(request, response.setHeader('Content-Type', 'text/javascript'), WORKER_SCRIPT),
    font: (request, response) => sendFile(request, response, path.join(projectFolder(), FONT_FILE)),
    file: (request, response, query) => {
      const filePath = query.get('path') ?? '';
      if (!mediaPaths.has(filePath)) throw new Error(`"${filePath}" is no part of the export.`);
      const send = () => sendFile(request, response, filePath);
      // A recording that can't be sent ends the export. For other media, the worker only gets an
      // error response.
      return job.scene.videoSources.includes(filePath) ? send().catch(end) : send();
    },
    job: () => job,
    'next-range': () => waiting.shift(),
    frame: essential(async (_request, _response, query) => {
      // Frames carry no number and are encoded in order of arrival, so a range's frames must be
      // sent one after another. The answer waits for the encoder, because the worker's next
      // picture reuses the buffer.
      await parts[Number(query.get('range'))]!.add(await pixelFiles.read(query.get('pixels') ?? ''));
      onFrame();
    }),
    'range-done': essential(async (_request, _, query) => {
      // Waits until the encoder's output is stored, so that the parts are complete when the last
      // range ends the rendering.
      await parts[Number(query.get('range'))]!.finish();
      if (--openRanges === 0) end();
    }),
    warning: async (request) => console.error(await text(request)),
    failure: async (request) => end(new Error(await text(request))),
  } satisfies Record<string, Route>;
}

/** Lets workers in the browser draw all frames, and encodes each range of frames into a file of its own. */
export async function renderFrames(chromium: Chromium, rendering: Rendering): Promise<void> {
  let end: (error?: unknown) => void = () => {};
  const ended = new Promise<void>((resolve, reject) => {
    // Only the first call counts, because a settled promise ignores later ones. The browser's exit
    // after a finished export therefore does no harm.
    end = (error) => (error ? reject(error) : resolve());
  });
  const stall = setTimeout(() => end(new Error('The export has stopped making progress.')), STALL_LIMIT_MS);
  const onFrame = () => {
    stall.refresh();
    rendering.onFrame();
  };
  const pixelFiles = new PixelFiles(chromium.pageFilesFolder);
  const server = await serveRoutes(createRoutes({ ...rendering, onFrame }, pixelFiles, end));
  const { browser } = chromium.pipe;
  const lose = () => end(new Error('The browser that draws the frames has ended unexpectedly.'));
  chromium.process.on('exit', lose);
  browser.on('Target.targetCrashed', lose);
  // Without discovery, the browser doesn't report crashed targets.
  browser.attempt('Target.setDiscoverTargets', { discover: true });
  browser.send('Target.createTarget', { url: `${server.url}page`, newWindow: true }).catch(lose);
  try {
    await ended;
  } finally {
    clearTimeout(stall);
    // Cuts the connections before the files that their requests read are closed.
    server.close();
    await pixelFiles.close();
  }
}
