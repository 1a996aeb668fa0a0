/*
 * Hands the canvas, the setup and the fonts to a worker and waits up to 20 seconds for its
 * acknowledgement. Every failure, a cancel included, is turned into null after cleaning up.
 */
import { isExportAbortError } from '../abort';
import { takeWarmExportWorker } from '../runtime/warm-worker-slot';
import { closeBitmaps, listSetupBitmaps, type WorkerSetup } from '../worker/worker-protocol';
import { getExportFontAssets } from './export-fonts';
import { askWorker, createExportWorker } from './worker-link';

const INIT_TIMEOUT = { ms: 20_000, message: 'Export worker initialization timed out.' };

/** Starts an export worker that is ready for frames, or returns null. Never rejects. */
export async function startExportWorker(
  canvas: OffscreenCanvas,
  setup: WorkerSetup,
  abortSignal?: AbortSignal,
): Promise<Worker | null> {
  let worker: Worker | undefined;
  try {
    // A warm worker leaves its slot here, so from now on this function must end it on failure.
    worker = takeWarmExportWorker() ?? createExportWorker();
    // The canvas is transferred along with the bitmaps, so the page can't draw on it afterwards.
    await askWorker(worker, {
      message: { ...setup, type: 'init', canvas, fontAssets: await getExportFontAssets() },
      transfer: [canvas, ...listSetupBitmaps(setup)],
      answerType: 'init_ack',
      timeout: INIT_TIMEOUT,
      abortSignal,
    });
    return worker;
  } catch (error) {
    worker?.terminate();
    closeBitmaps(listSetupBitmaps(setup));
    // A cancel is expected and therefore isn't logged.
    if (!isExportAbortError(error)) console.warn('[video-encoder] Worker initialization failed. Falling back.', error);
    return null;
  }
}
