import { memo, useMemo, useState } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { createStore, useStore } from '#page-services/store';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { cropScreenshot, listShownTexts } from '../document/framing';
import { stackPictures } from '../document/picture-levels';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { findPictureUnder, isHollowShape } from '../geometry/hollow-shapes';
import { CaptureAnnotationBox, CaptureAnnotationLayer } from './annotation-layer';
import { CaptureBlurLayer } from './blur-layer';
import { CaptureImageLayer } from './image-layer';
import { type LayerScope, NO_GESTURE } from './layer-scope';
import styles from './layers.module.css';
import { CaptureShapeInside, CaptureShapeLayer } from './shape-layer';
import { CaptureTextLayerView } from './text-layer';
import { useFramedCopies } from './use-framed-copies';

const NO_BLURS: readonly BlurOverlay[] = [];

function CaptureSnapGuides({ scope }: { scope: LayerScope }) {
  const x = useStore(scope.preview, ({ guides }) => guides.x);
  const y = useStore(scope.preview, ({ guides }) => guides.y);
  return (
    <>
      {x !== null && <div className={styles.guide} data-snap-guide="x" style={{ left: `${x * 100}%` }} />}
      {y !== null && <div className={styles.guide} data-snap-guide="y" style={{ top: `${y * 100}%` }} />}
    </>
  );
}

interface CaptureLayerHostProps {
  editor: CaptureEditorHandle;
  metrics: CaptureCanvasMetrics;
  /** URL of the screenshot. */
  url: string;
}

/**
 * Renders all layers of the document over the frame. An edit renders only the layers that it changed. Each layer
 * renders its pointer target directly above its picture, so that a press reaches the layer that is visible there.
 */
export const CaptureLayerHost = memo(function CaptureLayerHost({ editor, metrics, url }: CaptureLayerHostProps) {
  const stored = useStore(editor.store, (state) => state.data);
  const selection = useStore(editor.store, (state) => state.selectedLayers);
  const cropMode = useStore(editor.view, (view) => view.cropMode);
  const interactive = useStore(editor.store, (state) => state.activeTool === 'pointer' && cropMode === null);
  // Removes the crop while the user edits it, because the editor then shows the whole PNG.
  const data = useMemo(() => (cropMode === 'screenshot' ? cropScreenshot(stored, null) : stored), [stored, cropMode]);
  const [preview] = useState(() => createStore(NO_GESTURE));
  const scope = useMemo(() => ({ editor, metrics, preview, interactive }), [editor, metrics, preview, interactive]);

  const { imageOverlays, blurOverlays, settings } = data;
  const levels = useMemo(() => stackPictures({ imageOverlays, blurOverlays }), [imageOverlays, blurOverlays]);
  // If all blurs lie above all images, they don't affect the picture that their mosaics are made from. That picture
  // then needn't be rendered again when a blur changes.
  const copiedBlurs = levels.length > 1 ? blurOverlays : NO_BLURS;
  const copiedLevels = useMemo(
    () => stackPictures({ imageOverlays, blurOverlays: copiedBlurs }),
    [imageOverlays, copiedBlurs],
  );
  const copies = useFramedCopies({ url, settings, metrics, levels: copiedLevels }, blurOverlays.length > 0);

  const selectedIds = new Set(selection.map(({ id }) => id));
  const shownTexts = useMemo(() => new Set(listShownTexts(data)), [data]);
  // A selected text is always shown, so that the user can drag it back onto the canvas.
  const texts = data.textOverlays.filter((text) => shownTexts.has(text) || selectedIds.has(text.id));
  const propsOf = <Layer extends { id: string }>(layer: Layer) => ({
    scope,
    layer,
    selected: selectedIds.has(layer.id),
  });
  const pictures = levels.flatMap(({ images, blurs }) => [...images, ...blurs]);
  const hollowShapes = data.shapeOverlays
    .filter(isHollowShape)
    .map((shape) => ({ shape, picture: findPictureUnder(shape, pictures, metrics) }));
  const insidesOn = (picture?: (typeof pictures)[number]) =>
    hollowShapes
      .filter((hollow) => hollow.picture === picture)
      .map(({ shape }) => <CaptureShapeInside key={`${shape.id}-inside`} {...propsOf(shape)} />);
  return (
    <div className={styles.host} data-layer-host data-interactive={interactive ? '' : undefined}>
      {insidesOn()}
      {data.annotations
        .filter(({ id }) => selectedIds.has(id))
        .map((layer) => (
          <CaptureAnnotationBox key={layer.id} {...propsOf(layer)} />
        ))}
      {levels.flatMap(({ images, blurs }, level) => [
        ...images.flatMap((layer) => [<CaptureImageLayer key={layer.id} {...propsOf(layer)} />, ...insidesOn(layer)]),
        ...blurs.flatMap((layer) => [
          <CaptureBlurLayer key={layer.id} {...propsOf(layer)} copy={copies[level] ?? null} />,
          ...insidesOn(layer),
        ]),
      ])}
      {data.shapeOverlays.map((layer) => (
        <CaptureShapeLayer key={layer.id} {...propsOf(layer)} />
      ))}
      {data.annotations.map((layer) => (
        <CaptureAnnotationLayer key={layer.id} {...propsOf(layer)} />
      ))}
      {texts.map((layer) => (
        <CaptureTextLayerView key={layer.id} {...propsOf(layer)} />
      ))}
      <CaptureSnapGuides scope={scope} />
    </div>
  );
});
