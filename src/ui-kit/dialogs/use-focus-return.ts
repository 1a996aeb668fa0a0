import { useState } from 'react';
import { isEditableElement } from '../is-editable-element';

const POPUP = '[role="menu"], [role$="dialog"]';

/** By an open popup, such as one that gives way to the next question: what had the focus before it. */
const controlsByPopup = new WeakMap<Element, readonly HTMLElement[]>();

/** The control that has the focus, then those that are left when the popup around it has closed. */
function findControls(): readonly HTMLElement[] {
  const control = document.activeElement;
  if (!(control instanceof HTMLElement) || control === document.body) return [];
  const popup = control.closest(POPUP);
  if (!popup) return [control];
  const opener = popup.id && document.querySelector<HTMLElement>(`[aria-controls="${CSS.escape(popup.id)}"]`);
  return [control, ...(controlsByPopup.get(popup) ?? []), ...(opener ? [opener] : [])];
}

/**
 * Where the focus goes when a popup closes that has no trigger of its own: back to the control that had it, or nowhere.
 * By default it would go to whatever had it at some time before.
 */
export function useFocusReturn(returnsFocus: () => boolean = () => true) {
  const [controls] = useState(findControls);
  return {
    ref: (popup: Element | null) => {
      if (popup) controlsByPopup.set(popup, controls);
    },
    finalFocus: () => {
      const control = returnsFocus() && controls.find(({ isConnected }) => isConnected);
      if (!control) return false;
      // A text field doesn't get the focus back: the editor's shortcuts must work at once. The Tab key still goes on
      // from the field.
      if (isEditableElement(control) && !control.closest(POPUP)) {
        queueMicrotask(() => {
          control.focus({ preventScroll: true });
          control.blur();
        });
        return false;
      }
      return control;
    },
  };
}
