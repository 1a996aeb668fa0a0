/** The application's logo in the colour of the surrounding text. */
export function LumarekLogo({ size = 24, className }: { size?: number; className?: string | undefined }) {
  // The drawing has 18 units a side and scales with `size`, strokes included: at 24, a stroke is
  // 1.6 × 24 / 18 ≈ 2.1 pixels wide. Screen readers skip it.
  return (
    <svg
      width={size}
      height={size}
      className={className}
      viewBox="0 0 18 18"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.6"
      aria-hidden
    >
      <path
        strokeLinecap="round"
        d="M2 6V4.5A2.5 2.5 0 0 1 4.5 2H6M12 2h1.5A2.5 2.5 0 0 1 16 4.5V6M16 12v1.5a2.5 2.5 0 0 1-2.5 2.5H12M6 16H4.5A2.5 2.5 0 0 1 2 13.5V12"
      />
      <circle cx="9" cy="9" r="3.1" fill="currentColor" stroke="none" />
    </svg>
  );
}
