import { isEditableElement } from './is-editable-element';

/** What is typed counts once its field is left. A window that closes takes the field with it, so its editor leaves it first. */
export function leaveField(): void {
  const field = globalThis.document?.activeElement;
  if (field && isEditableElement(field)) field.blur();
}

/**
 * Lets the focused field report what was typed, and gives the focus back, for whoever types on. A text area keeps the focus
 * all the time: it reports each letter.
 */
export function takeOverTyping(): void {
  const field = globalThis.document?.activeElement;
  if (!field || !isEditableElement(field) || field instanceof HTMLTextAreaElement) return;
  field.blur();
  // By then the field has its new value. Before, it would begin again with the old one.
  queueMicrotask(() => field.focus({ preventScroll: true }));
}
