import type { PageRectangle } from '#contracts/base/geometry';
import type { AreaOverlayMessage } from '#contracts/capture/area-selection';
import { offeredBridge } from '#page-services/page-bridge';
import { afterTwoFrames } from '#page-services/window/animation-frames';
import { toOverlayRect } from './area-geometry';
import type { AreaOverlay, AreaOverlayState } from './area-overlay-store';
import { takeEscape } from './select-by-keys';

/** Answers the newest token once what it asked for is painted. */
function createReceipt(send: (token: number) => void) {
  let callOff = () => {};
  return {
    owe(token: number | undefined) {
      if (typeof token !== 'number') return;
      callOff();
      callOff = afterTwoFrames(() => send(token));
    },
    stop: () => callOff(),
  };
}

/** How every selection begins, with an area or without. */
const afresh = ({ shadeGeneration }: Readonly<AreaOverlayState>): Partial<AreaOverlayState> => ({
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

type PresetMessage = Extract<AreaOverlayMessage, { type: 'preset' }>;

/** Does what the main process asks of the overlay. Gives the function that ends this. */
export function followAreaMessages(overlay: AreaOverlay): () => void {
  const bridge = offeredBridge();
  const resets = createReceipt((token) => bridge.areaResetApplied?.(token));
  const presets = createReceipt((token) => bridge.areaPresetApplied?.(token));

  let shown: { preset: PresetMessage; selection: PageRectangle } | null = null;
  const showPreset = (preset: PresetMessage) => {
    const selection = toOverlayRect(preset.rect, overlay.pixelsPerPoint);
    overlay.update({ selection, presetSlot: preset.presetIndex >= 0 ? preset.presetIndex : null });
    shown = { preset, selection };
  };
  /** The window may take the size of its new display only after the message. */
  const handleResize = () => {
    if (shown && shown.selection === overlay.state.selection) showPreset(shown.preset);
  };
  addEventListener('resize', handleResize);

  const unsubscribe = bridge.onAreaMessage?.((message: AreaOverlayMessage) => {
    switch (message.type) {
      case 'reset':
        overlay.reportDrawing(false);
        overlay.update({
          ...afresh(overlay.state),
          selection: null,
          pointerShape: 'crosshair',
          hasInstructions: message.showInstructions !== false,
        });
        resets.owe(message.token);
        break;
      case 'preset':
        overlay.reportDrawing(false);
        overlay.update({ ...afresh(overlay.state), pointerShape: 'move' });
        showPreset(message);
        presets.owe(message.token);
        break;
      case 'lock':
        // The window lets the mouse through from now on, so nothing else would end a drag.
        overlay.reportDrawing(false);
        overlay.update({ isLocked: true, drag: null });
        break;
      case 'unlock':
        overlay.update({ isLocked: false });
        break;
      case 'escape':
        takeEscape(overlay);
    }
  });
  return () => {
    removeEventListener('resize', handleResize);
    unsubscribe?.();
    resets.stop();
    presets.stop();
  };
}
