/** Maximum time for which a window stays blank. */
const BLANK_LIMIT_MS = 800;

const FONT = '1em "Inter Variable"';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise(requestAnimationFrame);

const UNFINISHED = '[aria-busy=true]:not([data-comes-later])';
const isUnfinished = (page: Element) => !page.hasChildNodes() || page.querySelector(UNFINISHED) !== null;

/** Waits for the page's pictures. Lazy ones are skipped, because they may never load. Broken ones count as decoded. */
function decodePictures(page: Element): Promise<unknown> {
  const pictures = page.querySelectorAll<HTMLImageElement>('img:not([loading=lazy])');
  return Promise.allSettled([...pictures].map((picture) => picture.decode()));
}

/**
 * Keeps a page invisible until its first picture is complete. Otherwise, texts, images and wallpapers would appear one
 * after another. The page is laid out and can have the focus already. Elements that aren't complete have `aria-busy`;
 * elements that may take as long as the network have `data-comes-later` and aren't awaited. The time limit starts when
 * `opened` settles.
 */
export async function hideUntilComplete(page: HTMLElement, opened?: Promise<unknown>): Promise<void> {
  page.style.opacity = '0';
  let isLate = false;
  const limit = Promise.allSettled([opened])
    .then(() => wait(BLANK_LIMIT_MS))
    .then(() => {
      isLate = true;
    });
  async function waitUntilComplete(): Promise<void> {
    await Promise.allSettled([document.fonts.load(FONT)]);
    while (!isLate && isUnfinished(page)) await nextFrame();
    await decodePictures(page);
  }
  await Promise.race([waitUntilComplete(), limit]);
  page.style.opacity = '';
}
