/*
 * Lets the keyboard move the selection, copy the selected entry and report Escape for the whole
 * list. One listener on the window passes each key press to an effect event, which sees the
 * entries, index and callbacks of the latest render. That is why the listener is added once and
 * needs no dependencies.
 */
import { useEffect, useEffectEvent } from 'react';
import { getPageBridge } from '#page-services/page-bridge';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { useEditMenu } from '#ui-kit/layout/use-edit-menu.ts';
import { type LibraryEntry, shareOf } from '../data/library-items';

const ARROW_STEPS: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };
/**
 * Elements that use these keys themselves. Checkboxes are left out, so the arrow keys still move
 * the selection after a row has been ticked.
 */
const HAS_OWN_KEYS =
  'input:not([type="checkbox"]), textarea, select, [role="menu"], [role="dialog"], [role="alertdialog"]';

/** Copies a share's link or a screenshot. Returns null if the row can't be copied. */
function copyEntry(entry: LibraryEntry | undefined): Promise<unknown> | null {
  const share = entry && shareOf(entry);
  if (share) return copyTextToClipboard(share.publicUrl);
  const isScreenshot = entry?.kind === 'receipt' && entry.receipt.kind === 'capture';
  return isScreenshot ? getPageBridge().dashboardCopyScreenshotToClipboard(entry.receipt.filePath) : null;
}

/** Handles the arrow keys, Copy and Escape, regardless of the focused element. */
export function useListKeys(
  entries: readonly LibraryEntry[],
  selectedIndex: number,
  onSelect: (entry: LibraryEntry) => void,
  onEscape: () => void,
) {
  useEditMenu();
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || (event.target instanceof Element && event.target.closest(HAS_OWN_KEYS))) return;
    if (event.key === 'Escape') onEscape();
    const isCopy =
      (event.metaKey || event.ctrlKey) && !event.altKey && !event.shiftKey && event.key.toLowerCase() === 'c';
    const step = ARROW_STEPS[event.key];
    // The list doesn't wrap around: at index 0, ArrowUp looks up `entries[-1]` and finds nothing.
    // An index of -1 with ArrowDown gives `entries[0]`, the first row.
    const neighbour = step && entries[selectedIndex + step];
    if (neighbour) onSelect(neighbour);
    // `copyEntry` starts the copying as part of this condition. If it returns null, the event
    // keeps its default action, so selected text can still be copied.
    if (neighbour || (isCopy && copyEntry(entries[selectedIndex]))) event.preventDefault();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    addEventListener('keydown', listener);
    return () => removeEventListener('keydown', listener);
  }, []);
}
