import { useEffect, useRef } from 'react';
import type { FileDrag } from '../../desktop-records';

/** Draws the files that the person drags out of a window, at the pointer. */
export function DraggedFiles({ drag: { icon, paths } }: { drag: FileDrag }) {
  const picture = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const follow = ({ clientX, clientY }: MouseEvent) => {
      if (picture.current) picture.current.style.translate = `${clientX}px ${clientY}px`;
    };
    addEventListener('mousemove', follow);
    return () => removeEventListener('mousemove', follow);
  }, []);
  return (
    <div ref={picture} className="dragged-files">
      <img src={icon} alt="" />
      {paths.length > 1 && <span>{paths.length}</span>}
    </div>
  );
}
