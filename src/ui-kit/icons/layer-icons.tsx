/**
 * Draws small pictures that mark kinds of layers. Two are 22-pixel tiles with fixed colours, which
 * look the same on any theme; the third is a 16-pixel outline that follows the text colour. All
 * are hidden from screen readers, so the name must come from text nearby.
 */
export function ImageLayerIcon() {
  return (
    <svg width="22" height="22" viewBox="0 0 22 22" fill="none" aria-hidden>
      <rect width="22" height="22" rx="6" fill="#E8E8EA" />
      <rect x="5" y="6" width="12" height="10" rx="2.5" stroke="#1C1C1C" strokeWidth="1.4" />
      <path d="m5.6 14.4 2.9-2.9a1 1 0 0 1 1.4 0l3.8 4" stroke="#1C1C1C" strokeWidth="1.4" strokeLinejoin="round" />
      <circle cx="13.6" cy="9.4" r="1.1" fill="#1C1C1C" />
    </svg>
  );
}

/**
 * The path is a capital T with serifs.
 */
export function TextLayerIcon() {
  return (
    <svg width="22" height="22" viewBox="0 0 22 22" fill="none" aria-hidden>
      <rect width="22" height="22" rx="6" fill="#E8E8EA" />
      <path
        d="M6.8 8.4V7h8.4v1.4M11 7v8.2m-1.7 0h3.4"
        stroke="#1C1C1C"
        strokeWidth="1.5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}

/**
 * Uses `currentColor`, so it changes with the state of the row or button around it.
 */
export function LogoLayerIcon() {
  return (
    <svg width="16" height="16" viewBox="0 0 16 16" fill="none" aria-hidden>
      <rect x="1.7" y="1.7" width="12.6" height="12.6" rx="4" stroke="currentColor" strokeWidth="1.4" />
      <path d="M6.6 5.7v4.6a.5.5 0 0 0 .8.4l3.4-2.3a.5.5 0 0 0 0-.8L7.4 5.3a.5.5 0 0 0-.8.4Z" fill="currentColor" />
    </svg>
  );
}
