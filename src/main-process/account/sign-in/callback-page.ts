const CLOSE_AFTER_MS = 1500;

const texts = {
  success: ["You're signed in", 'Return to Lumarek to continue'],
  failure: ['Sign-in link received', 'Something went wrong. Return to the app and try again.'],
};

/**
 * Returns the page that the user's browser shows at the end of a sign-in. The page needs no other files, since the
 * server may have been closed.
 */
export function authCallbackResponseHtml(success: boolean): string {
  const [heading, line] = success ? texts.success : texts.failure;
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${heading}</title>
<style>
  body { display: grid; place-content: center; justify-items: center; gap: 8px; height: 100vh; margin: 0;
    background: #000; color: #fff; font-family: system-ui, sans-serif; }
  h1 { margin: 16px 0 0; font-size: 24px; font-weight: 600; }
  p { margin: 0; font-size: 14px; opacity: 0.6; }
</style>
<svg width="48" height="48" viewBox="0 0 18 18" fill="none" stroke="#fff" stroke-width="1.6" stroke-linecap="round" aria-hidden="true">
  <path d="M2 6V4.5A2.5 2.5 0 0 1 4.5 2H6M12 2h1.5A2.5 2.5 0 0 1 16 4.5V6M16 12v1.5a2.5 2.5 0 0 1-2.5 2.5H12M6 16H4.5A2.5 2.5 0 0 1 2 13.5V12"/>
  <circle cx="9" cy="9" r="3.1" fill="#fff" stroke="none"/>
</svg>
<h1>${heading}</h1>
<p>${line}</p>
<script>addEventListener('load', () => setTimeout(() => window.close(), ${CLOSE_AFTER_MS}));</script>
</html>`;
}
