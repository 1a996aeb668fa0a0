/** The browser names a page's title only when it navigates, and then too early. */
export function reportTitle(report: (title: string) => void): void {
  let reported = '';
  const compare = () => {
    if (document.title === reported) return;
    reported = document.title;
    report(reported);
  };
  document.addEventListener('DOMContentLoaded', () => {
    compare();
    new MutationObserver(compare).observe(document.head, { childList: true, subtree: true, characterData: true });
  });
}
