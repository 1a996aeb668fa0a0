/** Whether keys sent to this element are input for it, and not shortcuts of the page. */
export const isEditableElement = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'));
