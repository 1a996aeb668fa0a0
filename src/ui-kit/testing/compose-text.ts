/// <reference types="@vitest/browser-playwright" />
import { cdp } from 'vitest/browser';

/** Types as an input method does, which shows a text of its own after each key. The last one stays being composed. */
export async function composeText(...shown: string[]): Promise<void> {
  for (const text of shown) {
    await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  }
}

/** Ends the composition with the text that was chosen. */
export async function acceptText(text: string): Promise<void> {
  await cdp().send('Input.insertText', { text });
}
