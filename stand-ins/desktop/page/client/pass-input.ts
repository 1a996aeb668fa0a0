import type { KeyInput, Modifiers, Point, PointerInput } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';

const BUTTONS = ['left', 'middle', 'right'] as const;
const PIXELS_A_LINE = 20;
/** The browser's own keys, for looking at this page itself. */
const KEPT_KEYS = new Set(['F11', 'F12']);

const hasCommandKey = /Mac|iPhone|iPad/.test(navigator.platform);

/** On a keyboard without a command key, Control takes its place: the application runs as on a Mac. */
function modifiersOf({ shiftKey, ctrlKey, altKey, metaKey }: MouseEvent | KeyboardEvent): Modifiers {
  const [control, meta] = hasCommandKey ? [ctrlKey, metaKey] : [metaKey, ctrlKey];
  return { shift: shiftKey, control, alt: altKey, meta };
}

function keyOf({ key }: KeyboardEvent): string {
  if (hasCommandKey) return key;
  if (key === 'Control') return 'Meta';
  return key === 'Meta' ? 'Control' : key;
}

const isPaste = (event: KeyboardEvent) =>
  event.key === 'v' && (hasCommandKey ? event.metaKey : event.ctrlKey) && !event.shiftKey && !event.altKey;

/** No field, menu or dialog of this page itself has the keys. */
const hasFreeKeys = () => document.activeElement === document.body || document.activeElement === null;

const isOnSurface = ({ target }: Event) => target instanceof Element && target.closest('[data-surface]') !== null;

/**
 * Passes the mouse on from the windows and the captured screen, and the keys while nothing else on the page has them.
 * Returns the way to stop.
 */
export function passInput(connection: DesktopConnection, toPoint: (event: MouseEvent) => Point): () => void {
  const listeners = new AbortController();
  const options = { signal: listeners.signal, passive: false };
  let isPressed = false;

  const send = (input: PointerInput) => connection.call('sendPointer', input).catch(() => null);
  const describe = (event: MouseEvent) => ({
    ...toPoint(event),
    buttons: event.buttons,
    modifiers: modifiersOf(event),
  });

  /** One move on its way at a time: a busy page gets fewer moves instead of a long queue. */
  let nextMove: PointerInput | null = null;
  let isMoving = false;
  const sendMoves = async () => {
    if (isMoving) return;
    isMoving = true;
    while (nextMove) {
      const move = nextMove;
      nextMove = null;
      await send(move);
    }
    isMoving = false;
  };
  /** The place of a press counts, so the moves before it must not overtake it. */
  const sendNow = (input: PointerInput) => {
    if (nextMove) void send(nextMove);
    nextMove = null;
    void send(input);
  };

  addEventListener(
    'mousedown',
    (event) => {
      if (!isOnSurface(event)) return;
      event.preventDefault();
      (document.activeElement as HTMLElement | null)?.blur();
      isPressed = true;
      const button = BUTTONS[event.button] ?? 'left';
      sendNow({ type: 'down', ...describe(event), button, clickCount: event.detail });
    },
    options,
  );
  addEventListener(
    'mouseup',
    (event) => {
      if (!isPressed) return;
      isPressed = event.buttons !== 0;
      const button = BUTTONS[event.button] ?? 'left';
      sendNow({ type: 'up', ...describe(event), button, clickCount: event.detail });
    },
    options,
  );
  addEventListener(
    'mousemove',
    (event) => {
      if (!isPressed && !isOnSurface(event)) return;
      nextMove = { type: 'move', ...describe(event) };
      void sendMoves();
    },
    options,
  );
  addEventListener(
    'wheel',
    (event) => {
      if (!isOnSurface(event)) return;
      event.preventDefault();
      const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_A_LINE : 1;
      sendNow({ type: 'wheel', ...describe(event), deltaX: event.deltaX * unit, deltaY: event.deltaY * unit });
    },
    options,
  );
  addEventListener('contextmenu', (event) => event.preventDefault(), options);

  const sendKey = (type: KeyInput['type'], event: KeyboardEvent) => {
    if (!hasFreeKeys() || event.isComposing || KEPT_KEYS.has(event.key)) return;
    // The browser then tells what the person has copied elsewhere.
    if (type === 'down' && isPaste(event)) return;
    event.preventDefault();
    const input = { type, key: keyOf(event), code: event.code, isRepeat: event.repeat, modifiers: modifiersOf(event) };
    void connection.call('sendKey', input).catch(() => null);
  };
  addEventListener('keydown', (event) => sendKey('down', event), options);
  addEventListener('keyup', (event) => sendKey('up', event), options);
  addEventListener(
    'paste',
    (event) => {
      if (!hasFreeKeys()) return;
      const text = event.clipboardData?.getData('text/plain');
      if (text && text !== connection.state().clipboard.text) void connection.call('setClipboard', { text });
      void connection.call('sendKey', { type: 'down', key: 'v', code: 'KeyV', modifiers: { meta: true } });
    },
    options,
  );

  return () => listeners.abort();
}
