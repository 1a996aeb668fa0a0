import { useCallback, useState } from 'react';

/** Returns whether the element with `ref` is visible in its scroll area, or less than 240 px away. */
export function useNearViewport() {
  const [isNear, setIsNear] = useState(false);
  const ref = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver((changes) => setIsNear(changes.at(-1)!.isIntersecting), {
      root: element.closest('[data-scroll-area]'),
      rootMargin: '240px 0px',
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, isNear };
}
