/*
 * Chooses the editing layers that lie over the preview's picture. Crop mode replaces them all with
 * the crop layer. Otherwise they are stacked in element order, with the zoom split in two: its
 * click target lies at the bottom, beneath the other layers, and its handle comes last, on top of
 * them.
 */
import type { RefObject } from 'react';
import { useEditorState, useView } from '../../editor/use-editor-state';
import { areSubtitlesShown } from '../../transcript/text/derived-text';
import { CaptionBlock } from './caption-block';
import { CropLayer } from './crop-layer';
import type { LayerProps } from './layer-props';
import { OverlayLayers } from './overlay-layers';
import { TitleCardLayers } from './title-card-layers';
import { getZoomWithCenterHandle, ZoomCenterHandle, ZoomCenterTarget } from './zoom-center';

/** All layers over the picture, from bottom to top. */
export function StageLayers({ canvas, ...props }: LayerProps & { canvas: RefObject<HTMLCanvasElement | null> }) {
  const { editor } = props;
  const zoom = useEditorState(editor, getZoomWithCenterHandle);
  const isCropMode = useView(editor, (view) => view.isCropMode);
  const isSubtitleSettingsOpen = useEditorState(
    editor,
    ({ document, view }) => view.captionSettingsOpen && areSubtitlesShown(document),
  );
  // Must stay below the hooks, because React needs the same hooks in the same order at each
  // render.
  if (isCropMode) return <CropLayer {...props} canvas={canvas} />;

  return (
    <>
      {zoom && <ZoomCenterTarget {...props} />}
      <OverlayLayers {...props} />
      {isSubtitleSettingsOpen && <CaptionBlock {...props} />}
      <TitleCardLayers {...props} />
      {zoom && <ZoomCenterHandle {...props} zoom={zoom} />}
    </>
  );
}
