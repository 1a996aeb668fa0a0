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
  window.addEventListener(
    'mousemove',
    ({ target }) => {
      if (!(target instanceof Element)) return;
      const wanted = getComputedStyle(target).cursor;
      const name = wanted === 'auto' ? automaticCursor(target) : wanted;
      if (name === reported) return;
      reported = name;
      report(name);
    },
    { capture: true, passive: true },
  );
}
