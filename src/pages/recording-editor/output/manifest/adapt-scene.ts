import type { ExportScene } from '#contracts/export/export-scene';
import { breakCardLines } from './break-card-lines';
import { splitOverlaysByShape } from './split-overlays';

/** The scene as the native helper draws it right. Only a page can measure its texts: a worker lacks the fonts. */
export const adaptSceneToHelper = (scene: ExportScene): ExportScene => breakCardLines(splitOverlaysByShape(scene));
