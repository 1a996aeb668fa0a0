import type { PageRectangle, Point } from '#contracts/base/geometry';
import { offeredBridge } from '#page-services/page-bridge';
import { clamp } from '#render-model/base/numbers';
import { isValidSelection, toDisplayRect } from './area-geometry';
import type { AreaOverlay } from './area-overlay-store';
import { cursorForPoint, hitTestSelection } from './drag-mode';
import { type DragKeys, dragSelection } from './drag-selection';
import { closePresetPanel } from './toolbar/preset-panel';

interface PointerPlace extends DragKeys {
  clientX: number;
  clientY: number;
  metaKey: boolean;
}

/** Limits the pointer position to the display. */
const pointOf = ({ viewport }: AreaOverlay, { clientX, clientY }: PointerPlace): Point => ({
  x: clamp(clientX, 0, viewport.width),
  y: clamp(clientY, 0, viewport.height),
});

function reportPreview(selection: PageRectangle): void {
  if (!isValidSelection(selection)) return;
  offeredBridge().sendAreaSelectionPreview?.(toDisplayRect(selection));
}

export function pressPointer(overlay: AreaOverlay, place: PointerPlace): void {
  closePresetPanel(overlay);
  const { selection, isLocked } = overlay.state;
  if (isLocked) return;
  const anchor = pointOf(overlay, place);
  const mode = hitTestSelection(selection, anchor);
  const shared = {
    pointer: anchor,
    hasLoupe: place.metaKey,
    hasInstructions: true,
    isShadeFadingIn: false,
    typed: null,
    presetSlot: null,
  };
  if (selection && mode !== 'draw') {
    overlay.update({ ...shared, drag: { mode, anchor, selection } });
    // Reports the selection immediately, before the overlay can follow the pointer to another display.
    reportPreview(selection);
    return;
  }
  overlay.reportDrawing(true);
  const drawn = { ...anchor, width: 0, height: 0 };
  overlay.update({
    ...shared,
    selection: drawn,
    drag: { mode: 'draw', anchor, selection: drawn },
    pointerShape: 'crosshair',
  });
}

export function movePointer(overlay: AreaOverlay, place: PointerPlace): void {
  const { drag, selection } = overlay.state;
  const pointer = pointOf(overlay, place);
  // Reads the Command key from the pointer event, because key events may go to another application.
  const shared = { pointer, hasLoupe: place.metaKey };
  if (!drag) {
    overlay.update({ ...shared, pointerShape: cursorForPoint(selection, pointer) });
    return;
  }
  const dragged = dragSelection(drag, pointer, place, overlay.viewport);
  overlay.update({ ...shared, selection: dragged, pointerShape: cursorForPoint(dragged, pointer) });
  reportPreview(dragged);
}

export function releasePointer(overlay: AreaOverlay, place: PointerPlace): void {
  const { drag, selection } = overlay.state;
  if (!drag) return;
  overlay.reportDrawing(false);
  const pointer = pointOf(overlay, place);
  const selected = isValidSelection(selection) ? selection : null;
  // Discards a selection that is too small to be visible but could still be dragged.
  overlay.update({ drag: null, pointer, pointerShape: cursorForPoint(selected, pointer) });
  // Skips a mere click on the selection, which doesn't change it.
  if (drag.mode === 'draw' || selection !== drag.selection) overlay.commit(selected);
}

export const leavePointer = (overlay: AreaOverlay): void => overlay.update({ pointer: null });
