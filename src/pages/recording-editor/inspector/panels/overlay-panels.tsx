/*
 * Shows the settings of a selected text, image or blur overlay by handing its data to shared
 * panels. Each component follows the same path: find the overlay by id, render nothing if it is
 * gone, and send patches to the update action of its overlay kind. Text and image edits need extra
 * work on the way, since alignment is turned into a new origin and a resize is kept inside the
 * frame. Leaving or deleting goes through the setEditing and remove actions of the same kind.
 */
import type { HorizontalAlignment, VerticalAlignment } from '#contracts/base/geometry';
import type { Patch } from '#contracts/base/patch';
import type { ImageOverlay, TextOverlay } from '#contracts/project/overlays';
import { alignTextOverlayOrigin } from '#render-model/text/text-overlay-geometry';
import { DEFAULT_TEXT_OVERLAY } from '#render-model/text/text-overlay-style';
import { boxOf, moveInside } from '#shared/boxes/unit-geometry.ts';
import { BLUR_OVERLAY_ANIMATION_OPTIONS } from '#shared/overlays/animation-options.ts';
import { BlurOverlayPanel } from '#shared/overlays/blur-overlay-panel.tsx';
import { ImageOverlayPanel } from '#shared/overlays/image-overlay-panel.tsx';
import { LayerPanel } from '#shared/overlays/layer-panel.tsx';
import {
  TextBackgroundRow,
  TextContentField,
  TextStyleFields,
  TextWidthRow,
} from '#shared/overlays/text-style-fields.tsx';
import { getActions } from '../../actions/editor-actions';
import { fitToOwnFrame, getFrameDimensions, UNKNOWN_FRAME } from '../../document/overlay-frames';
import { findById } from '../../document/pieces';
import { useDocument, useShallowEditorState } from '../../editor/use-editor-state';
import { ChoiceField, type PanelProps, SoftDivider } from '../inspector-panel';
import { LayerAlignmentButtons } from '../layer-alignment-buttons';
import { useHasNewText } from '../use-has-new-text';

export function TextOverlaySettingsPanel({ editor, id }: PanelProps) {
  const { update, remove, setEditing } = getActions(editor).overlays.text;
  const overlay = useDocument(editor, ({ textOverlays }) => findById(textOverlays, id));
  const isNew = useHasNewText(editor);
  // The overlay can vanish while the panel is still mounted, for example when it is deleted. The
  // hooks above have run by then, so their order stays the same between renders.
  if (!overlay) return null;
  const change = (patch: Patch<TextOverlay>) => update(id, patch);
  // One callback serves both axes, because the side names of the two axes differ and the side
  // alone tells which way to align.
  const align = (side: VerticalAlignment | HorizontalAlignment) => change(alignTextOverlayOrigin(overlay, side));
  // The style fields get the defaults with the overlay's own values on top, so properties missing
  // from the overlay show their default. The background row gets the plain overlay without these
  // defaults. A width of null from the width row is sent as undefined, and an overlay without an
  // animation style shows 'fade'.
  return (
    <LayerPanel title="Text Settings" onBack={() => setEditing(false)} onDelete={() => remove(id)}>
      <LayerAlignmentButtons onAlignVertical={align} onAlignHorizontal={align} />
      <TextWidthRow width={overlay.textWidth} onChange={(width) => change({ textWidth: width ?? undefined })} />
      <TextContentField
        name="Text overlay content"
        text={overlay.text ?? ''}
        isNew={isNew}
        onChange={(text) => change({ text })}
      />
      <TextStyleFields
        style={{ ...DEFAULT_TEXT_OVERLAY, ...overlay }}
        defaultWeight={DEFAULT_TEXT_OVERLAY.fontWeight}
        onChange={change}
      />
      <SoftDivider />
      <TextBackgroundRow style={overlay} onChange={change} />
      <SoftDivider />
      <ChoiceField
        label="Animation"
        options={BLUR_OVERLAY_ANIMATION_OPTIONS}
        value={overlay.animationStyle ?? 'fade'}
        onChange={(animationStyle) => change({ animationStyle })}
      />
    </LayerPanel>
  );
}

export function ImageSettingsPanel({ editor, id }: PanelProps) {
  const { update, remove, setEditing } = getActions(editor).overlays.image;
  const overlay = useDocument(editor, ({ imageOverlays }) => findById(imageOverlays, id));
  // Looks up the frame at the overlay's start time. The selector must cope with a missing overlay,
  // since this hook runs before the early return below; both a missing overlay and unknown
  // dimensions end in UNKNOWN_FRAME.
  const frame = useShallowEditorState(
    editor,
    ({ document }) => (overlay && getFrameDimensions(document, overlay.startTime)) ?? UNKNOWN_FRAME,
  );
  if (!overlay) return null;
  // The panel displays this fitted overlay, and resizes start from it too, so the numbers the user
  // sees are the ones being edited.
  const shown = fitToOwnFrame(overlay);
  // A patch with neither width nor height is stored as it is. Otherwise the patch is laid over the
  // displayed box, the result is moved inside, and the moved box overrides the patch. With a
  // displayed width of 0.2 and a patch { width: 0.5 }, moveInside gets the width 0.5 and the
  // remaining sides of the displayed box, so the position can change along with the size.
  const change = (patch: Patch<ImageOverlay>) => {
    const isResized = patch.width !== undefined || patch.height !== undefined;
    // Resizes from the displayed box. If the stored box extends beyond the frame, the image could otherwise end up
    // outside.
    update(id, isResized ? { ...patch, ...moveInside({ ...boxOf(shown), ...patch }) } : patch);
  };
  return (
    <ImageOverlayPanel
      selectedImageOverlay={shown}
      imageOverlayVideoDimensions={frame}
      onSetImageOverlayEditing={setEditing}
      onUpdateSelectedImageOverlay={change}
      onDeleteSelectedImageOverlay={() => remove(id)}
    />
  );
}

/**
 * Blur patches go to the update action unchanged, without the fitting that image resizes get.
 */
export function BlurSettingsPanel({ editor, id }: PanelProps) {
  const { update, remove, setEditing } = getActions(editor).overlays.blur;
  const overlay = useDocument(editor, ({ blurOverlays }) => findById(blurOverlays, id));
  if (!overlay) return null;
  return (
    <BlurOverlayPanel
      selectedBlurOverlay={overlay}
      onSetBlurOverlayEditing={setEditing}
      onUpdateSelectedBlurOverlay={(patch) => update(id, patch)}
      onDeleteSelectedBlurOverlay={() => remove(id)}
    />
  );
}
