/*
 * Lets a browser use servers of this machine through the address of the desktop page. Links that
 * start with a slash would leave the forwarded port's path, so `/login` from port 3000 becomes
 * `local/3000/login` below the page's path. Only HTML is read completely for this; other answers
 * are streamed.
 */
import { once } from 'node:events';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { throughDesktopPage } from './local-address';

const LINK_ATTRIBUTE = /\b(href|src|action|poster)="(\/[^"]*|http:[^"]*)"/g;

/** Forwards a request below `local/<port>/` to that port, and rewrites links and redirects in the answer. */
export async function proxyLocalRequest(
  pagePath: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // With the page path `/t/`, the address `/t/local/3000/a?b=1` gives port 3000 and path `/a?b=1`.
  // Without a slash after the port nothing matches, and the request fails below.
  const [, port, path] = /^local\/(\d+)(\/.*)/.exec(request.url?.slice(pagePath.length) ?? '') ?? [];
  if (!port) throw new Error('That address names no port of this machine.');
  const host = `127.0.0.1:${port}`;
  const passed = http.request(`http://${host}${path}`, {
    method: request.method,
    headers: { ...request.headers, host },
  });
  const [answer] = (await once(request.pipe(passed), 'response')) as [IncomingMessage];
  const translate = (link: string) =>
    throughDesktopPage(link.startsWith('/') ? `http://${host}${link}` : link, pagePath);
  const { location, 'content-type': type } = answer.headers;
  const headers = { ...answer.headers, ...(location && { location: translate(location) }) };
  // Removes the policy, which would forbid the inline scripts of the forwarded pages.
  response.removeHeader('Content-Security-Policy');
  if (!type?.startsWith('text/html')) return pipeline(answer, response.writeHead(answer.statusCode!, headers));
  // The length was counted before the links grew, and the browser would cut the page off there.
  delete headers['content-length'];
  const html = (await text(answer)).replace(LINK_ATTRIBUTE, (_, name, link) => `${name}="${translate(link)}"`);
  response.writeHead(answer.statusCode!, headers).end(html);
}
