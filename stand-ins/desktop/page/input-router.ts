import type { ScreenInput } from '../captured-screen/screen-input';
import type { KeyInput, PointerInput } from '../desktop-records';
import type { Desktop } from '../desktop-state';
import { WindowDrag } from './window-drag';

export type InputRouter = ReturnType<typeof routeInput>;

/** Sends input to the application's windows, and to the X screen behind them if no window takes it. */
export function routeInput(desktop: Desktop, screen: ScreenInput | null) {
  /**
   * True from a mouse press on the X screen behind the windows until the release, because the screen gets the whole
   * drag.
   */
  let isScreenPressed = false;
  const windowDrag = new WindowDrag(desktop);
  /**
   * Settles when it is known what the last mouse press has hit: a window's frame, its page or the screen. Later events
   * must wait for this.
   */
  let lastDecision: Promise<unknown> = Promise.resolve();

  return {
    /** Sends mouse input. Resolves with the id of the window that took it, or null. */
    async pointer(input: PointerInput): Promise<number | null> {
      if (desktop.isPicking) return desktop.sendPointer(input);
      const decision = lastDecision.then(() => windowDrag.takes(input));
      lastDecision = decision;
      if (await decision) return desktop.windowAt(input)?.id ?? null;
      if (isScreenPressed) desktop.change('pointer', { x: input.x, y: input.y });
      const windowId = isScreenPressed ? null : await desktop.sendPointer(input);
      if (input.type === 'down') isScreenPressed = windowId === null;
      if (input.type === 'up' && !input.buttons) isScreenPressed = false;
      if (input.type === 'up' && desktop.state.fileDrag) await desktop.endFileDrag(input);
      else if (windowId === null) screen?.pointer(input);
      return windowId;
    },
    /**
     * Sends a key. After a click outside the application's windows, the other programs get all keys except global
     * shortcuts.
     */
    async key(input: KeyInput): Promise<number | 'shortcut' | null> {
      await lastDecision;
      if (input.key === 'Escape' && desktop.state.fileDrag) await desktop.endFileDrag(null);
      const taken = await desktop.sendKey(input);
      if (taken === null) screen?.key(input);
      return taken;
    },
  };
}
