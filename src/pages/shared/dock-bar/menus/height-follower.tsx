/*
 * Copies the measured height of its content to an outer frame, which the stylesheet can then
 * animate.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './height-follower.module.css';

/** Animates the height whenever its content changes. */
export function HeightFollower({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      frame.current!.style.height = `${entry!.borderBoxSize[0]!.blockSize}px`;
    });
    // Observes the inner element, because the frame's own height is what gets changed. Observing
    // also reports the initial size.
    observer.observe(content.current!);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={frame} className={styles.frame}>
      <div ref={content}>{children}</div>
    </div>
  );
}
