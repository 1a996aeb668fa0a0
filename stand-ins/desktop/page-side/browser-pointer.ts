/**
 * Drops events of the browser's own pointer, which rests in the corner of its screen and "moves" into each window that
 * appears there. The page would take it for the person's pointer.
 */
export function ignoreBrowserPointer(): void {
  const ignore = (event: MouseEvent) => {
    if (event.screenX === 0 && event.screenY === 0 && event.buttons === 0) event.stopImmediatePropagation();
  };
  for (const type of ['mousemove', 'pointermove'] as const) window.addEventListener(type, ignore, true);
}
