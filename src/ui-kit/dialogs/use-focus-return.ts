import { useRef, useState } from 'react';
import { isEditableElement } from '../is-editable-element';
import { wasPressedByPointer } from '../pointer-presses';

const POPUP = '[role="menu"], [role$="dialog"]';

/** Fields that can have the focus without anybody typing in them. */
const NOT_TYPED_INTO = 'select, [readonly], [type="range"], [type="checkbox"], [type="radio"]';

const isTypedInto = (control: Element | null): boolean =>
  isEditableElement(control) && !control.matches(NOT_TYPED_INTO);

/** For each open popup, the controls that had the focus before it opened. */
const controlsByPopup = new WeakMap<Element, readonly HTMLElement[]>();

/** Returns the control, followed by those to try instead if it is in a popup that has closed. */
function listControls(control: Element | null): readonly HTMLElement[] {
  if (!(control instanceof HTMLElement) || control === document.body) return [];
  const popup = control.closest(POPUP);
  if (!popup) return [control];
  const opener = popup.id ? document.querySelector(`[aria-controls="${CSS.escape(popup.id)}"]`) : null;
  return [control, ...(controlsByPopup.get(popup) ?? []), ...listControls(opener)];
}

/**
 * Returns the focus to a control. In an editor, a focused button would take some of the editor's shortcut keys, so
 * after a mouse click the control only marks where the Tab key continues, unless it is in another popup. With the
 * keyboard or VoiceOver, it gets the focus.
 */
function returnFocusTo(control: HTMLElement, isForPointer: boolean): HTMLElement | false {
  if (control.closest(POPUP) || !document.querySelector('[data-editor]')) return control;
  queueMicrotask(() => {
    const { activeElement } = document;
    // Leaves the focus where the chosen action has put it, such as in a field.
    if (activeElement !== document.body && activeElement !== control) return;
    control.focus({ preventScroll: true });
    if (isForPointer) control.blur();
  });
  return false;
}

/**
 * Decides what gets the focus when a popup without a trigger closes: the control that had it before, or nothing. By
 * default, it would go to any element that had it earlier.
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
      // Also checks how the control was pressed: a menu may have been opened with the mouse, but its item chosen with
      // the keyboard.
      return control === typedInto ? control : returnFocusTo(control, isForPointer || wasPressedByPointer(control));
    },
  };
}

/** Decides what gets the focus when a popup closes that was opened by a button. The button's ref must be `trigger`. */
export function useTriggerFocusReturn() {
  const trigger = useRef<HTMLButtonElement>(null);
  const finalFocus = () => {
    const { current: button } = trigger;
    return button !== null && returnFocusTo(button, wasPressedByPointer(button));
  };
  return { trigger, finalFocus };
}
