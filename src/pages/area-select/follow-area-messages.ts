/*
 * Applies messages of the main process to the overlay's store. `reset` and `preset` begin a new
 * selection from a common start state and send their token back after two frames, while the other
 * messages get no confirmation. The two kinds have separate confirmations, so that a preset
 * doesn't cancel the pending one of a reset. Stopping unsubscribes first and then cancels what is
 * still pending.
 */
import type { AreaOverlayMessage } from '#contracts/capture/area-selection';
import { offeredBridge } from '#page-services/page-bridge';
import { afterTwoFrames } from '#page-services/window/animation-frames';
import { toOverlayRect } from './area-geometry';
import type { AreaOverlay, AreaOverlayState } from './area-overlay-store';
import { handleEscape } from './select-by-keys';

/** Creates a function that confirms a request once its result is painted. */
function createPaintConfirmation(send: (token: number) => void) {
  // Does nothing until a confirmation is pending, so that `stop` can be called at any time.
  let cancel = () => {};
  return {
    confirmAfterPaint(token: number | undefined) {
      if (typeof token !== 'number') return;
      // Only the latest request is confirmed: if token 6 arrives while 5 is still waiting, 5 is
      // never sent.
      cancel();
      cancel = afterTwoFrames(() => send(token));
    },
    stop: () => cancel(),
  };
}

/** Returns the state changes at the start of each selection. */
const createStartState = ({ shadeGeneration }: Readonly<AreaOverlayState>): Partial<AreaOverlayState> => ({
  drag: null,
  isLocked: false,
  presetSlot: null,
  typed: null,
  hasInstructions: true,
  isShortcutHelpExpanded: false,
  shadeGeneration: shadeGeneration + 1,
  isShadeFadingIn: true,
  presetPanel: null,
});

/** Handles messages of the main process. Returns a function that stops this. */
export function followAreaMessages(overlay: AreaOverlay): () => void {
  const bridge = offeredBridge();
  const resets = createPaintConfirmation((token) => bridge.areaResetApplied?.(token));
  const presets = createPaintConfirmation((token) => bridge.areaPresetApplied?.(token));

  const unsubscribe = bridge.onAreaMessage?.((message: AreaOverlayMessage) => {
    switch (message.type) {
      case 'reset':
        // The update below clears `drag`, after which `releasePointer` returns early. The end of
        // the drawing must therefore be reported here.
        overlay.reportDrawing(false);
        // The fields after the start state replace its values. Instructions are shown unless the
        // message explicitly contains `false`.
        overlay.update({
          ...createStartState(overlay.state),
          selection: null,
          pointerShape: 'crosshair',
          hasInstructions: message.showInstructions !== false,
        });
        resets.confirmAfterPaint(message.token);
        break;
      case 'preset':
        overlay.reportDrawing(false);
        // A negative preset index means that no slot is marked, although the rectangle is still
        // applied.
        overlay.update({
          ...createStartState(overlay.state),
          selection: toOverlayRect(message.rect),
          presetSlot: message.presetIndex >= 0 ? message.presetIndex : null,
          pointerShape: 'move',
        });
        presets.confirmAfterPaint(message.token);
        break;
      case 'lock':
        // Ends the drag, because a locked window receives no further mouse events.
        overlay.reportDrawing(false);
        // The selection itself remains, and only the drag ends.
        overlay.update({ isLocked: true, drag: null });
        break;
      case 'unlock':
        overlay.update({ isLocked: false });
        break;
      case 'escape':
        handleEscape(overlay);
    }
  });
  return () => {
    unsubscribe?.();
    resets.stop();
    presets.stop();
  };
}
