import { type RefObject, useLayoutEffect, useState } from 'react';

/** Returns an element's layout width, which ignores CSS transforms. Undefined until it is measured. */
export function useMeasuredWidth(element: RefObject<HTMLElement | null>): number | undefined {
  const [width, setWidth] = useState<number>();

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.borderBoxSize[0]!.inlineSize));
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);

  return width;
}
