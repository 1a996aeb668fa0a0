/**
 * A scene of six seconds with everything that an export can show, each at its own place and time. At 30 frames per
 * second: a moved segment from frame 0, a title card from 30, a second source at double speed from 60, and the first
 * source at half speed from 120, which ends in a zoom.
 */
import path from 'node:path';
import sharp from 'sharp';
import type { Rectangle } from '../../../src/contracts/base/geometry';
import { DEFAULT_CAMERA_SETTINGS } from '../../../src/contracts/capture/camera-bubble';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import { createSampleScene, createSampleSettings } from '../../../src/export-engine/testing/sample-scene';
import { makeNumberedVideo } from '../numbered-video';

/** Position of the video in fractions of the canvas. */
export const VIDEO_PLACE = { x: 1 / 12, y: 1 / 12, width: 10 / 12, height: 10 / 12 };
/**
 * Reaches the right and bottom edges, as 0.75 + 0.25 = 1. `isMirrored` has to agree with
 * `mirrored` in the scene's camera settings.
 */
export const BUBBLE_PLACE = { x: 0.75, y: 0.75, width: 0.25, height: 0.25, isMirrored: true };

/**
 * `card` is the same colour as the title card's `#30C080` in the scene, so the two have to change
 * together.
 */
export const COLORS = { wallpaper: [230, 200, 60], card: [48, 192, 128], image: [250, 250, 30] } as const;

/** Positions of the overlays in fractions of the video. */
export const PLACES = {
  image: { x: 0.05, y: 0.05, width: 0.15, height: 0.15 },
  text: { x: 0.3, y: 0.05, width: 0.3, height: 0.15 },
  blur: { x: 0.02, y: 0.54, width: 0.3, height: 0.16 },
  stroke: { x: 0.7, y: 0.05, width: 0.25, height: 0.15 },
  cursor: { x: 0.1, y: 0.25, width: 0.8, height: 0.12 },
  caption: { x: 0.3, y: 1.01, width: 0.4, height: 0.05 },
} satisfies Record<string, Rectangle>;

/**
 * Returns the path so that the caller can create the picture and get its location in one step.
 */
async function makePicture(file: string, [r, g, b]: readonly [number, number, number]): Promise<string> {
  await sharp({ create: { width: 320, height: 180, channels: 3, background: { r, g, b } } }).toFile(file);
  return file;
}

/**
 * Segment times are those before the change of speed. The segment `fast` spans 2 to 6 but plays
 * for 2 seconds, and `slow` spans 6 to 7 and also plays for 2. With one second each for `moved`
 * and the card, that makes 6 seconds.
 */
export async function makeEveryFeatureScene(folder: string): Promise<ExportScene> {
  // Eight seconds are enough for the segments, which read their sources up to second 6. `source`
  // gives each video its own number.
  const video = (name: string, source: number) =>
    makeNumberedVideo(path.join(folder, name), { seconds: 8, source, width: 640, height: 360 });
  // The files have different names, so they can be created at the same time. `Promise.all` keeps
  // the order of the array, whichever file is finished first. The first name has a space, an
  // umlaut and a `#`, which need escaping in a URL.
  const [first, second, camera, wallpaperUploadUrl, image] = await Promise.all([
    video('first ü #1.mp4', 0),
    video('second.mp4', 1),
    video('camera.mp4', 2),
    makePicture(path.join(folder, 'wallpaper.png'), COLORS.wallpaper),
    makePicture(path.join(folder, 'image.png'), COLORS.image),
  ]);
  const settings = createSampleSettings({ padding: 90, borderRadius: 24, shadow: { enabled: true } });
  // The text is also the id, so the words of a caption have to differ. Each lasts 0.4 seconds:
  // "Hello" from 2.8 to 3.2 and "there" from 3.2 to 3.6, which together fill the caption's time.
  const word = (text: string, timelineStart: number) => ({
    id: text,
    text,
    timelineStart,
    timelineEnd: timelineStart + 0.4,
  });
  // Five points from x = 0.72 to 0.92, inside `PLACES.stroke`. Their timestamps run from 2400 to
  // 2600, the same as the stroke's `startedAt` and `completedAt`.
  const strokePoints = [0, 1, 2, 3, 4].map((step) => ({ x: 0.72 + 0.05 * step, y: 0.12, timestamp: 2400 + 50 * step }));
  // Nested spreads keep the other background settings when the wallpaper is added. The cursor
  // moves from x = 0.15 to about 0.78 at y = 0.28, within `PLACES.cursor`, and is pressed in the
  // points from 480 to 624 ms. The blur's own `y` and `height` come after `PLACES.blur` and
  // replace its values: it starts lower, at 0.57 instead of 0.54, and still ends at 0.7. The
  // voiceover takes its sound from the camera's video.
  return createSampleScene([first, second], {
    settings: { ...settings, background: { ...settings.background, wallpaperUploadUrl } },
    sourceVideoDimensions: { width: 640, height: 360 },
    videoSegments: [
      { id: 'moved', startTime: 0, endTime: 1, sourceStartTime: 5, sourceEndTime: 6 },
      { id: 'fast', startTime: 2, endTime: 6, speed: 2, sourceIndex: 1, sourceStartTime: 0, sourceEndTime: 4 },
      { id: 'slow', startTime: 6, endTime: 7, speed: 0.5, sourceIndex: 0, sourceStartTime: 1, sourceEndTime: 2 },
    ],
    fillerBlocks: [
      {
        id: 'card',
        sequenceIndex: 1,
        duration: 1,
        animationDuration: 0.2,
        backgroundColor: '#30C080',
        text: 'Chapter',
      },
    ],
    zoomPoints: [
      {
        id: 'zoom',
        startTime: 6.35,
        endTime: 9,
        animationDuration: 0.1,
        zoomLevel: 2,
        mode: 'manual',
        centerX: 0.6,
        centerY: 0.4,
      },
    ],
    cursorData: {
      positions: Array.from({ length: 440 }, (_, index) => ({
        x: 0.15 + index / 700,
        y: 0.28,
        timestamp: 16 * index,
        pressed: index >= 30 && index < 40,
      })),
    },
    annotationData: {
      version: 1,
      coordinateSpace: 'video-normalized',
      brush: { radius: 8, fadeDelayMs: 400, fadeDurationMs: 50, lerp: 1, minDistance: 0 },
      strokes: [{ id: 'stroke', color: '#FFFFFF', points: strokePoints, startedAt: 2400, completedAt: 2600 }],
    },
    imageOverlays: [{ id: 'image', src: image, startTime: 3, endTime: 4, animation: 'none', ...PLACES.image }],
    textOverlays: [
      { id: 'text', text: 'Quarterly figures', startTime: 4, endTime: 5, animationStyle: 'none', ...PLACES.text },
    ],
    blurOverlays: [
      {
        id: 'blur',
        startTime: 5,
        endTime: 5.6,
        animationStyle: 'none',
        ...PLACES.blur,
        y: 0.57,
        height: 0.13,
        pixelSize: 60,
      },
    ],
    subtitleCaptions: [
      { id: 'caption', startTime: 2.8, endTime: 3.6, lines: [[word('Hello', 2.8), word('there', 3.2)]] },
    ],
    cameraSegments: [
      {
        id: 'clip',
        startTime: 4,
        endTime: 5,
        videoUrl: camera,
        recordingStartTime: 3,
        originalStartTime: 4,
        originalEndTime: 5,
      },
    ],
    cameraSettingsById: { clip: { ...DEFAULT_CAMERA_SETTINGS, shape: '16:9', padding: 0, radius: 0, mirrored: true } },
    videoAudioSegmentSettingsById: { slow: { volume: 50, fadeOutEnabled: true, endVolume: 0, fadeDuration: 1 } },
    voiceoverSegments: [{ id: 'voice', audioUrl: camera, startTime: 2.5, endTime: 3.5, sourceOffset: 2 }],
  });
}
