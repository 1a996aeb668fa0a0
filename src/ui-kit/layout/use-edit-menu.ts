import { useEffect } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { isEditableElement } from '../is-editable-element';

const KEYS = {
  undo: { key: 'z', code: 'KeyZ', metaKey: true },
  redo: { key: 'z', code: 'KeyZ', metaKey: true, shiftKey: true },
  cut: { key: 'x', code: 'KeyX', metaKey: true },
  copy: { key: 'c', code: 'KeyC', metaKey: true },
  paste: { key: 'v', code: 'KeyV', metaKey: true },
  delete: { key: 'Backspace', code: 'Backspace' },
} satisfies Record<string, KeyboardEventInit>;

/** Presses the command's key where the focus is, and tells whether somebody took it. */
function pressKey(command: keyof typeof KEYS): boolean {
  const target = document.activeElement ?? document.body;
  return !target.dispatchEvent(new KeyboardEvent('keydown', { ...KEYS[command], bubbles: true, cancelable: true }));
}

/** In a field, what nobody takes is left to the browser's own command. Only selected text is deleted. */
function runCommand(command: 'undo' | 'redo' | 'delete'): void {
  if (pressKey(command) || !isEditableElement(document.activeElement)) return;
  if (command !== 'delete' || String(getSelection())) document.execCommand(command);
}

/** The menu bar has the browser cut, copy or paste, as do keys that nobody took. It asks the page first. */
function takeClipboardEvent(event: ClipboardEvent): void {
  if (pressKey(event.type as 'cut' | 'copy' | 'paste')) event.preventDefault();
}

/** The editing commands of the menu bar do what their keys do. */
export function useEditMenu(): void {
  useEffect(() => offeredBridge().onEditCommand?.(runCommand), []);
  useEffect(() => {
    const stop = new AbortController();
    for (const type of ['cut', 'copy', 'paste'] as const)
      document.addEventListener(type, takeClipboardEvent, { signal: stop.signal });
    return () => stop.abort();
  }, []);
}
