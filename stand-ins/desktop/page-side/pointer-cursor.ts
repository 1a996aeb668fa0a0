const TYPED_INTO = 'input:not([type=button], [type=checkbox], [type=radio], [type=range], [type=submit]), textarea';

/** What the browser would show for `cursor: auto`. */
function automaticCursor(element: Element): string {
  if (element.closest('a[href]')) return 'pointer';
  const isText = element.matches(TYPED_INTO) || (element as HTMLElement).isContentEditable;
  return isText ? 'text' : 'default';
}

/** The desktop draws the pointer, so it has to know which shape the page wants. */
export function reportCursor(report: (name: string) => void): void {
  let reported = 'default';
  let pointedAt: Element | null = null;
  const readCursor = () => {
    const element = pointedAt!;
    pointedAt = null;
    const wanted = getComputedStyle(element).cursor;
    const name = wanted === 'auto' ? automaticCursor(element) : wanted;
    if (name === reported) return;
    reported = name;
    report(name);
  };
  window.addEventListener(
    'mousemove',
    ({ target }) => {
      if (!(target instanceof Element)) return;
      // Read at once, it would make the page work out its styles once more for each move.
      if (!pointedAt) requestAnimationFrame(() => setTimeout(readCursor));
      pointedAt = target;
    },
    { capture: true, passive: true },
  );
}
