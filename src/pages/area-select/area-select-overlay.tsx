/*
 * Renders the overlay and passes pointer events on to functions that change the shared
 * `AreaOverlay`. Each change of that store renders the overlay again, so the shade, frame, toolbar
 * and loupe agree on one state. The toolbar and notes lie beside the element with the pointer
 * handlers, not inside it, so pressing them doesn't start a drag.
 */
import { type PointerEvent, useEffect } from 'react';
import { ScreenNote } from '#ui-kit/layout/screen-note.tsx';
import { isValidSelection, toDisplayRect } from './area-geometry';
import { AreaLoupe } from './area-loupe';
import { type AreaOverlay, useAreaOverlayState } from './area-overlay-store';
import styles from './area-select-overlay.module.css';
import { leavePointer, movePointer, pressPointer, releasePointer } from './select-by-pointer';
import { SelectionFrame } from './selection-frame';
import { Shade } from './shade';
import { SizeLabel } from './size-label';
import { AreaShortcutsPanel } from './toolbar/area-shortcuts-panel';
import { AreaToolbar } from './toolbar/area-toolbar';
import { finishClosing, LEAVE_MS } from './toolbar/preset-panel';
import { useAreaPresets } from './toolbar/use-area-presets';

/** Removes the panel below the toolbar after its closing animation, even if the toolbar isn't visible. */
function usePresetPanelTimer(overlay: AreaOverlay) {
  const { presetPanel } = useAreaOverlayState(overlay);
  useEffect(() => {
    if (!presetPanel?.isLeaving) return;
    // If the panel changes before the time is over, the cleanup stops this timer, so that it can't
    // close a panel opened in the meantime.
    const timer = setTimeout(() => finishClosing(overlay), LEAVE_MS[presetPanel.kind]);
    return () => clearTimeout(timer);
  }, [overlay, presetPanel]);
}

/** Full-screen overlay in which the user draws, moves and resizes the area to capture. */
export function AreaSelectOverlay({ overlay }: { overlay: AreaOverlay }) {
  const state = useAreaOverlayState(overlay);
  const presets = useAreaPresets();
  usePresetPanelTimer(overlay);

  const { drag, isLocked, hasInstructions } = state;
  // A selection below the minimum size counts as none for everything rendered here, also in the
  // middle of a drag. The prompt checks `drag` as well, so it doesn't flash up while an area is
  // still small.
  const selection = isValidSelection(state.selection) ? state.selection : null;

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    // Sends the following moves and the release to this element even when the pointer passes over
    // the toolbar or leaves the window, so a drag can always be finished.
    event.currentTarget.setPointerCapture(event.pointerId);
    pressPointer(overlay, event);
  };

  // A cancelled pointer ends a drag in the same way as a release. The loupe is rendered without a
  // condition because it loads its screenshot while hidden.
  return (
    <>
      <div
        className={styles.overlay}
        style={{ cursor: isLocked ? 'default' : state.pointerShape }}
        onPointerDown={press}
        onPointerMove={(event) => movePointer(overlay, event)}
        onPointerUp={(event) => releasePointer(overlay, event)}
        onPointerCancel={(event) => releasePointer(overlay, event)}
        onPointerLeave={() => leavePointer(overlay)}
      >
        <Shade
          key={state.shadeGeneration}
          selection={selection}
          isLocked={isLocked}
          isFadingIn={state.isShadeFadingIn}
          glides={!drag}
        />
        {selection && (
          <SelectionFrame
            selection={selection}
            drag={drag}
            pointer={state.pointer}
            isLocked={isLocked}
            hasGrid={state.hasGrid}
          />
        )}
        {selection && drag && <SizeLabel selection={selection} area={toDisplayRect(selection)} />}
      </div>
      {hasInstructions && !selection && !drag && (
        <ScreenNote className={styles.prompt}>Draw a rectangle to select the capture area</ScreenNote>
      )}
      {hasInstructions && !isLocked && <ScreenNote className={styles.escapeHint}>Press ESC to cancel</ScreenNote>}
      {hasInstructions && state.hasShortcutHelp && !isLocked && (
        <AreaShortcutsPanel overlay={overlay} isExpanded={state.isShortcutHelpExpanded} />
      )}
      {selection && !isLocked && <AreaToolbar overlay={overlay} selection={selection} presets={presets} />}
      <AreaLoupe overlay={overlay} />
    </>
  );
}
