import type { Point, Size } from '#contracts/base/geometry';
import type { FrameSettings } from '#contracts/project/project-settings';
import { clamp } from '#render-model/base/numbers';
import {
  clampZoomLevel,
  getRoundedCornerSafeInset,
  getVideoEdgeAlignedRelativeCenter,
} from '#render-model/zoom/zoom-settings';

interface GridPoint extends Point {
  /** Row in the grid, from 0 to 4. */
  row: number;
  column: number;
}

interface GridInput {
  canvas: Size;
  /** Size of the video after the crop. */
  video: Size;
  frame: Pick<FrameSettings, 'aspectRatio' | 'videoScale' | 'borderRadius' | 'padding'>;
  zoomLevel: number;
}

/**
 * Returns the centres that the grid offers. With the outer ones, the zoomed view is aligned with the edge of the canvas
 * or of the video.
 */
export function listGridPoints({ canvas, video, frame, zoomLevel }: GridInput): GridPoint[] {
  const zoom = clampZoomLevel(zoomLevel);
  const padding = Math.max(0, frame.padding);
  const scaleToFit = (side: keyof Size) => Math.max(1, canvas[side] - 2 * padding) / Math.max(1, video[side]);
  const ownScale = frame.aspectRatio === 'custom' ? (frame.videoScale ?? 100) / 100 : 1;
  const scale = Math.min(scaleToFit('width'), scaleToFit('height')) * ownScale;

  function listPositions(side: keyof Size): number[] {
    const backgroundPx = getRoundedCornerSafeInset(frame.borderRadius);
    const aligned = getVideoEdgeAlignedRelativeCenter({
      viewportSize: canvas[side],
      drawSize: video[side] * scale,
      zoom,
      backgroundPx,
    });
    if (aligned >= 0.499999) return [0, 0.25, 0.5, 0.75, 1];
    const margin = 1 / (2 * zoom);
    const edge = clamp(aligned, margin, 0.5);
    return [margin, edge, 0.5, 1 - edge, 1 - margin];
  }

  const columns = listPositions('width');
  const points = listPositions('height').flatMap((y, row) => columns.map((x, column) => ({ x, y, row, column })));
  // Leaves out the outer points if there is no padding, because canvas and video then have the same edges.
  const isInner = (index: number) => index > 0 && index < 4;
  return padding > 0 ? points : points.filter(({ row, column }) => isInner(row) && isInner(column));
}

/** Returns the grid point nearest to a zoom's centre. If several are equally near, the middle one comes first. */
export function findNearestGridPoint(points: readonly GridPoint[], center: Point): GridPoint {
  const distanceOf = ({ x, y }: Point) => Math.hypot(x - center.x, y - center.y);
  return points.reduce(
    (nearest, point) => (distanceOf(point) < distanceOf(nearest) ? point : nearest),
    points[points.length >> 1]!,
  );
}
