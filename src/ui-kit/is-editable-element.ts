/** Whether keys that go to this target are meant for it, and not for the page's shortcuts. */
export const isEditableElement = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'));
