/** Whether the last press of the page came from a pointer. */
let isLatest = false;
const pressedButtons = new WeakSet<Element>();

const note = (isPointer: boolean) => (event: Event) => {
  isLatest = isPointer;
  const button = event.target instanceof Element && event.target.closest('button');
  if (!button) return;
  if (isPointer) pressedButtons.add(button);
  else pressedButtons.delete(button);
};

const notePointer = note(true);
const noteOther = note(false);
addEventListener('pointerdown', notePointer, { capture: true });
addEventListener('keydown', noteOther, { capture: true });
// Assistive software clicks without a pointer, and its clicks have no count.
addEventListener('click', (event) => event.detail === 0 && noteOther(event), { capture: true });

/** Whether the last press on this button, or else on anything, came from a pointer and not from keys or VoiceOver. */
export const wasPressedByPointer = (button?: Element): boolean => (button ? pressedButtons.has(button) : isLatest);
