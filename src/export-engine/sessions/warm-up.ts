/*
 * Does start-up work before an export needs it. One function checks an encoder configuration; the
 * other builds a setup with no overlays or wallpaper and gives the warm worker slot a callback
 * that starts a worker with it. Settings, cursor data and crop region come from the caller.
 */
import type { ExportCompression } from '#contracts/export/export-scene';
import { isExportEncoderConfigSupported } from '../encode/encoder-config';
import {
  type ExportMode,
  resolveExportPerformancePolicy,
  resolveWorkerJobModePolicy,
  toWorkerPerformanceTuning,
} from '../runtime/performance-policy';
import { fillWarmWorkerSlot } from '../runtime/warm-worker-slot';
import type { WorkerSetup } from '../worker/worker-protocol';
import { startExportWorker } from './start-export-worker';

interface WarmupOptions extends Pick<WorkerSetup, 'settings' | 'cursorData' | 'cursorSettings' | 'cropRegion'> {
  fps?: number;
  compression?: ExportCompression;
  performanceMode?: ExportMode;
  workerJobMode?: ExportMode;
  abortSignal?: AbortSignal | undefined;
}

/** Makes the platform load its video encoder in advance, by checking a configuration. */
export async function warmupVideoEncoder(): Promise<void> {
  await isExportEncoderConfigSupported({ width: 1280, height: 720, fps: 30, compression: 'minimal' });
}

/** Starts a worker and loads its script and fonts, ready for this page's next export. */
export async function warmupExportWorkerRuntime({
  fps = 30,
  compression = 'web',
  performanceMode = 'auto',
  workerJobMode = 'auto',
  abortSignal,
  ...scene
}: WarmupOptions): Promise<void> {
  // Returns quietly, with no worker started, where the page can't create an offscreen canvas or
  // the policy turns worker jobs off.
  if (typeof OffscreenCanvas === 'undefined' || !resolveWorkerJobModePolicy(workerJobMode).enabled) return;
  // The frame rate becomes a whole number of at least 1: 29.97 gives 30, and 0.2 gives 1.
  const setup: WorkerSetup = {
    ...scene,
    fps: Math.max(1, Math.round(fps)),
    compression,
    layoutScale: 1,
    blurOverlays: [],
    imageOverlays: [],
    textOverlays: [],
    imageOverlayBitmaps: [],
    wallpaperBitmap: null,
    performanceTuning: toWorkerPerformanceTuning(resolveExportPerformancePolicy(performanceMode)),
  };
  // The slot gets a function instead of a running worker, so the worker and its tiny canvas exist
  // only once the slot calls it.
  await fillWarmWorkerSlot(() => startExportWorker(new OffscreenCanvas(2, 2), setup, abortSignal));
}
