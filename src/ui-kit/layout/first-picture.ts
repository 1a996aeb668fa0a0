/** Nobody should look at a blank window for longer, whatever is still to come. */
const BLANK_LIMIT_MS = 800;

const FONT = '1em "Inter Variable"';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise(requestAnimationFrame);

const UNFINISHED = '[aria-busy=true]:not([data-comes-later])';
const isUnfinished = (page: Element) => !page.hasChildNodes() || page.querySelector(UNFINISHED) !== null;

/** One that loads only when it is scrolled to would never end the wait. A broken one counts as decoded. */
function decodePictures(page: Element): Promise<unknown> {
  const pictures = page.querySelectorAll<HTMLImageElement>('img:not([loading=lazy])');
  return Promise.allSettled([...pictures].map((picture) => picture.decode()));
}

/**
 * Without this, a window shows its texts, its pictures and what a worker draws one after the other. Meanwhile the page is
 * laid out and has the focus. What isn't complete yet says so with `aria-busy`. What may take as long as the network, and
 * fades in by itself, is marked with `data-comes-later` and holds nothing up. The limit counts from the moment that
 * `opened` settles.
 */
export async function keepBlankUntilComplete(page: HTMLElement, opened?: Promise<unknown>): Promise<void> {
  page.style.opacity = '0';
  let isLate = false;
  const limit = Promise.allSettled([opened])
    .then(() => wait(BLANK_LIMIT_MS))
    .then(() => {
      isLate = true;
    });
  async function untilComplete(): Promise<void> {
    await Promise.allSettled([document.fonts.load(FONT)]);
    while (!isLate && isUnfinished(page)) await nextFrame();
    await decodePictures(page);
  }
  await Promise.race([untilComplete(), limit]);
  page.style.opacity = '';
}
