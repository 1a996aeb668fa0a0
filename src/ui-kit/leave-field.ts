import { isEditableElement } from './is-editable-element';

/**
 * Commits typed text by removing the focus. Call it before a window closes, since its fields disappear without a blur
 * event.
 */
export function leaveField(): void {
  const field = globalThis.document?.activeElement;
  if (field && isEditableElement(field)) field.blur();
}

/**
 * Commits the text of the focused field, and lets the person type on. Skips text areas, which report every letter, and
 * read-only fields: a slider that was dragged would become a field for typing and take the next keys.
 */
export function takeOverTyping(): void {
  const field = globalThis.document?.activeElement;
  if (!field || !isEditableElement(field) || field.matches('textarea, [readonly]')) return;
  field.blur();
  // Focuses the field again in a microtask, because it has its new value only then. Earlier, it would start with the
  // old one.
  queueMicrotask(() => field.focus({ preventScroll: true }));
}
