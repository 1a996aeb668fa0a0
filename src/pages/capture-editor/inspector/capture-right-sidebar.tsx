/*
 * Decides what the capture editor's sidebar shows and connects the chosen panel to the editor's
 * commands. The document and the selection come from `editor.store`, while passing state, such as
 * the crop mode and the values of a drag in progress, comes from `editor.view`. Dragged values
 * take precedence over stored ones, so that the fields follow the pointer. Changes made in a panel
 * go back through the editor's methods, and the stores then render the panel again.
 */
import { type ReactElement, useEffect } from 'react';
import type { CropTarget } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { CropPanel } from '#shared/frame/crop-panel.tsx';
import { BlurOverlayPanel } from '#shared/overlays/blur-overlay-panel.tsx';
import { ImageOverlayPanel } from '#shared/overlays/image-overlay-panel.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { canCropCanvas } from '../controller/crop-commands';
import { type CaptureLayerSnapshot, findUniformLayer } from '../document/layers';
import { naturalSizeOf } from '../geometry/canvas-metrics';
import { CaptureLayersList } from './capture-layers-list';
import { CaptureGlobalColorPanel } from './color-palette';
import styles from './inspector.module.css';
import { CaptureAnnotationPanel, CaptureShapePanel, CaptureTextPanel } from './layer-panels';

interface EditorProps {
  editor: CaptureEditorHandle;
}

/**
 * Passes on the missing value if the view has no metrics, so callers must cope without a size.
 */
function useCanvasSize(editor: CaptureEditorHandle) {
  const metrics = useStore(editor.view, (view) => view.metrics);
  return metrics && naturalSizeOf(metrics);
}

/**
 * The two crops refer to different sizes: the canvas crop to the natural size of the canvas, the
 * screenshot crop to the dimensions of the PNG. Each therefore needs its own setter and stored
 * region, while a region being dragged replaces either of them.
 */
function CaptureCropPanel({ editor, target }: EditorProps & { target: CropTarget }) {
  const data = useStore(editor.store, (state) => state.data);
  const dragged = useStore(editor.view, (view) => view.draggedCrop);
  const canvasSize = useCanvasSize(editor);
  const crop =
    target === 'canvas'
      ? {
          videoDimensions: canvasSize,
          cropRegion: dragged ?? data.canvasCropRegion,
          onCropChange: editor.setCanvasCropRegion,
        }
      : {
          videoDimensions: data.pngDimensions,
          displayDimensions: data.displayDimensions,
          cropRegion: dragged ?? data.cropRegion,
          onCropChange: editor.setCropRegion,
        };
  // The target is passed only if the canvas can be cropped. Closing the panel and leaving crop
  // mode are the same action here.
  return (
    <CropPanel
      {...crop}
      cropTarget={canCropCanvas(data) ? target : undefined}
      onCropTargetChange={editor.enterCropMode}
      onExitCropMode={editor.exitCropMode}
      onClosePanel={editor.exitCropMode}
    />
  );
}

/**
 * Picks the panel for the layer's kind. The return type leaves no room for undefined, so under
 * strict null checks a new kind without a case fails to compile.
 */
function SelectionPanel({
  editor,
  layer,
  selectionCount,
}: EditorProps & { layer: CaptureLayerSnapshot; selectionCount: number }): ReactElement {
  const canvasSize = useCanvasSize(editor);
  // React runs the effects of children before those of their parent, so the text field can still
  // act on this flag before the effect below clears it. The effect runs once per mount, and the
  // key set in `SidebarContent` mounts this panel anew for each layer id.
  const hasNewText = useStore(editor.view, (view) => view.hasNewText);
  // Resets the flag after the new text's field has taken the focus. Selecting the text again must not focus the field.
  useEffect(() => editor.view.update({ hasNewText: false }), [editor]);
  const { clearSelection, deleteSelection, updateSelectedLayers } = editor;
  // Split in two because the image and blur panels name their back and delete handlers differently
  // and take only the common part.
  const common = { selectionCount, onAlign: editor.alignSelectedLayers };
  const panel = { ...common, onBack: clearSelection, onDelete: deleteSelection };
  switch (layer.kind) {
    case 'image':
      return (
        <ImageOverlayPanel
          {...common}
          selectedImageOverlay={layer.data}
          showAnimation={false}
          // Passes the size of the canvas, because a layer's size is a fraction of it. With the PNG's size, a typed
          // width would distort the picture.
          imageOverlayVideoDimensions={canvasSize}
          onUpdateSelectedImageOverlay={(patch, patchOf) => updateSelectedLayers('image', patch, patchOf)}
          onSetImageOverlayEditing={clearSelection}
          onDeleteSelectedImageOverlay={deleteSelection}
        />
      );
    case 'blur':
      return (
        <BlurOverlayPanel
          {...common}
          selectedBlurOverlay={layer.data}
          showAnimation={false}
          onUpdateSelectedBlurOverlay={(patch) => updateSelectedLayers('blur', patch)}
          onSetBlurOverlayEditing={clearSelection}
          onDeleteSelectedBlurOverlay={deleteSelection}
        />
      );
    case 'shape':
      return (
        <CaptureShapePanel {...panel} layer={layer.data} onUpdate={(patch) => updateSelectedLayers('shape', patch)} />
      );
    case 'text':
      return (
        <CaptureTextPanel
          {...panel}
          layer={layer.data}
          isNew={hasNewText}
          onUpdate={(patch) => updateSelectedLayers('text', patch)}
        />
      );
    // An annotation is changed by an edit of its colour or brush, not by a patch of the layer's
    // own fields, and so has its own update method.
    case 'annotation':
      return <CaptureAnnotationPanel {...panel} layer={layer.data} onUpdate={editor.updateSelectedAnnotations} />;
  }
}

function SidebarContent({ editor }: EditorProps) {
  const data = useStore(editor.store, (state) => state.data);
  const selection = useStore(editor.store, (state) => state.selectedLayers);
  const cropMode = useStore(editor.view, (view) => view.cropMode);
  const isColorPanelOpen = useStore(editor.view, (view) => view.isColorPanelOpen);
  const dragged = useStore(editor.view, (view) => view.draggedLayer);
  // The order of these checks matters. An open colour panel comes before crop mode but gives way
  // to a selection, without its flag being cleared here.
  if (isColorPanelOpen && selection.length === 0) return <CaptureGlobalColorPanel editor={editor} />;
  // `cropMode` is both the switch and the target: it holds which of the two crops is being edited.
  if (cropMode) return <CaptureCropPanel editor={editor} target={cropMode} />;
  const stored = findUniformLayer(data, selection);
  if (!stored) return <CaptureLayersList editor={editor} />;
  // Shows the dragged copy only if it belongs to the layer in the panel. TypeScript can't tell
  // that the copy matches the stored kind; the cast relies on equal ids meaning the same layer.
  const layer = dragged?.id === stored.data.id ? ({ ...stored, data: dragged } as CaptureLayerSnapshot) : stored;
  // The key resets the fields, so that a half-typed number doesn't reach the layer that is selected next.
  return <SelectionPanel key={layer.data.id} editor={editor} layer={layer} selectionCount={selection.length} />;
}

/** Shows either the global colour, the crop, the settings of the selected layers, or the list of layers. */
export function CaptureRightSidebar({ editor }: EditorProps) {
  return (
    <div className={styles.sidebar}>
      <SidebarContent editor={editor} />
    </div>
  );
}
