import { type RefObject, useLayoutEffect, useMemo, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import {
  layoutCaptureFrame,
  resolvePngSize,
  resolveVisibleSource,
} from '#render-model/screenshot/capture-frame-layout';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { awaitsBalancedCrop } from '../document/framing';
import { fitCanvasToStage } from '../geometry/canvas-metrics';
import type { CaptureSource } from '../source/capture-bitmap';
import { computeBalancedCrop } from '../source/source-analysis';
import { useScreenshotAnalysis } from './use-screenshot-analysis';

/** Returns an element's size. Measures before the first paint, so that the window's first frame shows the picture. */
function useElementSize(element: RefObject<HTMLElement | null>): Size | null {
  const [size, setSize] = useState<Size | null>(null);
  useLayoutEffect(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element.current!;
      setSize((known) => (known?.width === width && known.height === height ? known : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);
  return size;
}

/** Fits the framed screenshot into the available area. Returns the same objects until the layout changes. */
export function useStageLayout(editor: CaptureEditorHandle, stage: RefObject<HTMLElement | null>) {
  const pngPath = useStore(editor.store, ({ data }) => data.pngPath);
  const sourceRevision = useStore(editor.store, ({ data }) => data.sourceRevision ?? 0);
  const pngDimensions = useStore(editor.store, ({ data }) => data.pngDimensions);
  const video = useStore(editor.store, ({ data }) => data.settings.video);
  const showsWholePng = useStore(editor.view, ({ cropMode }) => cropMode === 'screenshot');
  const cropRegion = useStore(editor.store, ({ data }) => (showsWholePng ? null : (data.cropRegion ?? null)));

  const stageSize = useElementSize(stage);
  const source: CaptureSource = useMemo(() => ({ pngPath, sourceRevision }), [pngPath, sourceRevision]);
  const pngSize = useMemo(() => resolvePngSize(pngDimensions), [pngDimensions]);
  const sourceCrop = useMemo(() => resolveVisibleSource({ pngDimensions, cropRegion }), [pngDimensions, cropRegion]);

  // Whether the automatic crop with equal margins is on, but still has to be computed, as after undo or applying a
  // preset.
  const awaitsCrop = useStore(editor.store, ({ data }) => awaitsBalancedCrop(data));
  const balancedCrop = useScreenshotAnalysis(source, computeBalancedCrop, awaitsCrop);
  useLayoutEffect(() => {
    if (balancedCrop) editor.addBalancedCrop(balancedCrop);
  }, [editor, balancedCrop]);

  // Reads only the numbers that the layout needs. Most settings, such as the shadow, don't change them, and so don't
  // cause all layers to be drawn again.
  const { width, height, imageRect } = layoutCaptureFrame({ video }, sourceCrop);
  const { x, y, width: imageWidth, height: imageHeight } = imageRect;
  const metrics = useMemo(() => {
    const layout = { width, height, imageRect: { x, y, width: imageWidth, height: imageHeight } };
    return stageSize && fitCanvasToStage(layout, sourceCrop, stageSize);
  }, [width, height, x, y, imageWidth, imageHeight, sourceCrop, stageSize]);

  useLayoutEffect(() => {
    if (metrics) editor.reportMetrics(metrics);
  }, [editor, metrics]);

  return { source, pngSize, stageSize, metrics };
}
