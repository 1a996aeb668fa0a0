import { useRef, useState } from 'react';
import { isEditableElement } from '../is-editable-element';
import { wasPressedByPointer } from '../pointer-presses';

const POPUP = '[role="menu"], [role$="dialog"]';

/** These are fields, too, but keep the focus after a press without any typing. */
const NOT_TYPED_INTO = 'select, [readonly], [type="range"], [type="checkbox"], [type="radio"]';

const isTypedInto = (control: Element | null): boolean =>
  isEditableElement(control) && !control.matches(NOT_TYPED_INTO);

/** By an open popup, such as one that gives way to the next question: what had the focus before it. */
const controlsByPopup = new WeakMap<Element, readonly HTMLElement[]>();

/** The control, then those that are left when the popups around it have closed. */
function listControls(control: Element | null): readonly HTMLElement[] {
  if (!(control instanceof HTMLElement) || control === document.body) return [];
  const popup = control.closest(POPUP);
  if (!popup) return [control];
  const opener = popup.id ? document.querySelector(`[aria-controls="${CSS.escape(popup.id)}"]`) : null;
  return [control, ...(controlsByPopup.get(popup) ?? []), ...listControls(opener)];
}

/**
 * An editor has keys for everything, and a button that had the focus would take some of them. For a person with a mouse
 * the control there only marks the place from which the Tab key goes on, unless it lies in another popup. VoiceOver and
 * whoever works with keys would lose their place.
 */
function giveBackTo(control: HTMLElement, isForPointer: boolean): HTMLElement | false {
  if (control.closest(POPUP) || !document.querySelector('[data-editor]')) return control;
  queueMicrotask(() => {
    const { activeElement } = document;
    // What was chosen in the popup may have given the focus to a field.
    if (activeElement !== document.body && activeElement !== control) return;
    control.focus({ preventScroll: true });
    if (isForPointer) control.blur();
  });
  return false;
}

/**
 * Where the focus goes when a popup closes that has no trigger of its own: back to the control that had it, or nowhere.
 * By default it would go to whatever had it at some time before.
 */
export function useFocusReturn(returnsFocus: () => boolean = () => true) {
  const [{ controls, typedInto, isForPointer }] = useState(() => {
    const { activeElement } = document;
    return {
      controls: listControls(activeElement),
      typedInto: isTypedInto(activeElement) ? activeElement : null,
      isForPointer: wasPressedByPointer(),
    };
  });
  return {
    ref: (popup: Element | null) => {
      if (popup) controlsByPopup.set(popup, controls);
    },
    finalFocus: () => {
      const control = returnsFocus() && controls.find(({ isConnected }) => isConnected);
      if (!control) return false;
      // A menu may have been opened with the mouse, and its entry chosen by keys.
      return control === typedInto ? control : giveBackTo(control, isForPointer || wasPressedByPointer(control));
    },
  };
}

/** The same for a popup that opens from a button, which gets the `trigger`. */
export function useTriggerFocusReturn() {
  const trigger = useRef<HTMLButtonElement>(null);
  const finalFocus = () => {
    const { current: button } = trigger;
    return button !== null && giveBackTo(button, wasPressedByPointer(button));
  };
  return { trigger, finalFocus };
}
