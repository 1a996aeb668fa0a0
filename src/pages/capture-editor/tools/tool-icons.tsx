/*
 * Holds the tool icons as ready-made elements, keyed by tool id. They are built from three small
 * components for the bare drawing area, the light tile and the outlined shape, so that size and
 * line style stay uniform.
 */
import type { ReactNode } from 'react';

const INK = '#1C1C1C';

/**
 * Hidden from assistive technology, so the control around an icon has to supply the name.
 */
function Glyph({ children }: { children: ReactNode }) {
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

/** A dark drawing on a light tile. */
function Tile({ children, radius = 6 }: { children: ReactNode; radius?: number }) {
  // The group sets the stroke for the drawing inside. A path can override it, as the solid parts
  // of the blur icon do with a stroke of "none".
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
 * The stroke of 2 is centred on the edge of the square, so the outline reaches from 1 to 21, just
 * like the tile.
 */
const Outline = ({ radius }: { radius: number }) => (
  <Glyph>
    <rect x="2" y="2" width="18" height="18" rx={radius} stroke="currentColor" strokeWidth="2" />
  </Glyph>
);

/**
 * The elements are created once, when the module loads, and take on the text colour of the place
 * where they are rendered.
 */
export const toolIcons = {
  pointer: (
    <Glyph>
      <path d="m4 3.5 14.5 6-6.2 2.6L9.8 18.5Z" fill="currentColor" stroke="currentColor" strokeWidth="2" />
    </Glyph>
  ),
  rectangle: <Outline radius={5} />,
  circle: <Outline radius={9} />,
  line: (
    <Tile>
      <path d="m6.5 15.5 9-9" />
    </Tile>
  ),
  arrow: (
    <Tile>
      <path d="m6.5 15.5 9-9M9.5 6.5h6v6" />
    </Tile>
  ),
  text: (
    <Tile>
      <path d="M7 7h8m-4 0v8.5" />
    </Tile>
  ),
  image: (
    <Tile>
      <path d="m5.5 15.5 3.3-4.5 2.8 3.4 1.9-1.9 3 3Z" fill={INK} strokeWidth="1.2" />
      <circle cx="14" cy="7.6" r="1.7" fill={INK} stroke="none" />
    </Tile>
  ),
  annotation: (
    <Tile>
      <path d="m6.2 15.8.7-3.2 6.2-6.2a1.77 1.77 0 0 1 2.5 2.5l-6.2 6.2Z" strokeWidth="1.5" />
    </Tile>
  ),
  numbered: (
    <Tile radius={10}>
      <path d="m8.8 8.6 2.7-1.9v8.6" />
    </Tile>
  ),
  blur: (
    <Tile>
      <path d="M7.5 5.5H11V11H5.5V7.5a2 2 0 0 1 2-2ZM11 11h5.5v3.5a2 2 0 0 1-2 2H11Z" fill={INK} stroke="none" />
      <path d="M11 5.5h3.5a2 2 0 0 1 2 2V11H5.5v3.5a2 2 0 0 0 2 2H11Z" fill={INK} stroke="none" opacity="0.25" />
    </Tile>
  ),
  ocr: (
    <Tile>
      <path d="M6.5 8.7h9m-9 4.6H12" />
    </Tile>
  ),
};
