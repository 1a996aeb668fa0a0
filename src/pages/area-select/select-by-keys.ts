import { APP_ZOOM_FACTOR } from '#contracts/base/geometry';
import { offeredBridge } from '#page-services/page-bridge';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { isValidSelection } from './area-geometry';
import type { AreaOverlay } from './area-overlay-store';
import { moveSelection, trimSelection } from './nudge-selection';
import { closePresetPanel, isPresetPanelOpen } from './toolbar/preset-panel';

/**
 * Whether the event was sent to an element that matches the selector. The element may have lost the focus since, as
 * after Enter.
 */
const isFromElement = ({ target }: KeyboardEvent, selector: string) =>
  target instanceof Element && target.matches(selector);

function pressArrow(overlay: AreaOverlay, event: KeyboardEvent): void {
  const { selection } = overlay.state;
  const step = readArrowStep(event);
  if (!step || !isValidSelection(selection)) return;
  event.preventDefault();
  const change = event.metaKey || event.ctrlKey ? trimSelection : moveSelection;
  const by = { x: step.x / APP_ZOOM_FACTOR, y: step.y / APP_ZOOM_FACTOR };
  overlay.commit(change(selection, by, overlay.viewport));
}

function cancel(overlay: AreaOverlay): void {
  overlay.reportDrawing(false);
  offeredBridge().cancelAreaSelection?.();
}

/** Handles Escape: leaves a field or closes the panel below the toolbar. If there is neither, cancels the selection. */
export function handleEscape(overlay: AreaOverlay): void {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && overlay.state.isComposing) {
    // Ends the composition of text, because a global shortcut has handled the key instead of the input method.
    field.blur();
    field.focus();
    return;
  }
  if (field instanceof HTMLInputElement) field.blur();
  else if (!isPresetPanelOpen(overlay)) cancel(overlay);
  closePresetPanel(overlay);
}

export function pressKey(overlay: AreaOverlay, event: KeyboardEvent): void {
  if (event.key === 'Meta') overlay.update({ hasLoupe: true });
  const { isLocked, drag, selection } = overlay.state;
  if (isLocked || isFromElement(event, 'input')) return;
  if (event.key === 'Escape') {
    handleEscape(overlay);
    return;
  }
  if (drag) return;
  if (event.key === 'Enter' && !event.repeat && isValidSelection(selection) && !isFromElement(event, 'button')) {
    event.preventDefault();
    offeredBridge().confirmAreaSelection?.();
    return;
  }
  pressArrow(overlay, event);
}

export function releaseKey(overlay: AreaOverlay, { key }: KeyboardEvent): void {
  if (key === 'Meta') overlay.update({ hasLoupe: false });
}
