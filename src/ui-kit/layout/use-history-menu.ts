import { useEffect } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { isEditableElement } from '../is-editable-element';

/** Presses the command's key where the focus is. In a field, what nobody takes is left to the browser's own undo. */
function pressHistoryKey(command: 'undo' | 'redo'): void {
  const target = document.activeElement ?? document.body;
  const key = { key: 'z', code: 'KeyZ', metaKey: true, shiftKey: command === 'redo' };
  const isLeft = target.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }));
  if (isLeft && isEditableElement(target)) document.execCommand(command);
}

/** "Undo" and "Redo" in the menu bar do what their keys do. */
export function useHistoryMenu(): void {
  useEffect(() => offeredBridge().onHistoryCommand?.(pressHistoryKey), []);
}
