import type { Point, PointerInput } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { modifiersOf } from './person-keyboard';

const BUTTONS = ['left', 'middle', 'right'] as const;
const PIXELS_A_LINE = 20;

const isOnSurface = ({ target }: Event) => target instanceof Element && target.closest('[data-surface]') !== null;

/** True for buttons of windows, the dock and notices. They must not keep the focus, unlike menus and dialogs. */
const isOnDesktopButton = ({ target }: Event) =>
  target instanceof Element &&
  target.closest('a, button') !== null &&
  !target.closest('[role=dialog], .menu-bar button');

/** Sends pointer moves one at a time, so that a busy application gets fewer moves instead of a long queue. */
function pointerQueue(connection: DesktopConnection) {
  const send = (input: PointerInput) => connection.call('sendPointer', input).catch(() => null);
  let nextMove: PointerInput | null = null;
  let isMoving = false;
  return {
    async move(input: PointerInput): Promise<void> {
      nextMove = input;
      if (isMoving) return;
      isMoving = true;
      while (nextMove) {
        const move = nextMove;
        nextMove = null;
        await send(move);
      }
      isMoving = false;
    },
    /** Sends a press or release, after the last pending move, so that it hits the right position. */
    now(input: PointerInput): void {
      if (nextMove) void send(nextMove);
      nextMove = null;
      void send(input);
    },
  };
}

/** Sends mouse input to the application's windows and to the X screen behind them. */
export function passPointer(
  connection: DesktopConnection,
  toPoint: (event: MouseEvent) => Point,
  signal: AbortSignal,
): void {
  const options = { signal, passive: false };
  const queue = pointerQueue(connection);
  let isPressed = false;

  const describe = (event: MouseEvent) => ({
    ...toPoint(event),
    buttons: event.buttons,
    modifiers: modifiersOf(event),
  });
  const sendButton = (type: 'down' | 'up', event: MouseEvent) => {
    const button = BUTTONS[event.button] ?? 'left';
    queue.now({ type, ...describe(event), button, clickCount: event.detail });
  };

  const press = (event: MouseEvent) => {
    if (!isOnSurface(event)) {
      if (isOnDesktopButton(event)) event.preventDefault();
      return;
    }
    event.preventDefault();
    // Removes the focus from this page's controls, so that the windows get the keys again.
    (document.activeElement as HTMLElement | null)?.blur();
    isPressed = true;
    sendButton('down', event);
  };
  const release = (event: MouseEvent) => {
    if (!isPressed) return;
    isPressed = event.buttons !== 0;
    sendButton('up', event);
  };
  const move = (event: MouseEvent) => {
    if (isPressed || isOnSurface(event)) void queue.move({ type: 'move', ...describe(event) });
  };
  const turnWheel = (event: WheelEvent) => {
    if (!isOnSurface(event)) return;
    event.preventDefault();
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_A_LINE : 1;
    queue.now({ type: 'wheel', ...describe(event), deltaX: event.deltaX * unit, deltaY: event.deltaY * unit });
  };

  addEventListener('mousedown', press, options);
  addEventListener('mouseup', release, options);
  addEventListener('mousemove', move, options);
  addEventListener('wheel', turnWheel, options);
  addEventListener('contextmenu', (event) => event.preventDefault(), options);
}
