/*
 * Turns the manifest of an export into the order from which frames, sound and the final file are
 * made. It refuses other manifest versions, then replaces the scene's overlays with those of the
 * overlay plan, whose times refer to the finished video. Next it probes the recordings, settles
 * the reference size and gathers the paths of the media to draw. The order has no pixel format,
 * because that follows from the output format and is chosen later.
 */
import { readFile } from 'node:fs/promises';
import { messageOf } from '#contracts/base/message-of';
import type { ExportScene } from '#contracts/export/export-scene';
import { NATIVE_EXPORT_MANIFEST_VERSION, type NativeExportManifest } from '#contracts/export/native-export-manifest';
import type { Overlay } from '#contracts/project/overlays';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { listFillerPictureUrls } from '#render-model/title-cards/title-card-layers';
import { probeMedia } from './ffmpeg';
import { findFrameFrom, type RenderJob } from './render-job';

interface ExportOrder extends Omit<RenderJob, 'pixelFormat'>, Pick<NativeExportManifest, 'qualityPlan' | 'audioPlan'> {
  /**
   * Paths that the browser may request. They are compared as plain strings, so they must be
   * spelled as in the scene.
   */
  mediaPaths: Set<string>;
}

const probeSource = (source: string) =>
  probeMedia(source).catch((error) => {
    throw new Error(`The recording "${source}" could not be read. ${messageOf(error)}`);
  });

/** Removes a field that released native helpers don't know, so that this replacement draws like them. */
const forgetFrameAspect = <Item extends Overlay>({ frameAspect: _, ...overlay }: Item) => overlay;

/** Reads the parts of an export's manifest that this replacement of the native helper needs. */
export async function readManifest(manifestPath: string): Promise<ExportOrder> {
  const manifest: NativeExportManifest = JSON.parse(await readFile(manifestPath, 'utf8'));
  // Comes before other fields are used, because `JSON.parse` checks only the syntax and the type
  // annotation has no effect at run time.
  if (manifest.manifestVersion !== NATIVE_EXPORT_MANIFEST_VERSION) {
    throw new Error(`Manifests of version ${manifest.manifestVersion} are not supported.`);
  }
  const { qualityPlan, audioPlan, overlayPlan, videoPlan } = manifest;
  const { format, frameRate, resolution, compression } = qualityPlan;
  const hidden = new Set(manifest.scene.hiddenCameraSegmentIds);
  const scene: ExportScene = {
    ...manifest.scene,
    exportSettings: { format, frameRate, resolution, compression },
    fillerBlocks: overlayPlan.fillerBlocks.map(({ startOutputTime, endOutputTime, ...card }) => ({
      ...card,
      duration: (findFrameFrom(endOutputTime, frameRate) - findFrameFrom(startOutputTime, frameRate)) / frameRate,
    })),
    blurOverlays: overlayPlan.blurOverlays,
    imageOverlays: overlayPlan.imageOverlays.map(forgetFrameAspect),
    textOverlays: overlayPlan.textOverlays.map(forgetFrameAspect),
    subtitleCaptions: overlayPlan.subtitleCaptions,
    cameraSegments: sortByStartTime(manifest.scene.cameraSegments.filter(({ id }) => !hidden.has(id))),
  };
  // Probes every source although only the first result is used, so that an unreadable recording
  // ends the export before a frame is drawn.
  const [firstSource] = await Promise.all(scene.videoSources.map(probeSource));
  const referenceSize =
    scene.canvasReferenceDimensions ?? applyCropToCanvasReferenceDimensions(firstSource, scene.cropRegion);
  if (!firstSource || !referenceSize) throw new Error('The export has no video source.');

  const wallpaperPath = overlayPlan.backgroundRasterPath ?? overlayPlan.wallpaperPath;
  // Must include whatever media the workers load, because the `file` route rejects other paths. It
  // is built from the finished scene, so hidden camera segments add nothing to it.
  const mediaPaths = new Set([
    ...scene.videoSources,
    ...scene.cameraSegments.map(({ videoUrl }) => videoUrl),
    ...scene.imageOverlays.map(({ src }) => src),
    ...scene.fillerBlocks.flatMap(listFillerPictureUrls),
    ...(wallpaperPath ? [wallpaperPath] : []),
  ]);
  return { scene, clips: videoPlan.segments, referenceSize, wallpaperPath, qualityPlan, audioPlan, mediaPaths };
}
