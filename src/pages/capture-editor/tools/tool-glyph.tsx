/*
 * Building blocks for the tool icons, which share a 22-unit grid and take their main colour from
 * the surrounding text colour.
 */
import type { ReactNode } from 'react';

export const INK = '#1C1C1C';

export function Glyph({ children }: { children: ReactNode }) {
  return (
    <svg
      width="22"
      height="22"
      viewBox="0 0 22 22"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      {children}
    </svg>
  );
}

/** Icon with a dark drawing on a light tile. */
export function Tile({ children, radius = 6 }: { children: ReactNode; radius?: number }) {
  return (
    <Glyph>
      <rect x="1" y="1" width="20" height="20" rx={radius} fill="currentColor" />
      <g stroke={INK} strokeWidth="1.7">
        {children}
      </g>
    </Glyph>
  );
}

/**
 * The square is 18 units wide, so a radius of 9 makes it a full circle, while 5 only rounds the
 * corners.
 */
export const Outline = ({ radius }: { radius: number }) => (
  <Glyph>
    <rect x="2" y="2" width="18" height="18" rx={radius} stroke="currentColor" strokeWidth="2" />
  </Glyph>
);
