/*
 * Builds the framed screenshot from stacked elements in the order shadow, outer stroke, inset
 * area, image, inner stroke. All of them are placed relative to the image's rectangle, with sizes
 * resolved for the current display scale. Neighbouring parts overlap slightly, so that no seam
 * shows between them. An image that fails to load is replaced by a message, while the frame around
 * it stays.
 */
import { memo, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { FrameSettings } from '#contracts/project/project-settings';
import { hexToRgba } from '#render-model/base/colors';
import { resolveCaptureFrameMetrics } from '#render-model/screenshot/capture-framing';
import { placeStyle, uncroppedStyle } from '#shared/boxes/place-style.ts';
import { rectToFractions } from '#shared/boxes/unit-geometry.ts';
import { resolveInsetColor, resolveShadowColor } from '../drawing/frame-drawing';
import { type CaptureCanvasMetrics, displayScaleOf } from '../geometry/canvas-metrics';
import styles from './frame.module.css';

/** Makes the browser report the first paint of the screenshot, which ends the measurement of opening the editor. */
const PAINT_TIMING = { elementtiming: 'screenshot' };

/**
 * How far, in CSS pixels, one part reaches beneath its neighbour to hide the seam.
 */
const SOFT_EDGE_PX = 1.5;

interface FramedScreenshotProps {
  url: string;
  pngSize: Size;
  video: FrameSettings;
  metrics: CaptureCanvasMetrics;
  onLoad: (image: HTMLImageElement) => void;
}

/**
 * The framed screenshot. Its parts are HTML elements instead of a drawing on a canvas, so that sliders take effect at
 * once.
 */
export const FramedScreenshot = memo(function FramedScreenshot(props: FramedScreenshotProps) {
  const { url, pngSize, video, metrics, onLoad } = props;
  // Holds the URL that failed, so a new URL is tried without resetting anything.
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const { inset, borderRadius, strokeWidth, shadowLayers } = resolveCaptureFrameMetrics(
    { video },
    displayScaleOf(metrics),
  );
  const { shadow, stroke } = video;
  // The box that casts the shadow is smaller by the soft edge on each side, so the spread grows by
  // the same amount. A spread of 10 becomes 11.5 around a box that is 1.5 smaller, and the outer
  // edge stays where it was.
  const shadows = shadowLayers.map(
    (layer) =>
      `0 ${layer.offsetY}px ${layer.blur}px ${layer.spread + SOFT_EDGE_PX}px ${resolveShadowColor(shadow, layer)}`,
  );
  const strokeColor = hexToRgba(stroke.color, stroke.opacity ?? 100, '#000000');
  const isStrokeInside = stroke.position === 'inside';
  // Returns the frame's outline, moved inwards by `by`. The frame extends beyond the image by
  // `inset`, hence the negative CSS inset: 20 with `by` 1.5 gives -18.5. The radius shrinks along
  // with it, down to 0 at the least.
  const shrinkFrame = (by: number) => ({ inset: by - inset, borderRadius: Math.max(0, borderRadius - by) });
  // Two antialiased edges that only touch would let the wallpaper show through. So the shadow and an outer stroke begin
  // under the frame, and the frame ends under an inner stroke.
  const underFrame = shrinkFrame(SOFT_EDGE_PX);
  // A translucent stroke would reveal that the frame ends beneath it, so only an opaque one allows
  // the overlap. A missing opacity counts as 100.
  const isOpaqueInside = stroke.enabled && isStrokeInside && (stroke.opacity ?? 100) >= 100;
  // Half the stroke's width is the limit, so the frame's edge stays hidden under thin strokes: a
  // width of 1 gives 0.5, and a width of 6 gives 1.5.
  const overlap = isOpaqueInside ? Math.min(SOFT_EDGE_PX, strokeWidth / 2) : 0;
  const frame = shrinkFrame(overlap);
  // Without an inset, the image itself meets the inner stroke and has to be cut back. With one,
  // the inset area meets the stroke and already has the smaller outline.
  const clipPath =
    overlap > 0 && !video.inset?.enabled ? `inset(${overlap}px round ${frame.borderRadius}px)` : undefined;

  return (
    <div className={styles.placed} style={placeStyle(metrics.imageRect)}>
      {shadow.enabled && <div className={styles.placed} style={{ ...underFrame, boxShadow: shadows.join(', ') }} />}
      {stroke.enabled && !isStrokeInside && (
        <div
          className={styles.placed}
          style={{ ...underFrame, boxShadow: `0 0 0 ${strokeWidth + SOFT_EDGE_PX}px ${strokeColor}` }}
        />
      )}
      {video.inset?.enabled && (
        <div className={styles.placed} style={{ ...frame, background: resolveInsetColor(video.inset) }} />
      )}
      <div className={styles.fill} style={{ borderRadius, clipPath }}>
        {url === failedUrl ? (
          <p className={styles.missing} role="alert">
            This screenshot can't be shown. Its file was moved, deleted or damaged.
          </p>
        ) : (
          <img
            key={url}
            className={styles.placed}
            src={url}
            alt="Screenshot"
            fetchPriority="high"
            crossOrigin="anonymous"
            draggable={false}
            {...PAINT_TIMING}
            style={uncroppedStyle(rectToFractions(metrics.sourceCrop, pngSize))}
            onLoad={({ currentTarget }) => onLoad(currentTarget)}
            onError={() => setFailedUrl(url)}
          />
        )}
      </div>
      {stroke.enabled && isStrokeInside && (
        <div
          className={styles.placed}
          style={{ ...shrinkFrame(0), boxShadow: `inset 0 0 0 ${strokeWidth}px ${strokeColor}` }}
        />
      )}
    </div>
  );
});
