import type { DevToolsSession } from './devtools-pipe';

const JPEG_QUALITY = 80;
const REST_MS = 250;

interface ScreencastOptions {
  /** Only opaque windows can be sent as JPEG, which has no alpha channel. */
  isOpaque: boolean;
  takeLosslessPicture: () => Promise<Buffer>;
  onPicture: (file: Buffer) => void;
}

/**
 * Sends pictures of a page until the returned function is called. While an opaque page changes, it is sent as JPEG,
 * which is much faster. Once the page has come to rest, a lossless picture in full resolution follows: the browser's
 * stream has one pixel a point, and drops frames, even the last one, while earlier ones await confirmation.
 */
export function startScreencast(session: DevToolsSession, options: ScreencastOptions): () => void {
  const { isOpaque, takeLosslessPicture, onPicture } = options;
  let newest: string | null = null;
  let restTimer: NodeJS.Timeout | undefined;

  const sendLossless = async (frame: string) => {
    const png = await takeLosslessPicture().catch(() => null);
    if (png && newest === frame) onPicture(png);
  };
  const receive = ({ data, sessionId }: { data: string; sessionId: number }) => {
    session.attempt('Page.screencastFrameAck', { sessionId });
    // Skips a picture of the page that was already sent, which the browser repeats after each lossless one.
    if (data === newest) return;
    newest = data;
    onPicture(Buffer.from(data, 'base64'));
    clearTimeout(restTimer);
    restTimer = setTimeout(sendLossless, REST_MS, data);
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
