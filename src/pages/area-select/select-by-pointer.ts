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

/** A drag goes on beyond the display, but the selection ends there. */
const pointOf = ({ viewport }: AreaOverlay, { clientX, clientY }: PointerPlace): Point => ({
  x: clamp(clientX, 0, viewport.width),
  y: clamp(clientY, 0, viewport.height),
});

function sendPreview(selection: PageRectangle): void {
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
    // Before the pointer can reach another display, where the overlay would follow it.
    sendPreview(selection);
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
  // The keyboard may belong to another application: then only the pointer tells which keys are held.
  const shared = { pointer, hasLoupe: place.metaKey };
  if (!drag) {
    overlay.update({ ...shared, pointerShape: cursorForPoint(selection, pointer) });
    return;
  }
  const dragged = dragSelection(drag, pointer, place, overlay.viewport);
  overlay.update({ ...shared, selection: dragged, pointerShape: cursorForPoint(dragged, pointer) });
  sendPreview(dragged);
}

export function releasePointer(overlay: AreaOverlay, place: PointerPlace): void {
  const { drag, selection } = overlay.state;
  if (!drag) return;
  overlay.reportDrawing(false);
  const pointer = pointOf(overlay, place);
  const selected = isValidSelection(selection) ? selection : null;
  // A selection that is too small to show is dropped, or an invisible one could still be dragged.
  overlay.update({ drag: null, pointer, pointerShape: cursorForPoint(selected, pointer) });
  // A click on the selection changes nothing.
  if (drag.mode === 'draw' || selection !== drag.selection) overlay.commit(selected);
}

export const leavePointer = (overlay: AreaOverlay): void => overlay.update({ pointer: null });
