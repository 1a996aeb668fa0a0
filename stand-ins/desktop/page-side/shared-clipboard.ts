/** Makes pages copy to the desktop's clipboard and paste from it, instead of the browser's own clipboard. */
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
      // Copies the selected text, or the text that the page has set itself. In the second case, it has cancelled the
      // event.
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
  // Inserts the text with `execCommand`, because no other way can be undone.
  if (!isForPageToInsert && content.text) document.execCommand('insertText', false, content.text);
}
