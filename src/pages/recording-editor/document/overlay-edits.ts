import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { Patch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, ImageOverlay, Overlay, TextOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { difference } from '#render-model/base/vectors';
import { changeFrame, fitImageOverlay, isSameShape, resizeInPlace } from '#render-model/overlays/overlay-frame';
import { fitTextOverlay } from '#render-model/text/text-overlay-geometry';
import { DEFAULT_TEXT_OVERLAY } from '#render-model/text/text-overlay-style';
import { findOverlayOverlapRanges, type Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { clampRect, moveRectWithin, roomAround } from '#shared/boxes/unit-geometry.ts';
import { chooseCellSize, keepBlurStrength, USUAL_CELL_PX } from './blur-strength';
import { getVideoFootage } from './derived';
import { fitToOwnFrame, getFrameAspect, getFrameDimensions, UNKNOWN_FRAME } from './overlay-frames';
import { changeById, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

export interface OverlayOfKind {
  blur: BlurOverlay;
  image: ImageOverlay;
  text: TextOverlay;
}
export type OverlayKind = keyof OverlayOfKind;

/** Preferred width or height of a new overlay in pixels of the video, and its limits as fractions of the frame. */
type BoxLength = { px: number; min: number; max: number };

interface OverlayKindConfig<Item> {
  defaultSettings: Omit<Item, keyof Overlay>;
  defaultBoxSize: Record<keyof Size, BoxLength>;
  setIsEditingAfterAdd: boolean;
  constrainPositionToFrame: boolean;
}

export const OVERLAY_KIND_CONFIGS: { [Kind in OverlayKind]: OverlayKindConfig<OverlayOfKind[Kind]> } = {
  blur: {
    defaultSettings: { pixelSize: USUAL_CELL_PX, cornerRadius: 0, animationStyle: 'fade' },
    defaultBoxSize: { width: { px: 240, min: 0.08, max: 0.7 }, height: { px: 80, min: 0.05, max: 0.5 } },
    setIsEditingAfterAdd: false,
    constrainPositionToFrame: true,
  },
  image: {
    defaultSettings: {
      src: '',
      animation: 'fade',
      animationDuration: 0.4,
      animationSettings: {
        delay: 0,
        duration: 0.4,
        blur: 0,
        offsetY: 12,
        scaleFrom: 1,
        shakeIntensity: 10,
        shakeFrequency: 4,
      },
    },
    defaultBoxSize: { width: { px: 200, min: 0.05, max: 0.5 }, height: { px: 200, min: 0.05, max: 0.5 } },
    setIsEditingAfterAdd: true,
    constrainPositionToFrame: true,
  },
  text: {
    defaultSettings: DEFAULT_TEXT_OVERLAY,
    defaultBoxSize: { width: { px: 420, min: 0.1, max: 0.9 }, height: { px: 82, min: 0.05, max: 0.5 } },
    setIsEditingAfterAdd: true,
    constrainPositionToFrame: false,
  },
};

/** Kinds of overlays. Earlier ones get the timeline's upper lane first. */
export const OVERLAY_KINDS = Object.keys(OVERLAY_KIND_CONFIGS) as OverlayKind[];

const ROUNDING_ERROR = 1e-9;
export const SHORTEST_OVERLAY_SECONDS = 1;
const SMALLEST_BOX: Size = { width: 0.005, height: 0.005 };
const END_MARGIN_SECONDS = 0.05;

export const getOverlays = <Kind extends OverlayKind>(document: Project, kind: Kind) =>
  document[`${kind}Overlays`] as readonly OverlayOfKind[Kind][];

const withOverlays = (document: Project, kind: OverlayKind, overlays: readonly Overlay[]) =>
  merge(document, { [`${kind}Overlays`]: overlays });

/** Applies a change to the overlays of each kind. */
export const changeOverlays = (
  document: Project,
  change: (overlays: readonly Overlay[], kind: OverlayKind) => readonly Overlay[],
): Project =>
  merge(
    document,
    Object.fromEntries(OVERLAY_KINDS.map((kind) => [`${kind}Overlays`, change(getOverlays(document, kind), kind)])),
  );

const changeOverlay = (document: Project, kind: OverlayKind, id: string, change: (item: Overlay) => Overlay | null) =>
  withOverlays(document, kind, changeById(getOverlays(document, kind), id, change));

/**
 * Returns the first span with less than two overlays. It may contain cuts, but no title card. Searches from the playhead
 * to the end, and then from the start.
 */
function findFreeWindow(document: Project, time: VideoTime): Span<VideoTime> | null {
  const footage = getVideoFootage(document);
  const { stretches } = footage;
  const playhead = footage.toFootage(clamp(time, 0, document.duration - END_MARGIN_SECONDS));
  // A playhead at a title card belongs to the footage after it, which the preview shows.
  const following = stretches.findIndex(({ endTime }) => playhead < endTime - TIME_TOLERANCE_SECONDS);
  const own = stretches.at(following);
  if (!own) return null;
  const ownSeconds = own.endTime - own.startTime;
  const shortest = clamp(0.16 * ownSeconds, SHORTEST_OVERLAY_SECONDS, 2);
  const desired = clamp(0.22 * ownSeconds, shortest, 5);
  const { blurOverlays: blur, imageOverlays: image, textOverlays: text } = document;
  const blocked = findOverlayOverlapRanges({ blur, image, text }).flatMap(footage.findParts);

  const first = stretches.indexOf(own);
  for (const stretch of [...stretches.slice(first), ...stretches.slice(0, first)]) {
    let startTime =
      stretch === own ? clamp(playhead, stretch.startTime, stretch.endTime - shortest) : stretch.startTime;
    const stretchEnd = { startTime: stretch.endTime, endTime: stretch.endTime };
    for (const obstacle of [...blocked.filter((part) => part.stretch === stretch), stretchEnd]) {
      const room = obstacle.startTime - startTime;
      if (room >= shortest - TIME_TOLERANCE_SECONDS) {
        return footage.toTime({ startTime, endTime: startTime + Math.min(desired, room) });
      }
      startTime = Math.max(startTime, obstacle.endTime);
    }
  }
  return null;
}

/** Adds an overlay in the middle of the frame, if there is a free span in the video. */
export function addOverlay(document: Project, kind: OverlayKind, id: string, playhead: VideoTime): Project {
  const range = findFreeWindow(document, playhead);
  if (!range) return document;
  const { defaultBoxSize, defaultSettings } = OVERLAY_KIND_CONFIGS[kind];
  const frame = getFrameDimensions(document, range.startTime) ?? UNKNOWN_FRAME;
  const getFraction = (side: keyof Size) => {
    const { px, min, max } = defaultBoxSize[side];
    return clamp(px / frame[side], min, max);
  };
  const [width, height] = [getFraction('width'), getFraction('height')];
  const overlay = { id, ...range, x: (1 - width) / 2, y: (1 - height) / 2, width, height, ...defaultSettings };
  const added = kind === 'blur' ? { ...overlay, pixelSize: chooseCellSize(document, overlay) } : overlay;
  return withOverlays(document, kind, [...getOverlays(document, kind), added]);
}

/**
 * Changes an overlay as it is displayed in a frame with the given aspect ratio. The default is the frame of the clip
 * where the overlay begins.
 */
const changeShownOverlay = (
  document: Project,
  kind: OverlayKind,
  id: string,
  frameAspect: number | undefined,
  change: (shown: Overlay) => Overlay,
): Project =>
  changeOverlay(document, kind, id, (stored) => {
    const ownAspect = getFrameAspect(document, stored.startTime);
    if (kind === 'blur' || !frameAspect || !ownAspect) return change(stored);
    const overlay = kind === 'image' ? fitToOwnFrame(stored as ImageOverlay) : stored;
    if (isSameShape(frameAspect, ownAspect)) return change(overlay);
    const shown =
      kind === 'text'
        ? fitTextOverlay(overlay as TextOverlay, frameAspect, ownAspect)
        : fitImageOverlay(overlay as ImageOverlay, frameAspect, ownAspect);
    const changed = change(shown);
    const isMoved = changed.width === shown.width && changed.height === shown.height;
    if (!isMoved) return changeFrame(changed, frameAspect, ownAspect);
    const moved = resizeInPlace(changed, overlay);
    // Keeps the stored position on an axis that the user hasn't changed. Otherwise an overlay that fills the displayed
    // frame would lose the side on which it was placed.
    const isStill = (axis: keyof Point) => Math.abs(changed[axis] - shown[axis]) < ROUNDING_ERROR;
    return merge(moved, { x: isStill('x') ? overlay.x : moved.x, y: isStill('y') ? overlay.y : moved.y });
  });

export const updateOverlay = <Kind extends OverlayKind>(
  document: Project,
  kind: Kind,
  id: string,
  patch: Patch<OverlayOfKind[Kind]>,
  frameAspect?: number,
): Project => {
  const updated = changeShownOverlay(document, kind, id, frameAspect, (overlay) =>
    merge(overlay, patch as Patch<Overlay>),
  );
  // Adapts the cells of a blur, which may have moved to a clip that is displayed larger.
  return kind === 'blur' ? keepBlurStrength(document, updated) : updated;
};

export const removeOverlay = (document: Project, kind: OverlayKind, id: string): Project =>
  changeOverlay(document, kind, id, () => null);

export const moveOverlay = (
  document: Project,
  kind: OverlayKind,
  id: string,
  place: Point,
  frameAspect?: number,
): Project =>
  changeShownOverlay(document, kind, id, frameAspect, (overlay) =>
    OVERLAY_KIND_CONFIGS[kind].constrainPositionToFrame
      ? merge(overlay, moveRectWithin(overlay, difference(place, overlay)))
      : merge(overlay, { x: place.x, y: place.y }),
  );

export const resizeOverlay = (
  document: Project,
  kind: OverlayKind,
  id: string,
  box: Rectangle,
  frameAspect?: number,
): Project =>
  changeShownOverlay(document, kind, id, frameAspect, (overlay) =>
    merge(overlay, clampRect(box, SMALLEST_BOX, roomAround(overlay))),
  );
