/// <reference types="@vitest/browser-playwright" />
import { cdp } from 'vitest/browser';

/**
 * Types with a simulated input method. It shows each of the given texts after a key press, and leaves the last one
 * uncommitted.
 */
export async function composeText(...shown: string[]): Promise<void> {
  for (const text of shown) {
    await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  }
}

/** Ends the simulated text composition with the chosen text. */
export async function acceptText(text: string): Promise<void> {
  await cdp().send('Input.insertText', { text });
}
