/*
 * Marks the frame around a scrolling area with two attributes that tell whether content lies
 * beyond its top or bottom, without rendering again in React.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import styles from './sidebar-scroller.module.css';

/**
 * Distances below this count as being at the edge, because scrollTop can be fractional while
 * scrollHeight and clientHeight are rounded.
 */
const AT_EDGE_PX = 2;

/** Scrolling area without a scroll bar. It fades out at each end beyond which there is more. */
export function SidebarScroller({ children }: { children: ReactNode }) {
  const frameRef = useRef<HTMLDivElement>(null);
  const scrollerRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const [frame, scroller] = [frameRef.current!, scrollerRef.current!];
    const update = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      frame.toggleAttribute('data-more-above', scrollTop >= AT_EDGE_PX);
      frame.toggleAttribute('data-more-below', scrollHeight - scrollTop - clientHeight >= AT_EDGE_PX);
    };
    const observer = new ResizeObserver(update);
    observer.observe(scroller);
    // The content is observed too, since its growth changes scrollHeight without resizing the
    // scroller. Observing also triggers a first report, which sets the initial attributes.
    observer.observe(scroller.firstElementChild!);
    scroller.addEventListener('scroll', update, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', update);
    };
  }, []);

  return (
    <div ref={frameRef} className={styles.frame}>
      <div ref={scrollerRef} className={styles.scroller} data-scroller>
        <div className={styles.content}>{children}</div>
      </div>
    </div>
  );
}
