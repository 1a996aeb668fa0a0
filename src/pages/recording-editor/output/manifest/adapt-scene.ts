import type { ExportScene } from '#contracts/export/export-scene';
import { breakCardLines } from './break-card-lines';
import { splitOverlaysByShape } from './split-overlays';

/**
 * Adapts a scene (the data of an export) to the native helper. Must run in a page, because a worker lacks the fonts to
 * measure texts.
 */
export const adaptSceneToHelper = (scene: ExportScene): ExportScene => breakCardLines(splitOverlaysByShape(scene));
