import { type RefObject, useEffect, useState } from 'react';
import { isSameList } from '../../document/pieces';
import { clearPageSelection, readSelectedWordIds, selectWholeWords } from './page-selection';

/** What the user is currently working on in the transcript. */
export type TextFocus =
  | { kind: 'paragraph'; rowId: string }
  /** Words that are selected on the page, or adjacent muted words after a click on one of them. */
  | { kind: 'selected-words' | 'muted-run'; wordIds: readonly string[] }
  | { kind: 'correction'; wordId: string };

function followSelection(focus: TextFocus | null, wordIds: string[]): TextFocus | null {
  if (focus?.kind === 'correction') return focus;
  if (wordIds.length === 0) return focus?.kind === 'selected-words' ? null : focus;
  return focus?.kind === 'selected-words' && isSameList(focus.wordIds, wordIds)
    ? focus
    : { kind: 'selected-words', wordIds };
}

/** Returns what the user is working on. Follows the page's selection inside the body, and is reset by Escape. */
export function useTextFocus(bodyRef: RefObject<HTMLElement | null>) {
  const [focus, setFocus] = useState<TextFocus | null>(null);

  useEffect(() => {
    const body = bodyRef.current!;
    const listening = new AbortController();
    const { signal } = listening;
    const followPage = () => {
      const wordIds = readSelectedWordIds(body);
      setFocus((current) => followSelection(current, wordIds));
    };
    const followKeys = ({ type, key, metaKey, ctrlKey }: KeyboardEvent) => {
      // Sets an attribute instead of React state, so that the keys of a shortcut cause no render. Only styles depend on
      // the attribute.
      body.toggleAttribute('data-correcting', metaKey || ctrlKey);
      if (type !== 'keydown' || key !== 'Escape') return;
      if (readSelectedWordIds(body).length > 0) clearPageSelection();
      setFocus(null);
    };
    document.addEventListener('selectionchange', followPage, { signal });
    document.addEventListener('mouseup', () => selectWholeWords(body), { signal });
    addEventListener('keydown', followKeys, { signal });
    addEventListener('keyup', followKeys, { signal });
    addEventListener('blur', () => body.removeAttribute('data-correcting'), { signal });
    return () => listening.abort();
  }, [bodyRef]);

  return [focus, setFocus] as const;
}
