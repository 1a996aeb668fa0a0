import { useEffect } from 'react';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import { isUndoForEditor } from '#ui-kit/is-undo-for-editor.ts';
import type { CaptureEditorHandle } from './capture-editor-handle';
import { findShortcut } from './shortcuts';

/** Inputs that use only the arrow keys. The editor's other shortcuts still work right after a slider was dragged. */
const ARROW_KEY_INPUTS = '[type="range"], [type="checkbox"], [type="radio"], [role="spinbutton"][readonly]';

/** Whether a key press is meant for the editor, and not for a text field, a menu or a dialog. */
export function isKeyForEditor(event: KeyboardEvent): boolean {
  const { target, key, defaultPrevented } = event;
  if (defaultPrevented) return false;
  if (isUndoForEditor(event)) return true;
  if (isForPopup(target)) return false;
  if (target instanceof HTMLElement && target.matches(ARROW_KEY_INPUTS)) return !key.startsWith('Arrow');
  // Leaves all keys but Escape to a select box, where letters choose an option, even while its list is closed.
  if (target instanceof HTMLSelectElement) return key === 'Escape';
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
