/*
 * Works out what saving a project has to write, without writing anything itself. Small local
 * functions choose a file name for each piece of media, add the matching copy or upload to shared
 * lists, and return the name. The copied document gets these names in place of its URLs, first for
 * the media with fixed names, then for all that remains in one last pass. Videos that no segment
 * or recoverable paragraph uses are not copied, and their words, cursor positions and strokes are
 * dropped where possible.
 */
import type { CursorData } from '#contracts/capture/cursor-data';
import type { ProjectFileOperation } from '#contracts/editing/project-bundle';
import { assetSourceToPath } from '#page-services/media/local-asset-url';
import { isDesktopWallpaperAssetUrl } from '#render-model/wallpaper/wallpapers';
import { getTimeMaps } from '../../document/derived';
import { pickPieces, STORED_PIECES } from '../../document/document-pieces';
import { merge } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { formatMinutesSeconds } from '../../timeline/time-labels';
import { listMediaUrls, type MediaKind, type MediaReference, mapMediaUrls } from '../media/media-urls';
import { keepTracksOf, keepWordsOf, listNeededVideos } from './needed-videos';
import {
  cardBackgroundKey,
  cardLayerKey,
  dataUrlExt,
  extensionOf,
  findBundleOfAsset,
  isProjectAssetFilename,
} from './project-assets';
import { PROJECT_FILE_VERSION, type ProjectFile } from './project-file';

/** An image, camera video or voiceover that will be saved in the project folder. */
interface PlannedAsset {
  kind: MediaKind;
  url: string;
  /**
   * File name that the saved document uses in place of the URL, so both must change together.
   */
  name: string;
  /** Path of the file to copy, or null for an image whose data the page sends itself. */
  sourcePath: string | null;
  /** Description of the asset for error messages, such as "the background picture". */
  label: string;
}

/**
 * The names inside the file and the targets in the lists come from the same calls, so a name in
 * one has its counterpart in the other, except for unneeded videos, which are named but not
 * copied.
 */
export interface SavePlan {
  file: ProjectFile;
  /** Cursor track, which is saved in a file of its own. */
  cursorData: CursorData | null;
  videoSourceOps: ProjectFileOperation[];
  /**
   * Holds only waveforms that exist, so a position in this list is not the index of a video or
   * voiceover.
   */
  waveformOps: ProjectFileOperation[];
  assets: PlannedAsset[];
}

/** Replaces special characters. Ids in other people's projects may contain anything. */
const safeName = (name: string) => name.replace(/[^\w-]/g, '_');

/** Plans the files of a project folder. All videos and voiceovers of the document must already have file paths. */
export function planSave(document: RecordingProjectState): SavePlan {
  // Needed only for the times in labels. Image overlays store video time, while messages should
  // show the time on the timeline.
  const { videoToTimelineTime, fillerTimelineRangesById } = getTimeMaps(document);
  const assets: PlannedAsset[] = [];
  const waveformOps: ProjectFileOperation[] = [];

  function addImage(url: string, stem: string, label: string): string {
    // An image that is already in a project folder keeps its file. Checkpoints that refer to the file stay valid.
    const filePath = url.startsWith('lumarek-file:') ? assetSourceToPath(url) : '';
    // Only a file inside the assets folder of a project is copied by path. For blob and data URLs
    // the path is empty, which gives null, so the page sends the data.
    const sourcePath = findBundleOfAsset(filePath) ? filePath : null;
    // A PNG data URL gives "png", a project file "wallpaper.jpg" gives "jpg", and a blob URL,
    // which reveals no type here, falls back to "png".
    const extension = url.startsWith('data:') ? dataUrlExt(url) : extensionOf(sourcePath ?? '', 'png');
    const name = `${safeName(stem)}.${extension}`;
    assets.push({ kind: 'image', url, name, sourcePath, label });
    return name;
  }

  function addClip(kind: 'camera' | 'voiceover', url: string, stem: string, label: string): string {
    // The kind selects the map, cameraPathByUrl or voiceoverPathByUrl. The lookup relies on the
    // precondition that every clip already has a path.
    const sourcePath = document[`${kind}PathByUrl`][url]!;
    const name = `${stem}.${extensionOf(sourcePath, kind === 'camera' ? 'mp4' : 'm4a')}`;
    assets.push({ kind, url, name, sourcePath, label });
    return name;
  }

  // Returns null for a missing waveform instead of skipping it, which keeps the lists of names
  // aligned with the indexes of videos and voiceovers.
  function addWaveform(src: string | null | undefined, dest: string): string | null {
    if (src) waveformOps.push({ src, dest });
    return src ? dest : null;
  }

  const neededVideos = listNeededVideos(document);
  // Unneeded videos stay in the list of names, so that no index changes.
  const videos = document.videoSourcePaths.map((src, index) => ({
    src,
    dest: `video-${index}.${extensionOf(src, 'mp4')}`,
  }));
  // Filters after naming. With three videos of which 0 and 2 are needed, the file lists video-0,
  // video-1 and video-2, but only the first and last are copied.
  const videoSourceOps = videos.filter((_, index) => neededVideos.has(index));
  const cameraUrls = listMediaUrls(document, 'camera');
  const cameraNames = new Map(
    cameraUrls.map((url, index) => [
      url,
      addClip('camera', url, cameraUrls.length === 1 ? 'camera' : `camera-${index}`, 'a camera video'),
    ]),
  );
  // Names come from the clip index, so two clips that share a URL still get a file each.
  const voiceoverSegments = document.voiceoverSegments.map((clip, index) => ({
    ...clip,
    audioUrl: addClip(
      'voiceover',
      clip.audioUrl,
      `voiceover-${index}`,
      `the voiceover at ${formatMinutesSeconds(clip.startTime)}`,
    ),
  }));

  const { background } = document.settings;
  const wallpaperUrl = background.wallpaperUploadUrl;
  // A stored source wins. The URL is examined only if none is stored, and the result decides both
  // the file name and the source that is saved.
  const isDesktopPicture =
    (background.wallpaperUploadSource ?? (isDesktopWallpaperAssetUrl(wallpaperUrl) ? 'desktop' : null)) === 'desktop';
  const wallpaperFilename = wallpaperUrl
    ? addImage(wallpaperUrl, isDesktopPicture ? 'desktop-wallpaper' : 'wallpaper', 'the background picture')
    : null;

  const imageOverlayFilenames: Record<string, string> = {};
  const imageOverlays = document.imageOverlays.map((overlay) => {
    if (!overlay.src) return overlay;
    const src = addImage(
      overlay.src,
      `image-overlay-${overlay.id}`,
      `the image overlay at ${formatMinutesSeconds(videoToTimelineTime(overlay.startTime))}`,
    );
    // The key is the unchanged id, while the file name has special characters replaced: id "a b"
    // leads to "image-overlay-a_b.png" under the key "a b".
    imageOverlayFilenames[overlay.id] = src;
    return { ...overlay, src };
  });

  const fillerImageFilenames: Record<string, string> = {};
  // Records the name under its key and also returns it, so the card and the lookup table always
  // agree.
  function addCardImage(key: string, ...image: Parameters<typeof addImage>): string {
    fillerImageFilenames[key] = addImage(...image);
    return fillerImageFilenames[key];
  }
  const fillerBlocks = document.fillerBlocks.map((card) => {
    const place = `the title card at ${formatMinutesSeconds(fillerTimelineRangesById[card.id]?.timelineStart ?? 0)}`;
    return merge(card, {
      backgroundUploadUrl:
        card.backgroundUploadUrl &&
        addCardImage(
          cardBackgroundKey(card.id),
          card.backgroundUploadUrl,
          `filler-${card.id}-bg`,
          `the background of ${place}`,
        ),
      layers: card.layers?.map((layer) => {
        if (layer.type !== 'image' || !layer.src) return layer;
        const stem = `filler-${card.id}-layer-${layer.id}`;
        return {
          ...layer,
          src: addCardImage(cardLayerKey(card.id, layer.id), layer.src, stem, `an image on ${place}`),
        };
      }),
    });
  });

  /** Names media that has no name yet, such as camera videos in deleted paragraphs and other kinds of images. */
  function nameRemainingMedia({ kind, url }: MediaReference): string {
    // Names given above pass through unchanged. Without this check, those images would be added a
    // second time under another name.
    if (!url || isProjectAssetFilename(url)) return url;
    // The number of planned assets grows with every image, so names differ: with 4 assets planned
    // this is "picture-4", and the next one "picture-5".
    if (kind === 'image') return addImage(url, `picture-${assets.length}`, 'a picture');
    const cameraName = cameraNames.get(url);
    // Stops the save, because a URL left in the file could not be matched to a saved asset.
    if (!cameraName) throw new Error(`"${url}" has no place in a project.`);
    return cameraName;
  }

  const { cursorData, annotationData } = keepTracksOf(neededVideos, document);
  // Building this object also fills the lists: waveforms are added while their names are listed,
  // and remaining images during the final mapping. Voiceover waveforms are looked up through the
  // original segments, since the renamed ones no longer hold URLs. The null cursor track comes
  // after the spread so that it wins; the track travels separately.
  const file: ProjectFile = {
    version: PROJECT_FILE_VERSION,
    projectName: document.projectName,
    savedAt: new Date().toISOString(),
    ...pickPieces(document, ['projectId', 'recordingResolution', 'displayDimensions']),
    videoSourceFilenames: videos.map(({ dest }) => dest),
    audioWaveformFilenames: videos.map((_, index) =>
      addWaveform(neededVideos.has(index) ? document.audioWaveformPaths[index] : null, `audio-waveform-${index}.json`),
    ),
    cameraVideoFilename: cameraNames.size === 1 ? [...cameraNames.values()][0]! : null,
    voiceoverFilenames: voiceoverSegments.map(({ audioUrl }) => audioUrl),
    voiceoverWaveformFilenames: document.voiceoverSegments.map(({ audioUrl }, index) =>
      addWaveform(
        document.voiceoverWaveformPathBySource[document.voiceoverPathByUrl[audioUrl]!],
        `voiceover-waveform-${index}.json`,
      ),
    ),
    wallpaperFilename,
    imageOverlayFilenames,
    fillerImageFilenames,
    ...mapMediaUrls(
      {
        ...pickPieces(document, STORED_PIECES),
        ...keepWordsOf(neededVideos, document),
        annotationData,
        fillerBlocks,
        imageOverlays,
        voiceoverSegments,
        settings: {
          ...document.settings,
          background: merge(background, {
            wallpaperUploadUrl: wallpaperFilename ?? undefined,
            wallpaperUploadSource: wallpaperFilename ? (isDesktopPicture ? 'desktop' : 'custom') : undefined,
          }),
        },
      },
      nameRemainingMedia,
    ),
    cursorData: null,
    cursorDataFilename: cursorData && 'cursor-data.json',
  };
  return { file, cursorData, videoSourceOps, waveformOps, assets };
}
