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

/** Dispatches the command's shortcut key at the focused element. Returns whether it was handled. */
function pressKey(command: keyof typeof KEYS): boolean {
  const target = document.activeElement ?? document.body;
  return !target.dispatchEvent(new KeyboardEvent('keydown', { ...KEYS[command], bubbles: true, cancelable: true }));
}

/**
 * Runs an editing command. In a text field, the browser's own command is the fallback. Delete only removes selected
 * text.
 */
function runCommand(command: 'undo' | 'redo' | 'delete'): void {
  if (pressKey(command) || !isEditableElement(document.activeElement)) return;
  if (command !== 'delete' || String(getSelection())) document.execCommand(command);
}

/** Handles cut, copy and paste of the menu bar and of unhandled keys. The browser fires these events before it acts. */
function takeClipboardEvent(event: ClipboardEvent): void {
  if (pressKey(event.type as 'cut' | 'copy' | 'paste')) event.preventDefault();
}

/** Makes the editing commands in the menu bar do the same as their shortcut keys. */
export function useEditMenu(): void {
  useEffect(() => offeredBridge().onEditCommand?.(runCommand), []);
  useEffect(() => {
    const stop = new AbortController();
    for (const type of ['cut', 'copy', 'paste'] as const)
      document.addEventListener(type, takeClipboardEvent, { signal: stop.signal });
    return () => stop.abort();
  }, []);
}
