/** Whether the page's last press came from a pointer. */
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
// Notes clicks by assistive software, which have no pointer events before them and a `detail` of 0.
addEventListener('click', (event) => event.detail === 0 && noteOther(event), { capture: true });

/**
 * Whether the last press came from a pointer, and not from the keyboard or VoiceOver. With a button, only presses on it
 * count.
 */
export const wasPressedByPointer = (button?: Element): boolean => (button ? pressedButtons.has(button) : isLatest);
