/** Serves the application's pages to its windows under one origin of their own. */
import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { protocol } from 'electron';
import { contentTypeForPageAsset } from './content-types';
import { respondWithBytes } from './file-range-response';

const APP_SCHEME = 'lumarek-app';

/** To be called once, before the application is ready. */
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

/** The build lays the pages beside the main process's own folder. */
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

/** The file that a path of a page address names: a page by its route, anything else by its name. */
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
 * Reads the whole file instead of opening it. The runtime opens a file of a package by a copy in the temporary folder,
 * which the system empties after some days, and never makes that copy again.
 */
async function respondWithPageAsset(filePath: string, request: Request): Promise<Response> {
  const response = respondWithBytes(await readFile(filePath), request, contentTypeForPageAsset(filePath));
  // Browsers ignore this directive in the page's own policy.
  if (filePath.endsWith('.html')) response.headers.set('Content-Security-Policy', "frame-ancestors 'none'");
  return response;
}

/** Answers a request for a page, or for one of its files. */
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
