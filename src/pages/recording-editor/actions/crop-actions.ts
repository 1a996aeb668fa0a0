import type { CropRegion, Point } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { boxOf } from '#shared/boxes/unit-geometry.ts';
import { cropVideo } from '../document/crop-edits';
import { merge } from '../document/pieces';
import type { Editor } from '../editor/editor';
import { getCropDimensions, getCropRegion } from '../editor/inspector-values';
import type { EditorViewState } from '../editor/view-state';

const UNKNOWN_SIZE = { width: 1920, height: 1080 };

export function createCropActions(editor: Editor) {
  /** Sets the crop of the video or of the canvas, whichever is being edited. */
  const setRegion = (region: CropRegion | null) =>
    editor.getView().cropTarget === 'canvas'
      ? editor.edit((document) => merge(document, { canvasCropRegion: region && boxOf(region) }))
      : // Items that follow the crop stop at the canvas's edge. Each move of a drag must start from the first state.
        editor.edit((document) => cropVideo(document, region), { isFromDragStart: true });

  return {
    setRegion,
    setTarget: (cropTarget: EditorViewState['cropTarget']) => editor.setView({ cropTarget }),
    exit: () => editor.setView({ isCropMode: false }),
    toggle(): void {
      const isCropMode = !editor.getView().isCropMode;
      if (isCropMode) editor.selection.resetAllSelections();
      editor.setView({ isCropMode });
    },

    /** Moves the crop by whole pixels. With `isResize`, only its bottom right corner moves. */
    nudge(pixels: Point, isResize: boolean): void {
      const region = getCropRegion(editor.getState()) ?? FULL_CROP_REGION;
      const size = getCropDimensions(editor.getState()) ?? UNKNOWN_SIZE;
      const { x, y, width, height } = region;
      const [dx, dy] = [pixels.x / size.width, pixels.y / size.height];
      const nudged = merge(
        region,
        isResize
          ? { width: clamp(width + dx, 1 / size.width, 1 - x), height: clamp(height + dy, 1 / size.height, 1 - y) }
          : { x: clamp(x + dx, 0, 1 - width), y: clamp(y + dy, 0, 1 - height) },
      );
      if (nudged !== region) setRegion(nudged);
    },
  };
}
