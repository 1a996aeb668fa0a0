import { drawCursor } from '../cursor/cursor-drawing';
import { normalizeCursorSettings } from '../cursor/cursor-settings';

/** Draws a cursor where there is no page, and answers with a pixel from its inside. */
const context = new OffscreenCanvas(100, 100).getContext('2d')!;
drawCursor(context, 20, 20, normalizeCursorSettings(), false, 'default');
postMessage([...context.getImageData(26, 45, 1, 1).data]);
