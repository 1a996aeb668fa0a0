const TYPED_INTO = 'input:not([type=button], [type=checkbox], [type=radio], [type=range], [type=submit]), textarea';

/** The cursor that the browser shows for `cursor: auto`. */
function automaticCursor(element: Element): string {
  if (element.closest('a[href]')) return 'pointer';
  const isText = element.matches(TYPED_INTO) || (element as HTMLElement).isContentEditable;
  return isText ? 'text' : 'default';
}

/** Reports the cursor's shape to the desktop, which draws the pointer. */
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
