/*
 * Makes the media of a scene available as files and returns a copy of the scene that points to
 * them, together with a manifest of those files. The public entry point creates one registry and
 * wraps it in a `persist` function, which the helpers for backgrounds, fillers and other pictures
 * share. Within a group items are processed in parallel, and the groups follow one another. If
 * anything fails, the temporary files registered so far are deleted before the error is passed on,
 * which is why no write may still be running at that point.
 */
import type { ExportAssetManifest } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import { offeredBridge } from '#page-services/page-bridge';
import { getWallpaperFullUrl, isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { listMediaUrls, mapMediaUrls } from '../../session/media/media-urls';
import { createExportAssetRegistry } from '../assets/export-asset-registry';

/**
 * Returns a path under which an export can read the source. The file is named after `name` or, by default, after the
 * id.
 */
type Persist = (id: string, kind: string, source: string, extension: string, name?: string) => Promise<string>;

/**
 * The two belong together: the scene holds the paths, and the manifest records which of the files
 * are temporary.
 */
export interface CollectedExportAssets {
  scene: ExportScene;
  assetManifest: ExportAssetManifest;
}

/**
 * Deletes the files of an export or share that never started. For others, the main process does this. Never rejects.
 */
export async function deleteTemporaryExportAssets(
  assetManifest: ExportAssetManifest | null,
  manifestPath: string | null = null,
): Promise<void> {
  // Only entries marked as temporary are deleted, since the others may be the user's own
  // recordings. A null manifest yields no entries.
  const temporary = assetManifest?.entries.filter(({ isTemporary }) => isTemporary) ?? [];
  // A set, so that a file listed by several entries is deleted once.
  const paths = new Set([
    ...temporary.map(({ durableSource }) => durableSource),
    ...(manifestPath ? [manifestPath] : []),
  ]);
  // One failed deletion doesn't stop the others. Where the bridge offers no `deleteFilePath`,
  // nothing happens.
  await Promise.allSettled([...paths].map((path) => offeredBridge().deleteFilePath?.(path)));
}

/**
 * Processes all items at once, and rejects only when all have ended. A file that is written later would never be
 * deleted.
 */
async function mapUntilAllSettle<Item, Result>(
  items: readonly Item[],
  work: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  // Starts all the work. The next line waits for every item without rejecting, and `Promise.all`
  // then returns the results in the order of the items or rejects if one failed. `Promise.all`
  // alone would reject while other files were still being written.
  const results = items.map(work);
  await Promise.allSettled(results);
  return Promise.all(results);
}

/**
 * An uploaded image takes precedence over a catalogue wallpaper. The source field is taken out
 * first and set again only for an upload, as either desktop or custom.
 */
async function persistBackground(background: BackgroundSettings, persist: Persist): Promise<BackgroundSettings> {
  const { wallpaperUploadSource: _source, ...plain } = background;
  const { wallpaperUploadUrl, wallpaperId } = background;
  if (wallpaperUploadUrl) {
    const isDesktop = isDesktopWallpaperBackground(background);
    const name = isDesktop ? 'desktop-wallpaper' : 'wallpaper-upload';
    const path = await persist('wallpaper-upload', 'wallpaper-upload', wallpaperUploadUrl, 'png', name);
    return { ...plain, wallpaperUploadUrl: path, wallpaperUploadSource: isDesktop ? 'desktop' : 'custom' };
  }
  // The returned path is ignored on purpose: the scene keeps its `wallpaperId`, and the file
  // reaches the export through the manifest.
  const catalogueUrl = wallpaperId && getWallpaperFullUrl(wallpaperId);
  if (catalogueUrl) {
    await persist(
      `wallpaper-library-${wallpaperId}`,
      'wallpaper-library',
      catalogueUrl,
      'webp',
      `wallpaper-${wallpaperId}`,
    );
  }
  return plain;
}

/**
 * Conditional spreads leave absent fields absent. Layers that aren't images, or have no source,
 * pass through unchanged. Ids combine filler and layer, so layers of different fillers don't
 * collide.
 */
async function persistFiller(filler: FillerBlock, persist: Persist): Promise<FillerBlock> {
  const { id, backgroundUploadUrl: url, layers } = filler;
  return {
    ...filler,
    ...(url && { backgroundUploadUrl: await persist(`filler-background-${id}`, 'filler-background', url, 'png') }),
    ...(layers && {
      layers: await mapUntilAllSettle(layers, async (layer) =>
        layer.type === 'image' && layer.src
          ? { ...layer, src: await persist(`filler-layer-${id}-${layer.id}`, 'filler-layer-image', layer.src, 'png') }
          : layer,
      ),
    }),
  };
}

/** Writes all images in an object to files. Returns a copy of the object with their paths. */
async function persistOtherPictures<Holder extends object>(holder: Holder, persist: Persist): Promise<Holder> {
  const paths = new Map<string, string>();
  await mapUntilAllSettle(listMediaUrls(holder, 'image'), async (url, index) => {
    paths.set(url, await persist(`picture-${index}`, 'picture', url, 'png'));
  });
  // URLs without a stored path, such as those of other media kinds, stay as they are.
  return mapMediaUrls(holder, ({ url }) => paths.get(url) ?? url);
}

async function persistScene(scene: ExportScene, persist: Persist): Promise<ExportScene> {
  // These four are taken out because they get their own ids and kinds below. Left in `others`,
  // their images would also be stored as general pictures.
  const { backgroundRasterUrl, settings, imageOverlays, fillerBlocks, ...others } = scene;
  const rasterKind = 'wallpaper-effects-background';
  // The general pictures come first, so that the specific fields after them overwrite the copies
  // from `others`. Awaiting one group before the next means that after a failure no later group
  // starts. The ids for voiceovers and cameras must match the keys of the progress map in
  // `collectExportAssets`, or their progress would be dropped.
  return {
    ...(await persistOtherPictures(others, persist)),
    videoSrc: await persist('primary-video', 'primary-video', scene.videoSrc, 'mp4'),
    videoSources: await mapUntilAllSettle(scene.videoSources, (source, index) =>
      persist(`video-source-${index}`, index === 0 ? 'primary-video' : 'secondary-video', source, 'mp4'),
    ),
    voiceoverSegments: await mapUntilAllSettle(scene.voiceoverSegments, async (clip, index) => ({
      ...clip,
      audioUrl: await persist(`voiceover-${clip.id}`, 'voiceover-audio', clip.audioUrl, 'm4a', `voiceover-${index}`),
    })),
    cameraSegments: await mapUntilAllSettle(scene.cameraSegments, async (clip, index) => ({
      ...clip,
      videoUrl: await persist(`camera-${clip.id}`, 'camera-video', clip.videoUrl, 'mp4', `camera-${index}`),
    })),
    imageOverlays: await mapUntilAllSettle(imageOverlays, async (overlay) =>
      overlay.src
        ? { ...overlay, src: await persist(`image-overlay-${overlay.id}`, 'image-overlay', overlay.src, 'png') }
        : overlay,
    ),
    settings: { ...settings, background: await persistBackground(settings.background, persist) },
    ...(backgroundRasterUrl && {
      backgroundRasterUrl: await persist(rasterKind, rasterKind, backgroundRasterUrl, 'png'),
    }),
    fillerBlocks: await mapUntilAllSettle(fillerBlocks, (filler) => persistFiller(filler, persist)),
  };
}

/**
 * Returns a copy of the scene in which all media are files. `onProgress` follows the clips, which may have to be
 * converted.
 */
export async function collectExportAssets(
  scene: ExportScene,
  signal: AbortSignal | undefined,
  options: { normalizeForNativeHelperMedia: boolean; onProgress?: ((fraction: number) => void) | undefined },
): Promise<CollectedExportAssets> {
  const registry = createExportAssetRegistry(options);
  // Each clip starts at 0, so the average counts the clips that haven't begun yet.
  const fractions = new Map<string, number>([
    ...scene.voiceoverSegments.map(({ id }) => [`voiceover-${id}`, 0] as const),
    ...scene.cameraSegments.map(({ id }) => [`camera-${id}`, 0] as const),
  ]);
  // Reports the mean over the clips and ignores other assets. With four clips, one of them half
  // done, it reports 0.5 / 4 = 0.125. The early return also guarantees that the map isn't empty,
  // which `reduce` without an initial value needs.
  const report = (id: string, fraction: number) => {
    if (!fractions.has(id)) return;
    fractions.set(id, fraction);
    options.onProgress?.([...fractions.values()].reduce((sum, share) => sum + share) / fractions.size);
  };
  // The file name defaults to the id. Voiceovers and cameras pass a name with their index instead,
  // while their id still identifies the progress.
  const persist: Persist = (id, kind, source, fallbackExtension, suggestedBaseName = id) =>
    registry.persistAsset({ id, kind, source, suggestedBaseName, fallbackExtension }, signal, (fraction) =>
      report(id, fraction),
    );
  const listAssets = (): ExportAssetManifest => ({ schemaVersion: 1, entries: registry.listEntries() });
  try {
    // The scene is awaited before the entries are listed, so the manifest includes everything that
    // was stored. The `await` inside the `try` also lets the handler below catch a rejection.
    return { scene: await persistScene(scene, persist), assetManifest: listAssets() };
  } catch (error) {
    // Lists the entries again, since those stored before the failure are the ones to delete. The
    // cleanup never rejects, so the original error is the one that reaches the caller.
    await deleteTemporaryExportAssets(listAssets());
    throw error;
  }
}
