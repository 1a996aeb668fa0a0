/**
 * Tells the page about the focus of its window, which only the desktop knows: to the browser, every window has the
 * focus.
 */
let isFocused = false;

/**
 * Focus events of elements inside the page also pass the window's capture phase, so the target is
 * checked and only the window's and the document's own events count.
 */
const isOfWindow = ({ target }: Event) => target === window || target === document;

function dispatch(name: 'focus' | 'blur', bubblingName: 'focusin' | 'focusout', target: EventTarget | null): void {
  target?.dispatchEvent(new FocusEvent(name));
  target?.dispatchEvent(new FocusEvent(bubblingName, { bubbles: true }));
}

const focusedElement = () => (document.activeElement === document.body ? null : document.activeElement);

export function followDesktopFocus(isFocusedAtFirst: boolean): void {
  isFocused = isFocusedAtFirst;
  document.hasFocus = () => isFocused;
  for (const name of ['focus', 'blur']) {
    window.addEventListener(
      name,
      (event) => {
        // Events sent by script have isTrusted false, so the ones that setWindowFocus dispatches
        // get through while the browser's own are held back.
        if (event.isTrusted && isOfWindow(event)) event.stopImmediatePropagation();
      },
      { capture: true },
    );
  }
}

/**
 * Repeating the current state sends nothing. The flag changes before any event goes out, so a
 * listener that calls document.hasFocus() already gets the new value.
 */
export function setWindowFocus(focused: boolean): void {
  if (focused === isFocused) return;
  isFocused = focused;
  if (focused) {
    window.dispatchEvent(new FocusEvent('focus'));
    dispatch('focus', 'focusin', focusedElement());
  } else {
    dispatch('blur', 'focusout', focusedElement());
    window.dispatchEvent(new FocusEvent('blur'));
  }
}
