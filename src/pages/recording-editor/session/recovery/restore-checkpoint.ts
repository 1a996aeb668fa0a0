/*
 * Turns a recovery checkpoint back into an editable document. The videos are located first,
 * because without a single one there is nothing to edit and the restore ends with an error. Then
 * the camera, voiceover and image files are located, the URLs in the saved state are replaced by
 * those of the found files, and the sidecars are read. The pieces are finally merged over a fresh
 * project. One finder serves all these lookups, so a project folder is opened at most once per
 * restore.
 */
import { isJsonObject } from '#contracts/base/json';
import { readBoundedResponseArrayBuffer } from '#export-engine/sources/read-bounded-response';
import { assetSourceToPath, toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { convertHiddenAudioRow } from '../../document/audio-edits';
import { pickPieces } from '../../document/document-pieces';
import { type ById, createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { keepZoomOutsAtCuts } from '../../document/zoom-edits';
import { toPlaybackUrl } from '../media/media-probes';
import { listMediaUrls, mapMediaUrls } from '../media/media-urls';
import { fetchExisting, isReadableFile } from '../media/side-files';
import { findBundleOfAsset } from '../project/project-assets';
import { readDeletedParagraphs } from '../project/project-schema';
import { LostVideoError } from '../session-errors';
import { CHECKPOINT_SCHEMA_VERSION, type RecordingRecoveryCheckpoint } from './checkpoint';

/**
 * 67,108,864 bytes, counted on the file as it is stored. A gzip sidecar is measured before it is
 * expanded.
 */
const MAX_SIDECAR_BYTES = 64 * 1024 * 1024;

/**
 * Checks the outer shape only: the version, the kind, and that `state` and `media` are objects.
 * Their fields are not looked at here.
 */
export const isRecordingCheckpoint = (value: unknown): value is RecordingRecoveryCheckpoint =>
  isJsonObject(value) &&
  value.schemaVersion === CHECKPOINT_SCHEMA_VERSION &&
  value.kind === 'recording' &&
  isJsonObject(value.state) &&
  isJsonObject(value.media);

/** Reads a sidecar file. Returns null on failure, so that the rest of the work can be restored. */
async function readSidecar<Content>(filePath: string | undefined, label: string): Promise<Content | null> {
  // A checkpoint without this sidecar is a normal case, so no warning is logged.
  if (!filePath) return null;
  try {
    const response = await fetchExisting(toLocalFileUrl(filePath), label);
    const bytes = new Blob([await readBoundedResponseArrayBuffer(response, { maxBytes: MAX_SIDECAR_BYTES, label })]);
    const text = filePath.endsWith('.gz') ? bytes.stream().pipeThrough(new DecompressionStream('gzip')) : bytes;
    // The `await` keeps a failed download, expansion or parse inside this `try`. Without it, the
    // rejection would reach the caller and end the whole restore.
    return await new Response(text).json();
  } catch (error) {
    console.warn(`[recovery] ${label} could not be restored:`, error);
    return null;
  }
}

/**
 * Creates functions that find a checkpoint's files. After a restart, the page can read a project's files only once it
 * is opened.
 */
function createFileFinder(originalPaths: ById<string>) {
  const bridge = getPageBridge();
  // Holds promises instead of results, so that parallel lookups in the same project share one call
  // of `openProject`.
  const openedBundles = new Map<string, Promise<boolean>>();

  // Resolves to false if the bridge rejects or gives an empty answer. That outcome is remembered
  // too, so a folder that failed isn't tried again during this restore.
  function openBundle(projectDir: string): Promise<boolean> {
    if (!openedBundles.has(projectDir)) {
      openedBundles.set(
        projectDir,
        bridge.openProject(projectDir).then(Boolean, () => false),
      );
    }
    return openedBundles.get(projectDir)!;
  }

  // Tries the file itself, then the path it originally came from, then a new import. With
  // `originalPaths` of `{ '/a.mp4': '/b.mp4' }` and an unreadable `/a.mp4`, the search continues
  // with `/b.mp4`, which has no entry and is therefore imported if it can't be read either. Null
  // means that all of this failed.
  async function findFile(filePath: string): Promise<string | null> {
    const projectDir = findBundleOfAsset(filePath);
    if (projectDir) await openBundle(projectDir);
    if (await isReadableFile(filePath)) return filePath;
    const originalPath = originalPaths[filePath];
    // Imports the user's video again, because the page may have no access to the file after a restart.
    return originalPath ? findFile(originalPath) : bridge.importVideoFile(filePath).catch(() => null);
  }

  return { openBundle, findFile };
}

/**
 * Restores the project of a checkpoint. Clips with missing files are left out. Throws if none of the videos is found.
 */
export async function restoreCheckpoint(checkpoint: RecordingRecoveryCheckpoint): Promise<RecordingProjectState> {
  const { media, state } = checkpoint;
  const { openBundle, findFile } = createFileFinder(media.originalPaths);

  const foundSources = await Promise.all(media.videoSourcePaths.map(findFile));
  // An empty list also ends here, because `every` is true for it. The default below then keeps
  // `firstPath` a string.
  if (foundSources.every((found) => found === null)) {
    const [firstPath = ''] = media.videoSourcePaths;
    throw new LostVideoError(findBundleOfAsset(firstPath) ?? firstPath);
  }
  // A missing video keeps its stored path instead of being dropped, so that the indexes of the
  // other videos don't shift.
  const videoSourcePaths = foundSources.map((found, index) => found ?? media.videoSourcePaths[index]!);
  const videoSources = await Promise.all(videoSourcePaths.map(toPlaybackUrl));

  const clipPaths = { camera: checkpoint.cameraSourcePathsById, voiceover: checkpoint.voiceoverSourcePathsById };
  const pathByUrl = { camera: {} as Record<string, string>, voiceover: {} as Record<string, string> };
  // Camera and voiceover files are entered by their stored path, images by the URL that the state
  // holds. The lookup in `mapMediaUrls` has to use the same keys.
  const urlByStoredPlace = new Map<string, string>();
  for (const kind of ['camera', 'voiceover'] as const) {
    // Several clips can use the same file, so the set avoids looking it up repeatedly.
    for (const storedPath of new Set(Object.values(clipPaths[kind]))) {
      const filePath = await findFile(storedPath);
      if (!filePath) continue;
      const url = await toPlaybackUrl(filePath);
      urlByStoredPlace.set(storedPath, url);
      pathByUrl[kind][url] = filePath;
    }
  }
  for (const url of listMediaUrls(state, 'image').filter((url) => url.startsWith('lumarek-file:'))) {
    const filePath = await findFile(assetSourceToPath(url));
    if (filePath) urlByStoredPlace.set(url, toLocalFileUrl(filePath));
  }

  // Clips are matched through their owner's id and stored path, not through the URL in the state.
  // An image with another scheme, such as a `data:` URL, carries on unchanged. Null marks media
  // that wasn't found.
  const restored = mapMediaUrls(state, ({ kind, url, ownerId }) => {
    if (kind === 'image' && !url.startsWith('lumarek-file:')) return url;
    return urlByStoredPlace.get(kind === 'image' ? url : (clipPaths[kind][ownerId] ?? '')) ?? null;
  });
  // Later entries win: defaults, then the restored state, then the values worked out above.
  // `projectDir` survives only if its folder could be opened; otherwise the document belongs to no
  // project.
  const document = convertHiddenAudioRow({
    ...createRecordingProject(),
    ...restored,
    deletedTranscriptMarkers: readDeletedParagraphs(restored.deletedTranscriptMarkers),
    ...pickPieces(checkpoint, ['projectName', 'projectId', 'showSubtitles', 'activeSubtitlePreset']),
    ...pickPieces(media, ['recordingResolution', 'displayDimensions']),
    savedAt: media.savedAt ?? null,
    projectDir: media.projectDir && (await openBundle(media.projectDir)) ? media.projectDir : null,
    videoSourcePaths,
    videoSources,
    videoSrc: videoSources[0]!,
    cameraPathByUrl: pathByUrl.camera,
    voiceoverPathByUrl: pathByUrl.voiceover,
    cursorSettings: normalizeCursorSettings(state.cursorSettings),
    cursorData: await readSidecar(media.cursorSidecarPath, 'Recovery cursor track'),
    annotationData: await readSidecar(media.annotationSidecarPath, 'Recovery strokes'),
    transcriptData: await readSidecar(checkpoint.transcriptSidecarPath, 'Recovery transcript'),
  });
  return keepZoomOutsAtCuts(document);
}
