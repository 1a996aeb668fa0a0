/*
 * Finds and loads the media that an export needs. `findSourceFiles` probes the files before
 * loading starts, and its sizes come back in through `MediaLoading`. `loadExportMedia` then loads
 * main videos, cameras, pictures and fonts in parallel. A main video that fails rejects the
 * export, whereas failed cameras and pictures are just missing from the maps. Those maps are keyed
 * by the source exactly as the scene spells it, so a lookup must use the same string.
 */
import { getOwn } from '#contracts/base/get-own';
import { type CameraSegment, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { listFillerPictureUrls } from '#render-model/title-cards/title-card-layers';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import { throwIfAborted } from '../abort';
import { exportSourceKey } from '../runtime/decoder-failure-marks';
import { findPreparedCameraSource, takePreparedSource } from '../runtime/prepared-sources';
import { loadPageFonts } from '../sessions/export-fonts';
import { probeSourceFiles, readArrayBufferFromSource, type SourceFiles } from '../sources/fetch-source';
import type { MediaElements } from '../sources/media-elements';
import type { EngineScene } from './engine-options';
import type { ExportTelemetry } from './export-telemetry';

export interface ExportMedia {
  /** URLs of the video sources by index, for fetching. */
  sourceUrls: string[];
  /** Returns the video element of a media source, or the first one if the index is invalid. */
  videoOf(sourceIndex: number): HTMLVideoElement;
  /**
   * Resolves to the size in bytes and rejects if the source is empty. It may have to read the
   * whole source, so nothing is measured until a renderer asks.
   */
  measureFirstSource(): Promise<number>;
  /** Camera clips that aren't hidden, sorted. */
  cameraSegments: CameraSegment[];
  /**
   * Tells whether a clip is meant to show a camera, even if its video failed to load.
   */
  hasCameraOverlays: boolean;
  /** URLs of the camera videos, by their source in the scene. Media that failed to load are missing. */
  cameraUrls: Map<string, string>;
  cameraVideos: Map<string, HTMLVideoElement>;
  overlayImages: Map<string, HTMLImageElement>;
  titleCardImages: Map<string, HTMLImageElement>;
  /**
   * Null if the background has no picture or the picture failed to load.
   */
  wallpaper: HTMLImageElement | null;
}

interface MediaLoading {
  files: SourceFiles;
  elements: MediaElements;
  toUrl(source: string): string;
  telemetry: ExportTelemetry;
  signal: AbortSignal | undefined;
}

/**
 * A list with a single entry is ignored in favor of `videoSrc`. The result therefore has at least
 * one entry, which `loadExportMedia` relies on when it takes the first.
 */
export const listVideoSources = ({ videoSrc, videoSources }: EngineScene): string[] =>
  videoSources.length >= 2 ? videoSources : [videoSrc];

/**
 * Rejects NaN and infinite times as well as clips that end where they start, such as 2 to 2.
 */
const hasLength = ({ startTime, endTime }: { startTime: number; endTime: number }) =>
  Number.isFinite(startTime) && Number.isFinite(endTime) && endTime > startTime;

/** Loads media that an export can do without. Those that fail are left out. */
async function loadOptional<Element>(
  sources: readonly string[],
  load: (source: string) => Promise<Element>,
  warning: string,
  signal: AbortSignal | undefined,
): Promise<Map<string, Element>> {
  const loaded = new Map<string, Element>();
  // Skips blank sources and loads duplicates once. The sources load one after another, not in
  // parallel.
  for (const source of new Set(sources.filter((each) => each.trim()))) {
    try {
      // The key keeps any surrounding spaces that the scene has, while the loader gets the trimmed
      // source.
      loaded.set(source, await load(source.trim()));
    } catch (error) {
      // A cancel also makes loads fail. Without this check it would pass for a missing picture and
      // the export would go on.
      throwIfAborted(signal);
      console.warn(`[video-encoder] ${warning}`, source, error);
    }
  }
  return loaded;
}

async function loadCameras(scene: EngineScene, { elements, toUrl, signal }: MediaLoading) {
  const hidden = new Set(scene.hiddenCameraSegmentIds);
  const cameraSegments = sortByStartTime(
    scene.cameraSegments.filter((clip) => clip.videoUrl && hasLength(clip) && !hidden.has(clip.id)),
  );
  // Settings saved for a clip override the defaults one by one. A clip with `showCamera` off stays
  // in `cameraSegments`, but its video isn't loaded on its account.
  const sources = cameraSegments
    .filter(({ id }) => ({ ...DEFAULT_CAMERA_SETTINGS, ...getOwn(scene.cameraSettingsById, id) }).showCamera)
    .map(({ videoUrl }) => videoUrl);
  const load = (source: string) => elements.loadExportVideoElement(source, findPreparedCameraSource(toUrl(source)));
  const cameraVideos = await loadOptional(sources, load, 'Failed to load camera segment for export.', signal);
  // Compares distinct sources because clips can share a video. If three clips use two videos and
  // one loads, this gives 2 - 1 = 1.
  const failures = new Set(sources).size - cameraVideos.size;
  if (failures > 0) {
    const counted = `${failures} camera ${failures === 1 ? 'source' : 'sources'}`;
    console.warn(`[video-encoder] ${counted} failed to load and will be skipped.`);
  }
  const cameraUrls = new Map([...cameraVideos.keys()].map((source) => [source, toUrl(source.trim())]));
  return { cameraSegments, cameraVideos, cameraUrls, hasCameraOverlays: sources.length > 0 };
}

async function loadPictures(
  { settings, imageOverlays, fillerBlocks }: EngineScene,
  { elements, signal }: MediaLoading,
) {
  const load = (sources: string[], warning: string) =>
    loadOptional(sources, (source) => elements.loadExportImage(source), warning, signal);
  const wallpaperSource = getBackgroundPictureUrl(settings.background) ?? '';
  const overlaySources = imageOverlays.filter(hasLength).map(({ src }) => src ?? '');
  // The three groups load side by side, each one in sequence. None of them rejects because of a
  // broken picture, only after a cancel.
  const [wallpapers, overlayImages, titleCardImages] = await Promise.all([
    load([wallpaperSource], 'Failed to load wallpaper image, falling back to fill background.'),
    load(overlaySources, 'Failed to load image overlay source.'),
    load(fillerBlocks.flatMap(listFillerPictureUrls), 'Failed to load title card image.'),
  ]);
  return { wallpaper: wallpapers.get(wallpaperSource) ?? null, overlayImages, titleCardImages };
}

/** Finds the media sources that are files. Rejects a project that is too large before anything is read. */
export function findSourceFiles(
  scene: EngineScene,
  toUrl: (source: string) => string,
  signal: AbortSignal | undefined,
): Promise<SourceFiles> {
  // Files are looked up by converted URL, so `measureFirstSource` must ask with the same
  // conversion. Cameras go in a separate argument and include hidden clips.
  const videos = listVideoSources(scene).map((source) => toUrl(source));
  const voiceovers = scene.voiceoverSegments.map(({ audioUrl }) => toUrl(audioUrl));
  const cameras = scene.cameraSegments.map(({ videoUrl }) => toUrl(videoUrl));
  return probeSourceFiles([...videos, ...voiceovers], signal, cameras);
}

/** Loads all videos and pictures that an export shows. */
export async function loadExportMedia(scene: EngineScene, loading: MediaLoading): Promise<ExportMedia> {
  const { files, elements, toUrl, telemetry, signal } = loading;
  const sources = listVideoSources(scene);
  const sourceUrls = sources.map((source) => toUrl(source));

  const firstUrl = sourceUrls[0]!;
  // The key includes the crop, so preparation for another crop isn't found. Only the size is used
  // here.
  const preparedBytes = takePreparedSource(exportSourceKey(firstUrl, scene.cropRegion))?.byteLength;
  if (preparedBytes)
    telemetry.record('background_prep_reused', { sourceBytes: preparedBytes, hasDecoderSource: false });
  async function measureFirstSource(): Promise<number> {
    // Tries the known sizes first and reads the source as a last resort. A known size of 0 isn't
    // replaced by a read but leads to the error below.
    const size = files.get(firstUrl) ?? preparedBytes ?? (await readArrayBufferFromSource(firstUrl, signal)).byteLength;
    if (size === 0) throw new Error('Source video is empty.');
    return size;
  }

  throwIfAborted(signal);
  // Fonts are loaded only if the scene has overlays, captions or filler blocks that may need them.
  const hasText = [scene.textOverlays, scene.subtitleCaptions, scene.fillerBlocks].some(({ length }) => length > 0);
  const [videos, cameras, pictures] = await Promise.all([
    Promise.all(sources.map((source) => elements.loadExportVideoElement(source))),
    loadCameras(scene, loading),
    loadPictures(scene, loading),
    hasText && loadPageFonts(),
  ]);
  // Catches a cancel during loading that no loader has noticed, since `loadOptional` checks the
  // signal only after a failure.
  throwIfAborted(signal);
  return { sourceUrls, videoOf: (index) => videos[index] ?? videos[0]!, measureFirstSource, ...cameras, ...pictures };
}
