import { offeredBridge } from '../page-bridge';

/** For browsers that lend the clipboard to nothing but the copying of a selection. */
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
