import { createHash, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

const LOOPBACK_HOST = /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/;

const digest = (text: string) => createHash('sha256').update(text).digest();

/**
 * Checks a request and returns the path behind the token, or null. The page controls this machine's application, so
 * every path begins with the token. Requests from foreign pages are refused even with the token.
 */
export function pathBehindToken(request: IncomingMessage, token: string): string | null {
  const { host = '', origin } = request.headers;
  if (!LOOPBACK_HOST.test(host)) return null;
  if (origin !== undefined && origin !== `http://${host}`) return null;
  const address = `http://localhost${request.url}`;
  if (!URL.canParse(address)) return null;
  const [, given = '', ...rest] = new URL(address).pathname.split('/');
  return timingSafeEqual(digest(given), digest(token)) && rest.length > 0 ? rest.join('/') : null;
}
