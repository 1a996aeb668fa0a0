import { useEffect } from 'react';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import type { CaptureEditorHandle } from './capture-editor-handle';
import { findShortcut } from './shortcuts';

/** A picker beside a panel edits the document as the panel does. */
const SHEET = '[data-side-sheet]';
/** These take no typing, so undo still works right after a slider was dragged. */
const ARROW_KEY_INPUTS = '[type="range"], [type="checkbox"], [type="radio"], [role="spinbutton"][readonly]';

const isUndoOrRedo = ({ key, metaKey, ctrlKey }: KeyboardEvent) => (metaKey || ctrlKey) && /^[yz]$/i.test(key);

/** The pickers of the preset dialog edit a copy, which has no history. */
const isInSheetOfPanel = (target: HTMLElement) =>
  target.closest(SHEET) !== null && !document.querySelector(`[role="dialog"]:not(${SHEET})`);

/** Keys that are typed into a field, or pressed in a menu or dialog, belong to that. */
export function isKeyForEditor(event: KeyboardEvent): boolean {
  const { target, key, defaultPrevented } = event;
  if (defaultPrevented) return false;
  if (!(target instanceof HTMLElement)) return !isForPopup(target);
  if (isForPopup(target) && !(isUndoOrRedo(event) && isInSheetOfPanel(target))) return false;
  if (target.matches(ARROW_KEY_INPUTS)) return !key.startsWith('Arrow');
  // A closed list keeps the focus, and letters choose from it.
  if (target instanceof HTMLSelectElement) return key === 'Escape' || isUndoOrRedo(event);
  // One that has typing to undo has taken the key already.
  if (target instanceof HTMLTextAreaElement) return isUndoOrRedo(event);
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
