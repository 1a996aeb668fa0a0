/** Draws a viewfinder around an orange dot. */
export function AppIcon({ size }: { size: number }) {
  // All coordinates are in the 64-unit view box, so size only scales the drawing. The outline is
  // inset by half a unit so that its stroke, one unit wide, ends exactly at the edge of the
  // ground. The gradient ids repeat with each icon on the page, which works because their
  // definitions are identical.
  return (
    <svg width={size} height={size} viewBox="0 0 64 64" aria-hidden="true">
      <defs>
        <linearGradient id="icon-ground" x2="0" y2="1">
          <stop stopColor="#3d4263" />
          <stop offset="1" stopColor="#1b1d2e" />
        </linearGradient>
        <linearGradient id="icon-light" x2="0" y2="1">
          <stop stopColor="#ffd0a1" />
          <stop offset="1" stopColor="#f08a5d" />
        </linearGradient>
      </defs>
      <rect x="3" y="3" width="58" height="58" rx="14" fill="url(#icon-ground)" />
      <rect x="3.5" y="3.5" width="57" height="57" rx="13.5" fill="none" stroke="#fff" strokeOpacity=".14" />
      <path
        d="M18 26v-4a4 4 0 0 1 4-4h4M38 18h4a4 4 0 0 1 4 4v4M46 38v4a4 4 0 0 1-4 4h-4M26 46h-4a4 4 0 0 1-4-4v-4"
        fill="none"
        stroke="#f3f1f7"
        strokeWidth="3"
        strokeLinecap="round"
      />
      <circle cx="32" cy="32" r="7.5" fill="url(#icon-light)" />
    </svg>
  );
}
