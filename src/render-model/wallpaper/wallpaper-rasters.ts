import type { BackgroundSettings } from '#contracts/project/background-settings';
import { BitmapCache } from '../base/bitmap-cache';
import { createLastFileReader, nameOfPicture } from '../base/picture-files';
import type { RenderReply, RenderRequest } from './wallpaper-background.worker';
import { wallpaperEffectsCacheKey } from './wallpaper-effects';
import { reportWallpaperError } from './wallpaper-errors';
import { getWallpaperImage, UNDECODABLE_WALLPAPER } from './wallpaper-images';

const MOST_CACHED_BYTES = 96 * 1024 * 1024;
/**
 * Prefix for the names of backgrounds that exports request. Unlike those on the screen, they are rendered even if
 * nobody waits for them any more.
 */
const EXPORT_SLOT_PREFIX = 'export:';
const RENDER_FAILED = 'Wallpaper effects could not be rendered.';

interface WallpaperRasterRequest {
  /** Name of the place on the screen that shows the background. Only the latest request for each place is rendered. */
  slot: string;
  key: string;
  background: BackgroundSettings;
  width: number;
  height: number;
  wallpaper: HTMLImageElement | null;
  /** True to return the previous background of the same place until the new one is ready. */
  allowStaleFallback?: boolean;
  onReady?: () => void;
  onError?: (message: string) => void;
}

/** Duration of rendering a background, for performance diagnoses. */
export interface WallpaperRasterSample {
  metric: 'wallpaper-background-build';
  durationMs?: number;
  details: { cache: 'miss'; outcome: 'ready' | 'error'; width?: number; height?: number };
}

interface RenderJob {
  request: WallpaperRasterRequest;
  slots: Set<string>;
  onReady: Set<() => void>;
  onError: Set<(message: string) => void>;
  startedAt: number;
}

const rasters = new BitmapCache(MOST_CACHED_BYTES);
const jobs = new Map<string, RenderJob>();
const currentKeys = new Map<string, string>();
const readyKeys = new Map<string, string>();
const readFile = createLastFileReader();
let worker: Worker | null = null;
let isBusy = false;
let recordSample: (sample: WallpaperRasterSample) => void = () => {};

export const observeWallpaperRasters = (record: (sample: WallpaperRasterSample) => void): void => {
  recordSample = record;
};

/** Returns the cache key of a finished background. Requests with the same key give the same picture. */
export const wallpaperBackgroundRasterKey = (
  background: BackgroundSettings,
  width: number,
  height: number,
  source: string | null | undefined,
): string => {
  const { gradientStops, wallpaperTransform: transform } = background;
  return [
    nameOfPicture(source ?? ''),
    background.type,
    background.color,
    background.secondaryColor,
    background.gradientAngle,
    gradientStops?.map(({ color, position }) => `${color}:${position}`).join('|'),
    transform ? `${transform.scale}:${transform.focalX}:${transform.focalY}` : '',
    wallpaperEffectsCacheKey(background.effects),
    Math.round(width),
    Math.round(height),
  ].join('~');
};

/** Removes the picture's data URL. A worker gets the picture as a file and only needs to know that there is one. */
export const withoutEmbeddedPicture = (background: BackgroundSettings): BackgroundSettings =>
  background.wallpaperUploadUrl
    ? { ...background, wallpaperUploadUrl: nameOfPicture(background.wallpaperUploadUrl) }
    : background;

/**
 * Removes old backgrounds from the cache. Call this after an export, whose background may be far larger than the
 * cache's limit.
 */
export const trimWallpaperRasters = (): void => rasters.trim();

const toPixels = (length: number): number => Math.max(1, Math.round(length));

const failJob = (job: RenderJob | undefined, message: string): void => {
  reportWallpaperError(message);
  for (const callback of job?.onError ?? []) callback(message);
};

const finishJob = (key: string): RenderJob | undefined => {
  const job = jobs.get(key);
  jobs.delete(key);
  isBusy = false;
  return job;
};

const receiveReply = ({ data: reply }: MessageEvent<RenderReply>): void => {
  const job = finishJob(reply.key);
  if (reply.type === 'rendered') {
    const { width, height } = reply.bitmap;
    rasters.add(reply.key, reply.bitmap);
    recordSample({
      metric: 'wallpaper-background-build',
      ...(job && { durationMs: performance.now() - job.startedAt }),
      details: { cache: 'miss', outcome: 'ready', width, height },
    });
    for (const slot of job?.slots ?? []) if (currentKeys.get(slot) === reply.key) readyKeys.set(slot, reply.key);
    for (const callback of job?.onReady ?? []) callback();
  } else {
    recordSample({ metric: 'wallpaper-background-build', details: { cache: 'miss', outcome: 'error' } });
    failJob(job, reply.message || RENDER_FAILED);
  }
  startNextJob();
};

const receiveFailure = ({ message }: ErrorEvent): void => {
  // Ends the worker after an error. A worker whose script failed to load never answers; the next job starts a new one.
  worker?.terminate();
  worker = null;
  const failed = [...jobs.values()];
  jobs.clear();
  isBusy = false;
  const text = message || 'Wallpaper effects worker failed.';
  reportWallpaperError(text);
  for (const job of failed) for (const callback of job.onError) callback(text);
};

const getWorker = (): Worker => {
  if (!worker) {
    worker = new Worker(new URL('./wallpaper-background.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = receiveReply;
    worker.onerror = receiveFailure;
  }
  return worker;
};

const runJob = async (key: string, { request }: RenderJob): Promise<void> => {
  try {
    // Sends the picture's file to the worker, because creating a bitmap from the element would decode it on the page's
    // thread each time.
    const wallpaper = request.wallpaper && (await readFile(request.wallpaper.src));
    const message: RenderRequest = {
      type: 'render',
      key,
      width: toPixels(request.width),
      height: toPixels(request.height),
      background: withoutEmbeddedPicture(request.background),
      wallpaper,
    };
    getWorker().postMessage(message);
  } catch (error) {
    failJob(finishJob(key), (error instanceof Error && error.message) || RENDER_FAILED);
    startNextJob();
  }
};

const isWanted = (key: string, { slots }: RenderJob): boolean =>
  [...slots].some((slot) => slot.startsWith(EXPORT_SLOT_PREFIX) || currentKeys.get(slot) === key);

/** Renders the oldest requested background, and drops requests that aren't needed any more. */
const startNextJob = (): void => {
  if (isBusy) return;
  for (const [key, job] of jobs) {
    if (isWanted(key, job)) {
      isBusy = true;
      void runJob(key, job);
      return;
    }
    jobs.delete(key);
  }
};

/**
 * Returns the finished background, or null while the worker renders it. `onReady` is called when it is available. The
 * cache owns the bitmap: draw it at once and never close it.
 */
export const requestWallpaperBackgroundRaster = (request: WallpaperRasterRequest): ImageBitmap | null => {
  const { slot, key, allowStaleFallback = true, onReady, onError } = request;
  currentKeys.set(slot, key);
  const raster = rasters.get(key);
  if (raster) return raster;

  const lastReadyKey = readyKeys.get(slot);
  const fallback = allowStaleFallback && lastReadyKey ? rasters.get(lastReadyKey) : null;
  const known = jobs.get(key);
  const job = known ?? {
    request,
    slots: new Set<string>(),
    onReady: new Set<() => void>(),
    onError: new Set<(message: string) => void>(),
    startedAt: performance.now(),
  };
  job.slots.add(slot);
  if (onReady) job.onReady.add(onReady);
  if (onError) job.onError.add(onError);
  if (!known) {
    jobs.set(key, job);
    startNextJob();
  }
  return fallback;
};

const loadWallpaper = (url: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    const takeImage = () => {
      const loaded = getWallpaperImage(url);
      if (loaded) resolve(loaded);
      else reject(new Error(UNDECODABLE_WALLPAPER));
    };
    const image = getWallpaperImage(url, takeImage, reject);
    if (image) resolve(image);
  });

const renderRaster = (request: Omit<WallpaperRasterRequest, 'slot'>): Promise<ImageBitmap> =>
  new Promise((resolve, reject) => {
    const { key } = request;
    requestWallpaperBackgroundRaster({
      ...request,
      slot: EXPORT_SLOT_PREFIX + key,
      onReady: () => {
        const raster = rasters.get(key);
        if (raster) resolve(raster);
        else reject(new Error('Wallpaper effects completed without an output bitmap.'));
      },
      onError: (message) => reject(new Error(message)),
    });
    const cached = rasters.get(key);
    if (cached) resolve(cached);
  });

interface BackgroundToRender {
  background: BackgroundSettings;
  width: number;
  height: number;
  wallpaperUrl?: string | null;
}

/** Resolves with the finished background. The cache owns the bitmap: draw it at once and never close it. */
export const renderWallpaperBackgroundRaster = async ({
  background,
  width,
  height,
  wallpaperUrl,
}: BackgroundToRender): Promise<ImageBitmap> => {
  const wallpaper = wallpaperUrl ? await loadWallpaper(wallpaperUrl) : null;
  const key = wallpaperBackgroundRasterKey(background, width, height, wallpaperUrl);
  return renderRaster({ key, background, width, height, wallpaper });
};

/** Renders the background as a PNG file. */
export const renderWallpaperBackgroundToBlob = async (request: BackgroundToRender): Promise<Blob> => {
  const { width, height } = request;
  const raster = await renderWallpaperBackgroundRaster(request);
  const canvas = new OffscreenCanvas(toPixels(width), toPixels(height));
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('Wallpaper export canvas is unavailable.');
  context.drawImage(raster, 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
};
