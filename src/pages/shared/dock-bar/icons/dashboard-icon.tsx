/** A house with a slot as its door. */
export function DashboardIcon({ size = 32 }: { size?: number }) {
  // With `evenodd`, the slot inside the outline becomes a hole, so the background shows through it
  // instead of a second color.
  return (
    <svg aria-hidden width={size} height={size} viewBox="0 0 32 32">
      <path
        fill="white"
        fillRule="evenodd"
        d="M14.1 6.7a3 3 0 0 1 3.8 0l6 4.87A3 3 0 0 1 25 13.9V22a3.5 3.5 0 0 1-3.5 3.5h-11A3.5 3.5 0 0 1 7 22v-8.1a3 3 0 0 1 1.1-2.33ZM13 20.25a.75.75 0 0 0 0 1.5h6a.75.75 0 0 0 0-1.5Z"
      />
    </svg>
  );
}
