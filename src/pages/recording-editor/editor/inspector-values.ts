/* What the inspector's panels show. Each is a selector for `useEditorState`. */
import type { CropRegion, Size } from '#contracts/base/geometry';
import { getCanvasDimensions } from '../document/derived';
import type { EditorState } from './editor-state';

/** Of the video or of the canvas, whichever is being cropped. */
export const getCropRegion = ({ document, view }: EditorState): CropRegion | null =>
  view.cropTarget === 'canvas' ? document.canvasCropRegion : document.cropRegion;

/** The size of what that region cuts from. */
export const getCropDimensions = ({ document, view }: EditorState): Size | null =>
  view.cropTarget === 'canvas' ? getCanvasDimensions(document) : document.sourceVideoDimensions;
