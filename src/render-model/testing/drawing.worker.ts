import { drawCursor } from '../cursor/cursor-drawing';
import { normalizeCursorSettings } from '../cursor/cursor-settings';

/** Draws a cursor in a worker and answers with one of its pixels. */
const context = new OffscreenCanvas(100, 100).getContext('2d')!;
drawCursor(context, { x: 20, y: 20 }, { cursorSettings: normalizeCursorSettings() });
postMessage([...context.getImageData(26, 45, 1, 1).data]);
