import { type RefObject, useLayoutEffect, useState } from 'react';

/** The width that an element's content gives it, whatever its page does to it by transforms. Absent until it is known. */
export function useMeasuredWidth(element: RefObject<HTMLElement | null>): number | undefined {
  const [width, setWidth] = useState<number>();

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.borderBoxSize[0]!.inlineSize));
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);

  return width;
}
