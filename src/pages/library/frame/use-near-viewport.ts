import { useCallback, useState } from 'react';

/** Whether the element that gets `ref` is in view or within 240 px of it, in whatever area it scrolls. */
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
