/*
 * Turns the editor's state into the input of an export or a share, and tells whether one may
 * start. Derived parts such as paddings, zooms, blurs and captions come from helpers that take the
 * document, while other fields are handed over as they are. Video sources that no segment plays
 * are dropped first, which changes the positions that segments refer to, so sources and segments
 * have to come from the same call. Spreading a list or set copies the list but not its items, so
 * these are still shared with the document.
 */
import type { ExportSettings } from '#contracts/export/export-scene';
import { getEffectiveCanvasCrop } from '#render-model/frame/canvas-crop';
import { getSegmentSourceIndex, listPlayedSources } from '#render-model/timeline/segment-sources';
import { getDrawnPaddings, getPlaybackCursorData, getReferenceVideoDimensions } from '../document/derived';
import { fitBlursToFootage, getDrawnBlurs } from '../document/drawn-blurs';
import { getDrawnZooms } from '../document/drawn-zooms';
import { getDrawnImages, getDrawnTexts } from '../document/overlay-frames';
import { merge } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import { getHeardAudioSettings } from '../document/sound-fades';
import { getShownCameras } from '../document/voiceover-camera';
import { type EditorState, getAudioTrackMode, hasAudioTrack } from '../editor/editor-state';
import { getShownSubtitlePreset, getSubtitleCaptions } from '../transcript/text/derived-text';
import type { ExportInput } from './start/export-scene';

/** Whether there is a video, and no voiceover is being recorded. */
export const canExport = ({ document, view }: EditorState): boolean =>
  document.videoSrc !== null && view.voiceover.phase === 'idle';

/**
 * The three source lists are parallel: one index means the same clip in each of them. They are
 * therefore filtered by the same set of played indexes, and a further list of this kind would need
 * the same filter.
 */
function pickPlayedSources({ videoSegments, ...document }: RecordingProjectState) {
  const played = listPlayedSources(videoSegments);
  const pick = <Item>(items: readonly Item[]) => items.filter((_, index) => played.has(index));
  const indexes = pick([...document.videoSources.keys()]);
  return {
    videoSources: pick(document.videoSources),
    videoSourcePaths: pick(document.videoSourcePaths),
    sourceDimensions: pick(document.sourceDimensions),
    videoSegments: videoSegments.map((segment) => {
      const index = getSegmentSourceIndex(segment);
      // After filtering, `indexes` holds the old index at each new position. If sources 0 and 2 of
      // three are played, it is [0, 2]: a segment of source 0 stays the same object, and one of
      // source 2 gets `sourceIndex` 1.
      return indexes[index] === index ? segment : merge(segment, { sourceIndex: indexes.indexOf(index) });
    }),
  };
}

/**
 * Returns the project as the editor shows it, for an export or a share. Uses the file paths of clips where they are
 * known.
 */
export function getExportInput(state: EditorState, exportSettings: ExportSettings): ExportInput {
  const { document } = state;
  // Measured on the whole document, before unplayed sources are dropped. Source and canvas share
  // this one size.
  const referenceSize = getReferenceVideoDimensions(document);
  const cameras = getShownCameras(document);
  const sources = pickPlayedSources(document);
  // Recorded voiceovers and cameras are known by URL. Where a file path is known for that URL it
  // takes its place, otherwise the URL stays. `placedAt` is removed from voiceovers and doesn't
  // reach the export.
  return {
    projectName: document.projectName,
    ...sources,
    videoSrc: sources.videoSources[0] ?? '',
    sourceVideoDimensions: referenceSize,
    canvasReferenceDimensions: referenceSize,
    ...getDrawnPaddings(document),
    zoomPoints: [...getDrawnZooms(document)],
    cropRegion: document.cropRegion,
    canvasCropRegion: getEffectiveCanvasCrop(document.canvasCropRegion),
    cursorData: getPlaybackCursorData(document),
    cursorSettings: document.cursorSettings,
    hiddenCursorSegmentIds: [...document.hiddenCursorSegmentIds],
    annotationData: document.annotationData,
    includeAudioTrack: hasAudioTrack(state),
    audioTrackMode: getAudioTrackMode(state),
    audioTrackSettings: document.audioTrackSettings,
    videoAudioSegmentSettingsById: getHeardAudioSettings(document),
    mutedVideoAudioSegmentIds: [...document.removedVideoAudioSegmentIds],
    voiceoverSegments: document.voiceoverSegments.map(({ placedAt: _placedAt, ...clip }) => ({
      ...clip,
      audioUrl: document.voiceoverPathByUrl[clip.audioUrl] ?? clip.audioUrl,
    })),
    cameraSegments: cameras.cameraSegments.map((clip) => ({
      ...clip,
      videoUrl: document.cameraPathByUrl[clip.videoUrl] ?? clip.videoUrl,
    })),
    cameraSettingsById: cameras.cameraSettingsById,
    hiddenCameraSegmentIds: [...document.hiddenCameraSegmentIds],
    fillerBlocks: [...document.fillerBlocks],
    blurOverlays: [...getDrawnBlurs(fitBlursToFootage(document))],
    imageOverlays: [...getDrawnImages(document)],
    textOverlays: [...getDrawnTexts(document)],
    subtitleCaptions: [...getSubtitleCaptions(document)],
    subtitlePreset: getShownSubtitlePreset(document),
    exportSettings,
    exportPerformanceMode: 'auto',
    exportWorkerJobMode: 'auto',
    exportDecoderMode: 'auto',
  };
}
