import { isForPopup } from './dialogs/is-for-popup';
import { isEditableElement } from './is-editable-element';
import { letterOfKey } from './letter-of-key';

const SHEET = '[data-side-sheet]';
/**
 * Fields that may have the focus without any typing to undo: a list after a choice, a slider after a drag, a number or a
 * colour that was reported. A text area that has typing to undo has taken the key already.
 */
const FIELDS_WITHOUT_TYPING =
  'select, textarea, [readonly], [type="range"], [type="checkbox"], [type="radio"], [data-holds-typing="false"]';
/** A field whose typing was undone. Redo restores the typing, and a further Undo is the editor's. */
const FIELDS_WITH_UNDONE_TYPING = '[data-holds-typing="undone"]';

/**
 * Whether a key belongs to the sheet beside a panel, which edits the document like the panel itself. That includes keys
 * without a focused element, because Enter in a field of the sheet removes the focus.
 */
export const belongsToPanelSheet = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  (target === document.body || target.closest(SHEET) !== null) &&
  !document.querySelector(`[role$="dialog"]:not(${SHEET})`);

/** Whether a key is Undo or Redo, and means the editor's document, not the field or dialog in which it is pressed. */
export function isUndoForEditor(event: KeyboardEvent): boolean {
  const { target, metaKey, ctrlKey, altKey, shiftKey } = event;
  const letter = letterOfKey(event);
  if (!(metaKey || ctrlKey) || altKey || !/^[yz]$/.test(letter)) return false;
  if (isForPopup(target) && !belongsToPanelSheet(target)) return false;
  const isRedo = shiftKey || letter === 'y';
  return (
    !isEditableElement(target) ||
    target.matches(FIELDS_WITHOUT_TYPING) ||
    (!isRedo && target.matches(FIELDS_WITH_UNDONE_TYPING))
  );
}
