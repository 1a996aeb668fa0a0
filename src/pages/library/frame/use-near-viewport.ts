import { useEffect, useState } from 'react';

/** Whether the element that gets `ref` is in view or within 240 px of it, in whatever area it scrolls. */
export function useNearViewport() {
  const [element, ref] = useState<Element | null>(null);
  const [isNear, setIsNear] = useState(false);
  useEffect(() => {
    if (!element) return;
    const observer = new IntersectionObserver((changes) => setIsNear(changes.at(-1)!.isIntersecting), {
      root: element.closest('[data-scroll-area]'),
      rootMargin: '240px 0px',
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return { ref, isNear };
}
