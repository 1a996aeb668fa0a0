import type { DevToolsSession } from './devtools-pipe';

const JPEG_QUALITY = 80;
const REST_MS = 250;

export interface ScreencastOptions {
  /** JPEG has no alpha, so only such a window can use it. */
  isOpaque: boolean;
  /** The browser sends one pixel a point. A sharp display needs another picture to show all that the page has drawn. */
  isSharp: () => boolean;
  takeLosslessPicture: () => Promise<Buffer>;
  onPicture: (file: Buffer) => void;
}

/**
 * Sends what a page shows until the returned function is called. An opaque page comes as JPEG while it changes, which
 * is far quicker to make and to send, and once without loss when it has come to rest. So does any page on a sharp display.
 */
export function startScreencast(session: DevToolsSession, options: ScreencastOptions): () => void {
  const { isOpaque, isSharp, takeLosslessPicture, onPicture } = options;
  let newest: string | null = null;
  let restTimer: NodeJS.Timeout | undefined;

  const sendLossless = async (frame: string) => {
    const png = await takeLosslessPicture().catch(() => null);
    if (png && newest === frame) onPicture(png);
  };
  const receive = ({ data, sessionId }: { data: string; sessionId: number }) => {
    session.attempt('Page.screencastFrameAck', { sessionId });
    // Taking the lossless picture makes the browser draw the same frame again.
    if (data === newest) return;
    newest = data;
    onPicture(Buffer.from(data, 'base64'));
    clearTimeout(restTimer);
    if (isOpaque || isSharp()) restTimer = setTimeout(sendLossless, REST_MS, data);
  };

  session.on('Page.screencastFrame', receive);
  session.attempt('Page.startScreencast', isOpaque ? { format: 'jpeg', quality: JPEG_QUALITY } : { format: 'png' });
  return () => {
    newest = null;
    clearTimeout(restTimer);
    session.off('Page.screencastFrame', receive);
    session.attempt('Page.stopScreencast');
  };
}
