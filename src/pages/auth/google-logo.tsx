/** A ring in four colours with the bar of a "G". */
export function GoogleLogo() {
  return (
    <svg width="20" height="20" viewBox="0 0 20 20" fill="none" strokeWidth="3.4" aria-hidden>
      <path stroke="#ea4335" d="M15.1 4.8A7.3 7.3 0 0 0 3.4 6.8" />
      <path stroke="#fbbc05" d="M3.4 6.8a7.3 7.3 0 0 0 0 6.4" />
      <path stroke="#34a853" d="M3.4 13.2a7.3 7.3 0 0 0 11.4 2.3" />
      <path stroke="#4285f4" d="M14.8 15.5a7.3 7.3 0 0 0 2.5-5.4H10" />
    </svg>
  );
}
