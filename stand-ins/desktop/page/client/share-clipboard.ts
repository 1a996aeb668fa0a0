import type { DesktopConnection } from '../desktop-connection';

const pngOf = (base64: string) =>
  new Blob([Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))], { type: 'image/png' });

/** What is copied on the desktop can be pasted into the person's own programs. Returns the way to stop. */
export function shareClipboard(connection: DesktopConnection): () => void {
  let known = connection.state().clipboard;
  return connection.subscribe(() => {
    const { clipboard } = connection.state();
    if (clipboard === known) return;
    known = clipboard;
    const { text, image } = clipboard;
    // The browser refuses while another window has the focus; the desktop's own clipboard has it all the same.
    if (image) void navigator.clipboard.write([new ClipboardItem({ 'image/png': pngOf(image) })]).catch(() => {});
    else if (text) void navigator.clipboard.writeText(text).catch(() => {});
  });
}
