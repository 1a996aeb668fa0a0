/*
 * Connects the shared crop panel to the editor: values are selected from the document and the
 * view, and the panel's callbacks go straight to the crop actions.
 */
import { CropPanel } from '#shared/frame/crop-panel.tsx';
import { getActions } from '../../actions/editor-actions';
import { getCropDimensions, getCropRegion } from '../../editor/inspector-values';
import { useShallowEditorState } from '../../editor/use-editor-state';
import type { PanelProps } from '../inspector-panel';

const CROP_TARGET_LABELS = { screenshot: 'Video', canvas: 'Canvas' };

export function CropSettingsPanel({ editor }: PanelProps) {
  const { crop, closePanel } = getActions(editor);
  // The keys must match the prop names of CropPanel, because the object is spread into it. Display
  // dimensions are passed only when the crop target isn't the canvas; for the canvas they are
  // null.
  const values = useShallowEditorState(editor, (state) => ({
    cropRegion: getCropRegion(state),
    cropTarget: state.view.cropTarget,
    videoDimensions: getCropDimensions(state),
    displayDimensions: state.view.cropTarget === 'canvas' ? null : state.document.displayDimensions,
  }));
  return (
    <CropPanel
      {...values}
      cropTargetLabels={CROP_TARGET_LABELS}
      onCropChange={crop.setRegion}
      onCropTargetChange={crop.setTarget}
      onExitCropMode={crop.exit}
      onClosePanel={closePanel}
    />
  );
}
