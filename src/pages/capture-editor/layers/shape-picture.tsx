import type { ComponentProps } from 'react';
import { MARKER_FONT_FAMILY, MARKER_FONT_WEIGHT, MARKER_TEXT_COLOR, type ShapePicture } from '../drawing/shape-drawing';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';

/** SVG element that covers the frame. Its coordinates are pixels of the canvas at export scale 1. */
export function CanvasSvg({ metrics, ...rest }: ComponentProps<'svg'> & { metrics: CaptureCanvasMetrics }) {
  return (
    <svg
      width="100%"
      height="100%"
      viewBox={`0 0 ${metrics.naturalWidth} ${metrics.naturalHeight}`}
      preserveAspectRatio="none"
      overflow="visible"
      aria-hidden
      {...rest}
    />
  );
}

export function ShapePaths({ picture: { paths, label } }: { picture: ShapePicture }) {
  return (
    <>
      {paths.map(({ path, fill, stroke }, index) => (
        <path
          // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a shape always come in the same order
          key={index}
          d={path}
          fill={fill ?? 'none'}
          stroke={stroke?.color}
          strokeWidth={stroke?.width}
          strokeLinecap={stroke?.cap}
          strokeLinejoin="round"
        />
      ))}
      {label && (
        <text
          x={label.x}
          y={label.y}
          fill={MARKER_TEXT_COLOR}
          fontFamily={MARKER_FONT_FAMILY}
          fontSize={label.fontSize}
          fontWeight={MARKER_FONT_WEIGHT}
          textAnchor="middle"
          style={{ letterSpacing: 0 }}
        >
          {label.text}
        </text>
      )}
    </>
  );
}
