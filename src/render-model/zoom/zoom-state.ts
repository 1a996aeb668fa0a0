import type { CropRegion, Point } from '#contracts/base/geometry';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { ZoomMode, ZoomPoint, ZoomPositionMode } from '#contracts/project/zoom-point';
import { easeZoomConnectedMotion, easeZoomInMotion, easeZoomOutMotion } from '../base/easing';
import { lerp } from '../base/numbers';
import { mix } from '../base/vectors';
import { buildSpringSmoothedCursorData } from '../cursor/cursor-smoothing';
import { isValidCrop } from '../frame/canvas-crop';
import { resolveAutoZoomCenter } from './auto-zoom-follow';
import { CONNECTED_ZOOM_MAX_GAP_SECONDS, CONNECTED_ZOOM_MIN_DURATION_SECONDS } from './camera-tuning';
import { INSTANT_SECONDS, type PlannedZoom, planZooms } from './zoom-plan';
import { boundCenterForLevel } from './zoom-settings';

/** The zoomed view in one frame, as an export sends it to its worker. */
export interface ZoomStatePayload {
  zoomLevel: number;
  /** Horizontal centre in fractions of the drawn video. */
  centerX: number;
  centerY: number;
  /** Progress of the zoom from 0 to 1. */
  cameraOverlayBlend: number;
  zoomPositionMode: ZoomPositionMode | null;
  zoomMode: ZoomMode | null;
  snapToVideoEdge: boolean;
  snapToVideoEdgePadding: number | null;
}

export interface ZoomState extends ZoomStatePayload {
  /** True during an animation that is already eased and needs no spring. */
  isTransitioning: boolean;
}

/** Whether the view may move directly from one zoom to the next. */
export type CanConnectZooms = (previousEndTime: RecordingTime, nextStartTime: RecordingTime) => boolean;

interface ZoomOptions {
  /**
   * Cursor track that automatic zooms follow, smoothed by `cursorSettings`. Without a track, they show their own
   * centre.
   */
  cursorData?: CursorData | null | undefined;
  cursorSettings?: CursorSettings | undefined;
  cropRegion?: CropRegion | null | undefined;
  prefersReducedMotion?: boolean;
  canConnect?: CanConnectZooms;
}

interface View {
  center: Point;
  level: number;
  cameraOverlayBlend: number;
}

const REST: View = { center: { x: 0.5, y: 0.5 }, level: 1, cameraOverlayBlend: 0 };

const describe = (
  { center, level, cameraOverlayBlend }: View,
  point: ZoomPoint | null,
  isTransitioning: boolean,
): ZoomState => {
  const bounded = boundCenterForLevel(center, level);
  const isAuto = point?.mode === 'auto';
  return {
    zoomLevel: level,
    centerX: bounded.x,
    centerY: bounded.y,
    cameraOverlayBlend,
    zoomPositionMode: point && !isAuto ? (point.zoomPositionMode ?? 'precise') : null,
    zoomMode: point?.mode ?? null,
    snapToVideoEdge: isAuto && Boolean(point.snapToVideoEdge),
    snapToVideoEdgePadding: (isAuto ? point.snapToVideoEdgePadding : null) ?? null,
    isTransitioning,
  };
};

const move = (from: View, to: View, share: number): View => {
  const start = boundCenterForLevel(from.center, from.level);
  const end = boundCenterForLevel(to.center, to.level);
  return {
    center: mix(start, end, share),
    level: lerp(from.level, to.level, share),
    cameraOverlayBlend: lerp(from.cameraOverlayBlend, to.cameraOverlayBlend, share),
  };
};

/** Data that all zooms of one call share. */
class ZoomLookup {
  constructor(private readonly options: ZoomOptions) {}

  /** Returns what a zoom shows at a time. An auto zoom follows the cursor, and a level of 1 shows the whole picture. */
  private viewAt({ point, level }: PlannedZoom, time: RecordingTime): View {
    if (level === 1) return REST;
    const { cursorData, cursorSettings, cropRegion, prefersReducedMotion } = this.options;
    if (point.mode !== 'auto' || !cursorData)
      return { center: { x: point.centerX, y: point.centerY }, level, cameraOverlayBlend: 1 };
    const request = {
      pathData: cursorSettings ? buildSpringSmoothedCursorData(cursorData, cursorSettings) : cursorData,
      rawData: cursorData,
      zoomLevel: level,
      window: { start: 1000 * point.startTime, end: 1000 * point.endTime },
      crop: isValidCrop(cropRegion) ? cropRegion : null,
    };
    const center = resolveAutoZoomCenter(request, 1000 * time, !prefersReducedMotion);
    return { center, level, cameraOverlayBlend: 1 };
  }

  private steady(zoom: PlannedZoom, time: RecordingTime): ZoomState {
    return describe(this.viewAt(zoom, time), zoom.point, false);
  }

  private zoomIn(zoom: PlannedZoom, previous: PlannedZoom | undefined, time: RecordingTime): ZoomState {
    const { point, easeIn, inEnd } = zoom;
    const held = previous?.point.holdZoom ? previous : undefined;
    const connected = held && this.connect(held, zoom, time);
    if (connected) return connected;
    const share = easeZoomInMotion((time - point.startTime) / easeIn);
    const target = this.viewAt(zoom, lerp(point.startTime, inEnd, share));
    const origin = held ? this.viewAt(held, held.point.endTime) : REST;
    return describe(move(origin, target, share), point, true);
  }

  private zoomOut(zoom: PlannedZoom, time: RecordingTime): ZoomState {
    const share = easeZoomOutMotion((time - zoom.outStart) / zoom.easeOut);
    const held = this.viewAt(zoom, zoom.outStart);
    return describe(move(held, REST, share), zoom.point, true);
  }

  /**
   * Returns the direct movement from a held zoom to the next, or null if they are too far apart or must not be
   * connected.
   */
  private connect(from: PlannedZoom, to: PlannedZoom, time: RecordingTime): ZoomState | null {
    const start = from.point.endTime;
    const end = to.inEnd;
    const gap = to.point.startTime - start;
    const { prefersReducedMotion, canConnect } = this.options;
    if (prefersReducedMotion || gap < 0 || gap > CONNECTED_ZOOM_MAX_GAP_SECONDS) return null;
    if (end - start < CONNECTED_ZOOM_MIN_DURATION_SECONDS || time < start || time > end) return null;
    if (canConnect && !canConnect(start, to.point.startTime)) return null;
    const share = easeZoomConnectedMotion((time - start) / (end - start));
    return describe(move(this.viewAt(from, start), this.viewAt(to, end), share), to.point, true);
  }

  find(zooms: readonly PlannedZoom[], time: RecordingTime): ZoomState {
    for (let index = 0; index < zooms.length; index++) {
      const zoom = zooms[index]!;
      const { point, easeIn, easeOut, inEnd, outStart } = zoom;
      if (time < point.startTime) break;
      if (time <= point.endTime) {
        if (this.options.prefersReducedMotion) return this.steady(zoom, time);
        if (time < inEnd && easeIn > INSTANT_SECONDS) return this.zoomIn(zoom, zooms[index - 1], time);
        if (time >= inEnd && time <= outStart) return this.steady(zoom, time);
        if (time > outStart && easeOut > INSTANT_SECONDS) return this.zoomOut(zoom, time);
      } else if (point.holdZoom) {
        const next = zooms[index + 1];
        if (!next) return this.steady(zoom, point.endTime);
        if (time < next.point.startTime) return this.connect(zoom, next, time) ?? this.steady(zoom, point.endTime);
      }
    }
    return describe(REST, null, false);
  }
}

/**
 * Returns the zoomed view at a time of the recording, in fractions of the recording's crop. Pass the same list of zoom
 * points for each frame, because its plan is cached.
 */
export const getZoomStateAtTime = (
  zoomPoints: readonly ZoomPoint[],
  time: RecordingTime,
  options: ZoomOptions = {},
): ZoomState => new ZoomLookup(options).find(planZooms(zoomPoints), time);
