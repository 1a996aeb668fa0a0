import { type RefObject, useLayoutEffect } from 'react';
import { rememberFor } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import type { Editor } from '../../editor/editor';

interface ScrollPlace {
  transcriptId: string;
  /** Index of the first visible paragraph. If an edit removes the paragraph, the next one replaces it. */
  orderIndex: number;
  /** Distance from the top of the view to the top of the first visible paragraph. */
  offsetPx: number;
}

/** Last position for each editor. Kept while the sidebar shows the settings of a clip instead of the transcript. */
const getLastPlace = rememberFor((_editor: Editor): { place: ScrollPlace | null } => ({ place: null }));

const topOf = (element: Element) => element.getBoundingClientRect().top;

/** Restores the transcript's last scroll position. Paragraphs need the attribute `data-order-index`. */
export function useTranscriptScroll(
  editor: Editor,
  transcriptId: string,
  bodyRef: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    const body = bodyRef.current!;
    const scroller = body.closest('[data-scroller]');
    if (!scroller) return;
    const last = getLastPlace(editor);
    const queryParagraphs = () => body.querySelectorAll<HTMLElement>('[data-order-index]');
    const orderOf = ({ dataset }: HTMLElement) => Number(dataset.orderIndex);

    function remember(): void {
      const paragraphs = queryParagraphs();
      const top = topOf(scroller!);
      const first = paragraphs[firstIndexWhere(paragraphs, (each) => each.getBoundingClientRect().bottom > top)];
      last.place = first ? { transcriptId, orderIndex: orderOf(first), offsetPx: topOf(first) - top } : null;
    }

    const { place } = last;
    if (place?.transcriptId === transcriptId) {
      const paragraphs = queryParagraphs();
      const first = paragraphs[firstIndexWhere(paragraphs, (each) => orderOf(each) >= place.orderIndex)];
      if (first) scroller.scrollTop += topOf(first) - topOf(scroller) - place.offsetPx;
    }
    scroller.addEventListener('scroll', remember, { passive: true });
    return () => {
      scroller.removeEventListener('scroll', remember);
      // Scrolls to the top, where the next panel must begin.
      scroller.scrollTop = 0;
    };
  }, [editor, transcriptId, bodyRef]);
}
