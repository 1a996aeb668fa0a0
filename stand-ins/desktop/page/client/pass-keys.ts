import type { KeyInput } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { keyOf, modifiersOf } from './person-keyboard';
import { createTypingField, isComposing } from './typing-field';

/** Keys that stay with the browser, for inspecting this page. */
const KEPT_KEYS = new Set(['F11', 'F12']);

function isPaste(event: KeyboardEvent): boolean {
  const { meta, shift, alt } = modifiersOf(event);
  return event.key === 'v' && meta === true && !shift && !alt;
}

/** Sends keys to the desktop while no control of this page has the focus. */
export function passKeys(connection: DesktopConnection, signal: AbortSignal): void {
  const send = (input: KeyInput) => void connection.call('sendKey', input).catch(() => null);
  const hasFreeKeys = createTypingField((text) => {
    for (const key of text) for (const type of ['down', 'up'] as const) send({ type, key, code: '' });
  }, signal);

  const pass = (type: KeyInput['type']) => (event: KeyboardEvent) => {
    if (!hasFreeKeys() || isComposing(event) || KEPT_KEYS.has(event.key)) return;
    // Leaves pasting to the browser, whose paste event provides what the person copied in other programs.
    if (type === 'down' && isPaste(event)) return;
    event.preventDefault();
    send({ type, key: keyOf(event), code: event.code, isRepeat: event.repeat, modifiers: modifiersOf(event) });
  };
  const paste = (event: ClipboardEvent) => {
    if (!hasFreeKeys()) return;
    event.preventDefault();
    const text = event.clipboardData?.getData('text/plain');
    if (text && text !== connection.state().clipboard.text) void connection.call('setClipboard', { text });
    send({ type: 'down', key: 'v', code: 'KeyV', modifiers: { meta: true } });
  };

  addEventListener('keydown', pass('down'), { signal });
  addEventListener('keyup', pass('up'), { signal });
  addEventListener('paste', paste, { signal });
}
