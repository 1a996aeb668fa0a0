/**
 * The browser has a pointer of its own, which rests in the corner of its screen and "moves" into each window that
 * appears there. A page would take that for the person's, and forget what they point at.
 */
export function ignoreBrowserPointer(): void {
  const ignore = (event: MouseEvent) => {
    if (event.screenX === 0 && event.screenY === 0 && event.buttons === 0) event.stopImmediatePropagation();
  };
  for (const type of ['mousemove', 'pointermove'] as const) window.addEventListener(type, ignore, true);
}
