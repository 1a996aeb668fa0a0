/** Serves local files and the preview card's picture to pages. */
import { fileURLToPath } from 'node:url';
import { protocol } from 'electron';
import { services } from '../../services';
import { recordFileRangeResponse } from './file-range-metrics';
import { ANY_ORIGIN, respondWithFile } from './file-range-response';
import { assertDashboardReceiptReadPath } from './readable-files';

/**
 * Refusals carry the origin header as well, so that a page can read the status and message.
 */
const refuse = (status: number, message: string) => new Response(message, { status, headers: ANY_ORIGIN });
const isRead = ({ method }: Request) => method === 'GET' || method === 'HEAD';

async function serveLocalFile(request: Request): Promise<Response> {
  if (!isRead(request)) return refuse(405, 'Method not allowed');
  // `fileURLToPath` accepts only `file:` URLs. It also decodes the path and ignores the query, so
  // a page can append one to get a fresh URL for the same file.
  const fileUrl = request.url.replace(/^lumarek-file:/, 'file:');
  if (!URL.canParse(fileUrl)) return refuse(400, 'Invalid lumarek-file URL');

  let filePath: string;
  try {
    // The conversion belongs inside the `try`, because it throws for a foreign host or an encoded
    // slash. Such errors have another code than ENOENT and become 403.
    filePath = await assertDashboardReceiptReadPath(fileURLToPath(fileUrl), 'assetPath');
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return refuse(code === 'ENOENT' ? 404 : 403, message);
  }
  const response = await respondWithFile(filePath, request);
  response.headers.set('Access-Control-Allow-Origin', '*');
  // An answer for a missing file has no `Content-Length`; `Number(null)` then counts it as 0
  // bytes. A HEAD request counts with the announced size.
  const bytes = Number(response.headers.get('Content-Length'));
  recordFileRangeResponse(response.status, bytes, request.method, request.headers.has('Range'));
  return response;
}

function serveCapturePreview(request: Request): Response {
  if (!isRead(request)) return refuse(405, 'Method not allowed');
  const token = new URL(request.url).searchParams.get('token');
  const { capturePreviewGeneration, capturePreviewThumbnail } = services.capturePreview;
  // An absent or empty token must be refused before the comparison, since `Number` turns both into
  // 0, which would match a generation of 0.
  if (!token || Number(token) !== capturePreviewGeneration || !capturePreviewThumbnail) {
    return refuse(404, 'No preview thumbnail available');
  }
  return new Response(new Uint8Array(capturePreviewThumbnail), {
    headers: { ...ANY_ORIGIN, 'Content-Type': 'image/png' },
  });
}

export function registerLocalFileProtocolHandlers(): void {
  protocol.handle('lumarek-file', serveLocalFile);
  protocol.handle('lumarek-thumb', serveCapturePreview);
}
