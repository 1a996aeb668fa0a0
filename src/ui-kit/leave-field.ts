import { isEditableElement } from './is-editable-element';

/** What is typed counts once its field is left. A window that closes takes the field with it, so its editor leaves it first. */
export function leaveField(): void {
  const field = globalThis.document?.activeElement;
  if (field && isEditableElement(field)) field.blur();
}
