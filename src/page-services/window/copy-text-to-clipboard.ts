import { offeredBridge } from '../page-bridge';

/** Copies by selecting the text in a temporary field, for browsers that don't allow other access to the clipboard. */
function copyBySelection(text: string): void {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; top: -100px; opacity: 0';
  document.body.append(field);
  try {
    field.select();
    document.execCommand('copy');
  } finally {
    field.remove();
  }
}

export async function copyTextToClipboard(text: string): Promise<void> {
  const bridge = offeredBridge();
  if (bridge.copyTextToClipboard) return bridge.copyTextToClipboard(text);
  if (navigator.clipboard) return navigator.clipboard.writeText(text);
  copyBySelection(text);
}
