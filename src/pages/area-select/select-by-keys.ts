import { APP_ZOOM_FACTOR } from '#contracts/base/geometry';
import { offeredBridge } from '#page-services/page-bridge';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { isValidSelection } from './area-geometry';
import type { AreaOverlay } from './area-overlay-store';
import { moveSelection, trimSelection } from './nudge-selection';
import { closePresetPanel, isPresetPanelOpen } from './toolbar/preset-panel';

/** Whoever the key was meant for: a field that Enter leaves has lost the focus by now. */
const isMeantFor = ({ target }: KeyboardEvent, selector: string) =>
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

/** Leaves a field and closes what hangs below the toolbar, and gives up the selection only where neither is open. */
export function takeEscape(overlay: AreaOverlay): void {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && overlay.state.isComposing) {
    // A global shortcut has taken the key from the input method. Leaving the field ends what it composes.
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
  if (isLocked || isMeantFor(event, 'input')) return;
  if (event.key === 'Escape') {
    takeEscape(overlay);
    return;
  }
  if (drag) return;
  if (event.key === 'Enter' && !event.repeat && isValidSelection(selection) && !isMeantFor(event, 'button')) {
    event.preventDefault();
    offeredBridge().confirmAreaSelection?.();
    return;
  }
  pressArrow(overlay, event);
}

export function releaseKey(overlay: AreaOverlay, { key }: KeyboardEvent): void {
  if (key === 'Meta') overlay.update({ hasLoupe: false });
}
