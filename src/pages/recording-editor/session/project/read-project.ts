/*
 * Turns a project folder into an editor document. The content is checked, fonts are normalized,
 * and media fields are rewritten in two passes: first to plain file names from the project's
 * lists, then to playable URLs. Between the passes, fields that normally hold URLs hold names
 * inside the project folder. A lost camera video, voiceover or image only marks the result as
 * incomplete, while a lost video source or cursor data file makes the whole read fail.
 */
import { getOwn } from '#contracts/base/get-own';
import { isJsonObject } from '#contracts/base/json';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { normalizeFontFamily } from '#render-model/text/text-fonts';
import { isDesktopWallpaperAssetUrl } from '#render-model/wallpaper/wallpapers';
import { clampZoomLevel } from '#render-model/zoom/zoom-settings';
import { convertHiddenAudioRow } from '../../document/audio-edits';
import { pickPieces, STORED_PIECES } from '../../document/document-pieces';
import { isSameSpan, merge } from '../../document/pieces';
import { createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { getTrimBaseline, limitToSource } from '../../document/segment-edits';
import { keepZoomOutsAtCuts } from '../../document/zoom-edits';
import { probeMedia, toPlaybackUrl } from '../media/media-probes';
import { listMediaReferences, mapMediaUrls } from '../media/media-urls';
import { isCursorData, isReadableFile, readJsonFile } from '../media/side-files';
import { cardBackgroundKey, cardLayerKey, getAssetPath, isProjectAssetFilename, nameOfBundle } from './project-assets';
import { PROJECT_FILE_VERSION, type ProjectFileContent } from './project-file';
import { parseProjectFile } from './project-schema';

type ProjectReading =
  /**
   * `isComplete` is false if a camera video, voiceover or image is missing. The document then lacks the items that used
   * it.
   */
  | { ok: true; document: RecordingProjectState; isComplete: boolean }
  | { ok: false; problem: 'folder' | 'corrupted' | 'version' | 'assets'; cause: unknown };

/**
 * Returns the same object if it has no font family, so no `fontFamily` key is added to it.
 */
const withKnownFont = <Holder extends { fontFamily?: string }>(holder: Holder): Holder =>
  holder.fontFamily ? { ...holder, fontFamily: normalizeFontFamily(holder.fontFamily) } : holder;

/**
 * A card can hold fonts in two places, its own text and its text layers, so both are handled here.
 */
const normalizeProjectFileFonts = (file: ProjectFileContent): ProjectFileContent => ({
  ...file,
  activeSubtitlePreset: withKnownFont(file.activeSubtitlePreset),
  textOverlays: file.textOverlays.map(withKnownFont),
  fillerBlocks: file.fillerBlocks.map((card) =>
    merge(card, {
      textFontFamily: card.textFontFamily && normalizeFontFamily(card.textFontFamily),
      layers: card.layers?.map((layer) => (layer.type === 'text' ? withKnownFont(layer) : layer)),
    }),
  ),
});

/** Placeholder for media that the file's lists don't name. No asset can have this name. */
const UNLISTED = '/';

/**
 * Sets the file names of media by the lists in the project file. Media without a list, such as camera videos, keeps the
 * name in its own record.
 */
function applyListedNames(file: ProjectFileContent) {
  // A listed name wins. Without one, a non-empty own value becomes `UNLISTED`, while an empty one
  // stays empty, because there was no media to lose. For example, an overlay with the source
  // "a.png" but no list entry becomes "/", and later counts as missing.
  const getListedName = (listed: string | null | undefined, own: string) => listed ?? (own && UNLISTED);
  const nameCardImages = (card: FillerBlock) =>
    merge(card, {
      backgroundUploadUrl:
        card.backgroundUploadUrl &&
        getListedName(file.fillerImageFilenames[cardBackgroundKey(card.id)], card.backgroundUploadUrl),
      layers: card.layers?.map((layer) =>
        layer.type === 'image'
          ? { ...layer, src: getListedName(file.fillerImageFilenames[cardLayerKey(card.id, layer.id)], layer.src) }
          : layer,
      ),
    });
  const { background } = file.settings;
  const isDesktopPicture = [background.wallpaperUploadUrl, file.wallpaperFilename].some(isDesktopWallpaperAssetUrl);
  // A stored source takes precedence. Otherwise, the picture counts as a desktop one if either the
  // stored URL or the listed file name is a desktop wallpaper URL.
  const wallpaperSource = background.wallpaperUploadSource ?? (isDesktopPicture ? 'desktop' : undefined);
  const stored = pickPieces(file, STORED_PIECES);
  // The order matters: the general mapping comes first, and the keys after it replace its result
  // for media that has a list. These keys start again from `file`, not from the mapped values.
  // Overlays are matched by id, but voiceovers by position, so the clips and `voiceoverFilenames`
  // must stay in the same order.
  return {
    ...mapMediaUrls(stored, ({ kind, url }) => {
      if (!url || isProjectAssetFilename(url)) return url;
      // A camera URL that isn't an asset name falls back to the project's single camera file name,
      // if there is one. Any other kind becomes the placeholder.
      return (kind === 'camera' && file.cameraVideoFilename) || UNLISTED;
    }),
    fillerBlocks: file.fillerBlocks.map(nameCardImages),
    imageOverlays: file.imageOverlays.map((overlay) => ({
      ...overlay,
      src: getListedName(getOwn(file.imageOverlayFilenames, overlay.id), overlay.src),
    })),
    voiceoverSegments: file.voiceoverSegments.map((clip, index) => ({
      ...clip,
      audioUrl: file.voiceoverFilenames[index] ?? UNLISTED,
    })),
    settings: {
      ...file.settings,
      background: merge(background, {
        wallpaperUploadUrl: file.wallpaperFilename ?? undefined,
        wallpaperUploadSource: file.wallpaperFilename ? wallpaperSource : undefined,
      }),
    },
  };
}

async function loadProjectCursorData(file: ProjectFileContent, projectDir: string) {
  const name = file.cursorDataFilename;
  // Without a usable file name, the cursor data stored inline in the project file is used.
  if (!isProjectAssetFilename(name)) return file.cursorData;
  const cursorData = await readJsonFile(getAssetPath(projectDir, name), `cursor data "${name}"`);
  if (!isCursorData(cursorData)) throw new Error(`cursor data "${name}" is missing or unreadable.`);
  return cursorData;
}

/**
 * Returns the longest possible extent of each segment, limited to the duration of its file. Older projects don't store
 * it.
 */
const readTrimBaselines = (
  { videoSegments, segmentTrimBaselines }: ProjectFileContent,
  sourceDurations: readonly number[],
) =>
  Object.fromEntries(
    videoSegments.map((segment) => {
      // Copies only the times, because `getTrimBaseline` may return the whole segment if no baseline is stored.
      const { startTime, endTime } = getTrimBaseline({ segmentTrimBaselines }, segment);
      const extent = { startTime, endTime };
      const withinFile = limitToSource({ sourceDurations }, segment, extent);
      return [segment.id, isSameSpan(extent, withinFile) ? extent : withinFile];
    }),
  );

/**
 * Paths, URLs, facts and durations share one index, which is what a segment's `sourceIndex` refers
 * to (0 if absent). Missing sources therefore stay in the arrays, since dropping one would shift
 * the others.
 */
async function loadSources(file: ProjectFileContent, projectDir: string) {
  const videoSourcePaths = file.videoSourceFilenames.map((name) => getAssetPath(projectDir, name));
  const videoSources = await Promise.all(videoSourcePaths.map(toPlaybackUrl));
  const [facts, areReadable] = await Promise.all([
    Promise.all(videoSources.map(probeMedia)),
    Promise.all(videoSourcePaths.map(isReadableFile)),
  ]);
  // Only videos with a segment must exist. The video of a removed clip may be missing.
  const isLost = ({ sourceIndex }: VideoSegment) =>
    !areReadable[sourceIndex ?? 0] || !facts[sourceIndex ?? 0]?.duration;
  if (file.videoSegments.some(isLost)) throw new Error('A video source is missing or unreadable.');
  const sourceDurations = facts.map(({ duration }) => duration);
  const segmentTrimBaselines = readTrimBaselines(file, sourceDurations);
  // The leading 0 gives a project without segments the end 0. `Math.max` without arguments would
  // return -Infinity.
  const lastEnd = Math.max(0, ...Object.values(segmentTrimBaselines).map(({ endTime }) => endTime));
  // A single source gives its full file duration. With several, the latest extent counts: ends at
  // 12 and 30 give 30.
  const duration = facts.length === 1 ? facts[0]!.duration : lastEnd;
  return {
    ...{ videoSourcePaths, videoSources, videoSrc: videoSources[0] ?? null },
    sourceDimensions: facts.map(({ dimensions }) => dimensions),
    sourceDurations,
    ...{ duration, segmentTrimBaselines },
  };
}

async function hydrate(file: ProjectFileContent, projectDir: string) {
  const pathOrNull = (name: string | null | undefined) => (name ? getAssetPath(projectDir, name) : null);
  const named = applyListedNames(file);
  const references = listMediaReferences(named);
  // The placeholder is entered as missing from the start. The loop thus skips it and never builds
  // a path from it, but it still makes the project incomplete.
  const urlByName = new Map<string, string | null>([[UNLISTED, null]]);
  const pathByUrl = { camera: {} as Record<string, string>, voiceover: {} as Record<string, string> };
  for (const { kind, url: name } of references) {
    if (urlByName.has(name)) continue;
    const filePath = getAssetPath(projectDir, name);
    const url = kind === 'image' ? toLocalFileUrl(filePath) : await toPlaybackUrl(filePath);
    // An unreadable file keeps its entry with null, which separates it from a name that wasn't
    // looked up yet.
    urlByName.set(name, (await isReadableFile(filePath)) ? url : null);
    if (kind !== 'image') pathByUrl[kind][url] = filePath;
  }
  const [sources, cursorData] = await Promise.all([
    loadSources(file, projectDir),
    loadProjectCursorData(file, projectDir),
  ]);

  // Later entries override earlier ones: defaults, then mapped pieces, then values from the loaded
  // sources, such as the limited trim baselines. Zoom levels are clamped last. The lookup by name
  // can't miss, because the map was filled from the references of the same `named` object.
  const document: RecordingProjectState = {
    ...createRecordingProject(),
    ...mapMediaUrls(named, ({ url: name }) => name && urlByName.get(name)!),
    ...pickPieces(file, ['projectId', 'savedAt', 'recordingResolution', 'displayDimensions']),
    ...sources,
    projectDir,
    projectName: nameOfBundle(projectDir),
    cursorData,
    cameraPathByUrl: pathByUrl.camera,
    voiceoverPathByUrl: pathByUrl.voiceover,
    audioWaveformPaths: sources.videoSources.map((_, index) => pathOrNull(file.audioWaveformFilenames[index])),
    voiceoverWaveformPathBySource: Object.fromEntries(
      file.voiceoverFilenames.flatMap((name, index) => {
        const waveformPath = pathOrNull(file.voiceoverWaveformFilenames[index]);
        return waveformPath ? [[getAssetPath(projectDir, name), waveformPath]] : [];
      }),
    ),
    zoomPoints: file.zoomPoints.map((zoom) => ({ ...zoom, zoomLevel: clampZoomLevel(zoom.zoomLevel) })),
    zoomPresetSettings: { ...file.zoomPresetSettings, zoomLevel: clampZoomLevel(file.zoomPresetSettings.zoomLevel) },
  };
  // Completeness is judged by the references collected before the mapping, since the document no
  // longer shows what it lost.
  return {
    document: keepZoomOutsAtCuts(convertHiddenAudioRow(document)),
    isComplete: references.every(({ url: name }) => urlByName.get(name)),
  };
}

/**
 * Reads a project folder into a document whose media is all in that folder. Never rejects, and changes nothing in the
 * editor.
 */
export async function readProject(folder: string): Promise<ProjectReading> {
  // Tracks the stage that is running, so that the catch block can tell which one failed. Each
  // assignment must come before the step it describes.
  let problem: (ProjectReading & { ok: false })['problem'] = 'folder';
  try {
    const { projectJson, projectDir } = await getPageBridge().openProject(folder);
    problem = 'corrupted';
    const content: unknown = JSON.parse(projectJson);
    if (!isJsonObject(content)) throw new Error('project.json holds no object.');
    problem = 'version';
    // Only the exact current version is accepted, so both older and newer files end here.
    if (content.version !== PROJECT_FILE_VERSION) throw new Error(`project.json has the version ${content.version}.`);
    problem = 'assets';
    // The `await` is essential: spreading the bare promise would add no document, and its
    // rejection would bypass the catch block.
    return { ok: true, ...(await hydrate(normalizeProjectFileFonts(parseProjectFile(content)), projectDir)) };
  } catch (cause) {
    return { ok: false, problem, cause };
  }
}
