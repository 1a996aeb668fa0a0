/** The browser has a clipboard of its own. This keeps it out of use: pages copy to the desktop's and paste from it. */
import type { ClipboardContent } from '../desktop-records';

function selectedText(): string {
  const element = document.activeElement;
  if (element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement) {
    return element.value.slice(element.selectionStart ?? 0, element.selectionEnd ?? 0);
  }
  return document.getSelection()?.toString() ?? '';
}

export function followCopies(report: (text: string) => void): void {
  for (const name of ['copy', 'cut'] as const) {
    window.addEventListener(name, (event) => {
      // A page that fills the clipboard itself cancels the event.
      const text = event.defaultPrevented ? event.clipboardData?.getData('text/plain') : selectedText();
      if (text) report(text);
    });
  }
}

function toDataTransfer({ text, image }: ClipboardContent): DataTransfer {
  const data = new DataTransfer();
  if (text !== undefined) data.setData('text/plain', text);
  if (image !== undefined) {
    const bytes = Uint8Array.from(atob(image), (character) => character.charCodeAt(0));
    data.items.add(new File([bytes], 'image.png', { type: 'image/png' }));
  }
  return data;
}

export function paste(content: ClipboardContent): void {
  const target = document.activeElement ?? document.body;
  const options = { clipboardData: toDataTransfer(content), bubbles: true, cancelable: true };
  const isForPageToInsert = !target.dispatchEvent(new ClipboardEvent('paste', options));
  // The one way to insert text so that it can be undone.
  if (!isForPageToInsert && content.text) document.execCommand('insertText', false, content.text);
}
