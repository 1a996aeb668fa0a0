import type { ScreenInput } from '../captured-screen/screen-input';
import type { KeyInput, PointerInput } from '../desktop-records';
import type { Desktop } from '../desktop-state';
import { WindowDrag } from './window-drag';

export type InputRouter = ReturnType<typeof routeInput>;

/** Gives what a person does to the application's windows, and what none of them takes to the captured screen. */
export function routeInput(desktop: Desktop, screen: ScreenInput | null) {
  /** A drag that began on the captured screen stays there until the button is up. */
  let isScreenPressed = false;
  const windowDrag = new WindowDrag(desktop);
  /** A press waits for its page to say what it hit; what follows must not overtake it. */
  let lastDecision: Promise<unknown> = Promise.resolve();

  return {
    /** Resolves with the id of the window that took it, or null. */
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
    /** A press on the captured screen takes the focus from every window, so its programs get all but the shortcuts. */
    async key(input: KeyInput): Promise<number | 'shortcut' | null> {
      await lastDecision;
      if (input.key === 'Escape' && desktop.state.fileDrag) await desktop.endFileDrag(null);
      const taken = await desktop.sendKey(input);
      if (taken === null) screen?.key(input);
      return taken;
    },
  };
}
