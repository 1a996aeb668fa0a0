import type { FrameBubble } from '#render-model/compose/frame-scene';
import type { CameraOverlayRect } from '#render-model/frame/camera-bubble-layout';
import type { WorkerCameraOverlayFramePayload } from './worker-protocol';

/** A bubble that the page has placed on the export's canvas, for a composer that works on the reference canvas. */
export function toFrameBubble(
  overlay: WorkerCameraOverlayFramePayload,
  picture: ImageBitmap,
  layoutScale: number,
): FrameBubble {
  const toRect = ({ x, y, w, h, radius, aspect }: Omit<CameraOverlayRect, 'isScreen'>): CameraOverlayRect => ({
    x: x / layoutScale,
    y: y / layoutScale,
    w: w / layoutScale,
    h: h / layoutScale,
    radius: radius / layoutScale,
    aspect,
    isScreen: overlay.drawFullscreen,
  });
  const ghostRects = (overlay.ghostRects ?? []).map((ghost) => ({ rect: toRect(ghost), alpha: ghost.alpha }));
  return {
    picture,
    mirrored: overlay.mirrored,
    place: () => ({ rect: toRect(overlay), opacity: overlay.opacity, ghostRects }),
  };
}
