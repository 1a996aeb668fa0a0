/** Reports changes of the page's title. The browser reports a title only for navigations, and before it is final. */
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
