import type { DesktopConnection } from '../desktop-connection';

const pngOf = (base64: string) =>
  new Blob([Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))], { type: 'image/png' });

/**
 * Copies the desktop's clipboard to the person's own, for pasting into other programs. Returns a function that stops
 * this.
 */
export function shareClipboard(connection: DesktopConnection): () => void {
  let known = connection.state().clipboard;
  return connection.subscribe(() => {
    const { clipboard } = connection.state();
    if (clipboard === known) return;
    known = clipboard;
    const { text, image } = clipboard;
    // Ignores the browser's refusal to copy a picture, which happens while another window has the focus.
    if (image) void navigator.clipboard.write([new ClipboardItem({ 'image/png': pngOf(image) })]).catch(() => {});
    else if (text) void navigator.clipboard.writeText(text).catch(() => {});
  });
}
