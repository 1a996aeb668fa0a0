import { useEffect } from 'react';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import type { CaptureEditorHandle } from './capture-editor-handle';
import { findShortcut } from './shortcuts';

const POPUPS = '[role="menu"], [role="listbox"], [role="dialog"], [role="alertdialog"]';
/** These take no typing, so undo still works right after a slider was dragged. */
const ARROW_KEY_INPUTS = '[type="range"], [type="checkbox"], [type="radio"], [role="spinbutton"][readonly]';

/** Keys that are typed into a field, or pressed in a menu or dialog, belong to that. */
export function isKeyForEditor({ target, key, defaultPrevented }: KeyboardEvent): boolean {
  if (defaultPrevented) return false;
  if (!(target instanceof HTMLElement)) return true;
  if (target.closest(POPUPS)) return false;
  if (target.matches(ARROW_KEY_INPUTS)) return !key.startsWith('Arrow');
  return !isEditableElement(target);
}

export function useCaptureKeyboard(editor: CaptureEditorHandle): void {
  useEffect(() => {
    function handleKey(event: KeyboardEvent): void {
      const command = isKeyForEditor(event) && findShortcut(editor, event);
      if (!command) return;
      event.preventDefault();
      command();
    }
    window.addEventListener('keydown', handleKey);
    return () => window.removeEventListener('keydown', handleKey);
  }, [editor]);
}
