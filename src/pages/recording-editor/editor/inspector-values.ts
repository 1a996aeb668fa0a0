/* Values that the inspector's panels show. Each function is a selector for `useEditorState`. */
import type { CropRegion, Size } from '#contracts/base/geometry';
import { getCanvasDimensions } from '../document/derived';
import type { EditorState } from './editor-state';

/** Returns the crop of the video or of the canvas, whichever is being edited. */
export const getCropRegion = ({ document, view }: EditorState): CropRegion | null =>
  view.cropTarget === 'canvas' ? document.canvasCropRegion : document.cropRegion;

/** Returns the size of the video or canvas that is being cropped. */
export const getCropDimensions = ({ document, view }: EditorState): Size | null =>
  view.cropTarget === 'canvas' ? getCanvasDimensions(document) : document.sourceVideoDimensions;
