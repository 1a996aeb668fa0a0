import type { DevToolsSession } from './devtools-pipe';

const JPEG_QUALITY = 80;
const REST_MS = 250;

interface ScreencastOptions {
  /** JPEG has no alpha, so only such a window can use it. */
  isOpaque: boolean;
  takeLosslessPicture: () => Promise<Buffer>;
  onPicture: (file: Buffer) => void;
}

/**
 * Sends what a page shows until the returned function is called. An opaque page comes as JPEG while it changes, which
 * is far quicker to make and to send. Once a page has come to rest, it is pictured again: without loss, with all pixels
 * of a sharp display, of which the browser sends one a point, and as it ended. While earlier frames wait for their
 * confirmation, the browser drops new ones, also the last.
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
    // Taking the lossless picture makes the browser draw the same frame again.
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
