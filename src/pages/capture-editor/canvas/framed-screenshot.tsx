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

/** Has the browser report when the screenshot was first painted, which is when opening the editor is over. */
const PAINT_TIMING = { elementtiming: 'screenshot' };

interface FramedScreenshotProps {
  url: string;
  pngSize: Size;
  video: FrameSettings;
  metrics: CaptureCanvasMetrics;
  onLoad: (image: HTMLImageElement) => void;
}

/** Shadow, inset band, screenshot and stroke as elements, so that a slider never waits for the page to paint pixels. */
export const FramedScreenshot = memo(function FramedScreenshot(props: FramedScreenshotProps) {
  const { url, pngSize, video, metrics, onLoad } = props;
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const { inset, borderRadius, strokeWidth, shadowLayers } = resolveCaptureFrameMetrics(
    { video },
    displayScaleOf(metrics),
  );
  const { shadow, stroke } = video;
  const shadows = shadowLayers.map(
    (layer) => `0 ${layer.offsetY}px ${layer.blur}px ${layer.spread}px ${resolveShadowColor(shadow, layer)}`,
  );
  const strokeColor = hexToRgba(stroke.color, stroke.opacity ?? 100, '#000000');
  const strokeSide = stroke.position === 'inside' ? 'inset' : '';
  const frameShape = { inset: -inset, borderRadius };

  return (
    <div className={styles.placed} style={placeStyle(metrics.imageRect)}>
      <div
        className={styles.placed}
        style={{
          ...frameShape,
          background: video.inset?.enabled ? resolveInsetColor(video.inset) : undefined,
          boxShadow: shadow.enabled ? shadows.join(', ') : undefined,
        }}
      />
      <div className={styles.fill} style={{ borderRadius }}>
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
      {stroke.enabled && (
        <div
          className={styles.placed}
          style={{ ...frameShape, boxShadow: `${strokeSide} 0 0 0 ${strokeWidth}px ${strokeColor}` }}
        />
      )}
    </div>
  );
});
