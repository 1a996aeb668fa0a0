/*
 * Lets the user replace the picture of an image layer, resize it in pixels and set its animation.
 * Layers store position and size as shares of the frame, so pixel values are converted on the way
 * in and out. Nothing is kept in state: edits leave as patches, and the owner passes the updated
 * layer back.
 */
import type { Size } from '#contracts/base/geometry';
import type { Patch } from '#contracts/base/patch';
import type { ImageOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { croppedAspectOf } from '#render-model/overlays/image-crop';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { FieldRow } from '#ui-kit/layout/stacks.tsx';
import { DimensionInput } from '#ui-kit/number-fields/dimension-input.tsx';
import type { ImportedImage } from '../images/import-user-image-file';
import { ImageAnimationRow } from './animation-rows';
import { ImageButton } from './image-button';
import { LayerPanel, type LayerPanelProps } from './layer-panel';

interface ImageOverlayPanelProps extends Pick<LayerPanelProps, 'onAlign' | 'selectionCount'> {
  selectedImageOverlay: ImageOverlay;
  onSetImageOverlayEditing?: ((isEditing: boolean) => void) | undefined;
  /** Called with the changed fields. `patchOf` returns them for any selected layer, if they differ between layers. */
  onUpdateSelectedImageOverlay?:
    | ((patch: Patch<ImageOverlay>, patchOf?: (selected: ImageOverlay) => Patch<ImageOverlay>) => void)
    | undefined;
  onDeleteSelectedImageOverlay?: (() => void) | undefined;
  /** Size in pixels of the frame in which the overlay is placed. */
  imageOverlayVideoDimensions?: Size | null | undefined;
  showAnimation?: boolean;
}

/**
 * Used while the real frame size is unknown. It sets the pixel numbers shown: a width share of 0.5
 * then reads as 640.
 */
const DEFAULT_FRAME: Size = { width: 1280, height: 720 };
const SMALLEST_SHARE = 0.01;

export function ImageOverlayPanel({
  selectedImageOverlay: overlay,
  onSetImageOverlayEditing,
  onUpdateSelectedImageOverlay: update,
  onDeleteSelectedImageOverlay,
  imageOverlayVideoDimensions,
  showAnimation = true,
  ...panel
}: ImageOverlayPanelProps) {
  const frame = imageOverlayVideoDimensions ?? DEFAULT_FRAME;

  // Runs only if there is an update handler. Without one, ImageButton gets no callback and revokes
  // the imported image itself.
  const replacePicture = ({ src, ...source }: ImportedImage) => {
    // The limit of 1 keeps small pictures at their own size: 64 x 36 in a 1280 x 720 frame becomes
    // 0.05 x 0.05. A 3000 x 180 picture is scaled by 0.427 and fills the width.
    const scale = Math.min(1, frame.width / source.width, frame.height / source.height);
    const [width, height] = [(scale * source.width) / frame.width, (scale * source.height) / frame.height];
    // Position of the new image, which keeps the centre and stays inside the frame. If several layers are selected,
    // none is moved.
    const place = {
      x: clamp(overlay.x + (overlay.width - width) / 2, 0, 1 - width),
      y: clamp(overlay.y + (overlay.height - height) / 2, 0, 1 - height),
    };
    // The old crop belongs to the old picture, so its key is sent as undefined, which removes it
    // when the patch is applied.
    update?.({
      src,
      ...((panel.selectionCount ?? 1) === 1 && place),
      width,
      height,
      sourceWidth: source.width,
      sourceHeight: source.height,
      crop: undefined,
    });
  };

  const sideInput = (prefix: string, side: keyof Size) => {
    const shown = Math.max(1, Math.round(overlay[side] * frame[side]));
    const resize = (pixels: number) => {
      const share = Math.max(SMALLEST_SHARE, pixels / frame[side]);
      // Taken from the limited share, not from the typed number, so that the other side follows
      // the limit too. Typing 5 for a 1280 wide frame gives 12.8 pixels, and an aspect of 2 then
      // gives a height of 6.4.
      const length = share * frame[side];
      // Works out the patch from the layer it is given, because selected layers can differ in
      // aspect. Without a known aspect only the typed side changes.
      const patchOf = (selected: ImageOverlay) => {
        const aspect = croppedAspectOf(selected);
        const locked =
          aspect &&
          (side === 'width' ? { height: length / aspect / frame.height } : { width: (length * aspect) / frame.width });
        return { [side]: share, ...(locked || {}) };
      };
      update?.(patchOf(overlay), patchOf);
    };
    return <DimensionInput prefix={prefix} value={shown} onChange={resize} />;
  };

  return (
    <LayerPanel
      {...panel}
      title="Image Settings"
      onBack={() => onSetImageOverlayEditing?.(false)}
      onDelete={onDeleteSelectedImageOverlay}
    >
      <FieldGroup label="Image">
        <ImageButton src={overlay.src} onImport={update && replacePicture} />
      </FieldGroup>
      <FieldGroup label="Size">
        <FieldRow>
          {sideInput('W', 'width')}
          {sideInput('H', 'height')}
        </FieldRow>
      </FieldGroup>
      {showAnimation && (
        <>
          <Divider tone="soft" />
          <ImageAnimationRow layer={overlay} onChange={(fields) => update?.(fields)} />
        </>
      )}
    </LayerPanel>
  );
}
