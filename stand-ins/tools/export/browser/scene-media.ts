/*
 * Opens the videos, pictures and fonts that a scene needs before its first frame is drawn. The
 * groups load in parallel, and the result is ready when all have settled successfully. A scene
 * video that can't be opened rejects the whole load, while a camera video or picture that fails is
 * reported to the helper and left out. Videos go to the export engine's decoder first and to the
 * translucent one if that gives null.
 */
import { ALL_FORMATS, CanvasSink, Input, type Source } from 'mediabunny';
import { messageOf } from '#contracts/base/message-of';
import { VideoDecoderSource } from '#export-engine/decode/video-decoder-source';
import type { SceneMedia, VideoPictures } from '#export-engine/frames/scene-renderer';
import { createRangedMediaSource } from '#export-engine/sources/media-source';
import { listFillerPictureUrls } from '#render-model/title-cards/title-card-layers';
import type { RenderJob } from '../render-job';
import { createBlockSource } from './block-source';
import { askHelper, urlOfMedia } from './helper-link';

/** Decodes a translucent video's pictures on black. The export engine's own decoder doesn't support transparency. */
async function openTranslucentVideo(file: Source): Promise<VideoPictures | null> {
  const track = await new Input({ source: file, formats: ALL_FORMATS }).getPrimaryVideoTrack();
  // Covers a file without a video track too, since the optional call then gives undefined.
  if (!(await track?.canDecode()) || !track) return null;
  const frames = new CanvasSink(track);
  const firstTime = await track.getFirstTimestamp();
  return {
    videoWidth: await track.getDisplayWidth(),
    videoHeight: await track.getDisplayHeight(),
    async getFrameAtTime(time, clipEndTime) {
      // The clip's end is exclusive: with an end of 5, a time of 5 becomes 4.999999. The first
      // timestamp wins over that limit, because no picture exists before it.
      const { canvas, timestamp } = (await frames.getCanvas(Math.max(firstTime, Math.min(time, clipEndTime - 1e-6))))!;
      return { picture: canvas, pictureId: timestamp };
    },
  };
}

async function openVideo(source: string): Promise<VideoPictures> {
  // The choice depends on the original source, since a local path has become a URL of the helper
  // by the time it is opened.
  const openSource = source.startsWith('/') ? createBlockSource : createRangedMediaSource;
  const url = urlOfMedia(source);
  const video =
    (await VideoDecoderSource.create(url, null, openSource)) ?? (await openTranslucentVideo(openSource(url)));
  if (!video) throw new Error(`"${source}" has no video that can be decoded.`);
  return video;
}

async function loadPicture(source: string): Promise<ImageBitmap> {
  const response = await fetch(urlOfMedia(source));
  // An HTTP error doesn't make fetch reject, so the status is checked before the body is decoded
  // as an image.
  if (!response.ok) throw new Error(await response.text());
  return createImageBitmap(await response.blob());
}

/**
 * Loads a picture or video, or returns null if it can't be opened. The export then lacks it, like the editor's preview.
 */
async function loadOptional<Medium>(
  sources: string[],
  load: (source: string) => Promise<Medium>,
): Promise<Map<string, Medium>> {
  const media = new Map<string, Medium>();
  // Empty and repeated sources are dropped. The rest load one after the other, and a failed one
  // gets no entry in the map.
  for (const source of new Set(sources.filter(Boolean))) {
    try {
      media.set(source, await load(source));
    } catch (error) {
      await askHelper('warning', `"${source}" is left out: ${messageOf(error)}`);
    }
  }
  return media;
}

/** Loads the font under both names by which captions and texts refer to it. */
async function loadFonts(): Promise<void> {
  const bytes = await (await fetch('font')).arrayBuffer();
  // A worker has no document, so the fonts are registered on its global scope. Canvas text doesn't
  // wait for fonts, hence they are loaded before drawing starts.
  const { fonts } = self as unknown as { fonts: FontFaceSet };
  for (const family of ['Inter', 'Inter Variable'])
    fonts.add(await new FontFace(family, bytes, { weight: '100 900' }).load());
}

export async function loadSceneMedia({ scene, wallpaperPath }: RenderJob): Promise<SceneMedia> {
  const pictureSources = [
    wallpaperPath ?? '',
    ...scene.imageOverlays.map(({ src }) => src),
    ...scene.fillerBlocks.flatMap(listFillerPictureUrls),
  ];
  // The videos keep the order of the scene's list, because frames refer to them by index. Cameras
  // and pictures are looked up by their source instead.
  const [sources, cameras, pictures] = await Promise.all([
    Promise.all(scene.videoSources.map(openVideo)),
    loadOptional(
      scene.cameraSegments.map(({ videoUrl }) => videoUrl),
      openVideo,
    ),
    loadOptional(pictureSources, loadPicture),
    loadFonts(),
  ]);
  return { sources, cameras, pictures, wallpaper: pictures.get(wallpaperPath ?? '') ?? null };
}
