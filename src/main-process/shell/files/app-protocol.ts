/** Serves the application's pages on their own URL scheme. */
import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { protocol } from 'electron';
import { contentTypeForPageAsset } from './content-types';
import { respondWithBytes } from './file-range-response';

const APP_SCHEME = 'lumarek-app';

/**
 * Lets pages fetch and stream from the application's own URL schemes. Call this once, before the application is ready.
 */
export function registerSchemePrivileges(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: 'lumarek-file', privileges: { supportFetchAPI: true, stream: true, corsEnabled: true } },
    { scheme: 'lumarek-thumb', privileges: { supportFetchAPI: true, corsEnabled: true } },
    {
      scheme: APP_SCHEME,
      privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
    },
  ]);
}

/** Returns the folder of the built pages, which is beside the main process's folder. */
export const getPageFolder = () => path.join(import.meta.dirname, '..', 'out');

const isFile = (filePath: string) =>
  stat(filePath).then(
    (facts) => facts.isFile(),
    () => false,
  );

function decodePath(pathname: string): string | null {
  try {
    return decodeURIComponent(pathname);
  } catch {
    return null;
  }
}

/** Finds the file for a URL's path: a page by its route, other files by their name. */
async function resolveAppAssetPath(pathname: string, outRoot: string): Promise<string | null> {
  const decoded = decodePath(pathname);
  if (decoded === null || /[\0\\]/.test(decoded)) return null;
  const folder = path.resolve(outRoot);
  const target = path.resolve(path.join(folder, decoded));
  if (target !== folder && !target.startsWith(folder + path.sep)) return null;

  const candidates =
    target === folder
      ? [path.join(folder, 'index.html')]
      : path.basename(target).includes('.')
        ? [target]
        : [`${target}.html`, path.join(target, 'index.html')];
  for (const candidate of candidates) if (await isFile(candidate)) return candidate;
  return null;
}

/**
 * Returns a file of the application's pages, read into memory as a whole. To open such a file as a stream, Electron
 * would create a temporary copy, which the system deletes after some days and Electron never creates again.
 */
async function respondWithPageAsset(filePath: string, request: Request): Promise<Response> {
  const response = respondWithBytes(await readFile(filePath), request, contentTypeForPageAsset(filePath));
  // Sends the directive as a header, because browsers ignore it in a page's `meta` element.
  if (filePath.endsWith('.html')) response.headers.set('Content-Security-Policy', "frame-ancestors 'none'");
  return response;
}

/** Answers a request for a page or one of its files. */
export async function respondWithPage(request: Request, outRoot: string): Promise<Response> {
  if (request.method !== 'GET' && request.method !== 'HEAD') return new Response('Method not allowed', { status: 405 });
  const { pathname } = new URL(request.url);
  const filePath = await resolveAppAssetPath(pathname, outRoot);
  if (filePath) return respondWithPageAsset(filePath, request);

  const notFoundPage = path.join(outRoot, '404.html');
  const namesFile = pathname.slice(pathname.lastIndexOf('/') + 1).includes('.');
  if (namesFile || !(await isFile(notFoundPage))) return new Response('Not found', { status: 404 });
  const { body, headers } = await respondWithPageAsset(notFoundPage, request);
  return new Response(body, { status: 404, headers });
}

export function registerAppProtocolHandler(outRoot = getPageFolder()): void {
  protocol.handle(APP_SCHEME, (request) => respondWithPage(request, outRoot));
}
