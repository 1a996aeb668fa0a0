/*
 * Combines the routes of four modules into one table and answers each HTTP call with the first
 * entry whose pattern fits the call's name. The modules share one context, through which they
 * reach the same records, settings and folder. A refusal thrown by a handler becomes an error
 * answer, while other errors are passed on. The origin is known only once the server listens, so
 * the context gets it last.
 */
import type { HostedBackend } from '../hosted-backend';
import { type HttpService, startHttpService } from '../http-service';
import { libraryRoutes } from './library-routes';
import { publishingRoutes } from './publishing-routes';
import { ShareContext, ShareRefusal, type ShareServiceSettings, shareFailure } from './share-context';
import { newShareRecords, type ShareRecords } from './share-records';
import { uploadRoutes } from './upload-routes';
import { viewerRoutes } from './viewer-routes';

export interface ShareService extends HttpService {
  readonly settings: ShareServiceSettings;
  readonly records: ShareRecords;
}

interface ShareServiceOptions {
  /** Folder for the videos and thumbnails. */
  objectsFolder: string;
  preferredPort?: number;
  records?: ShareRecords | undefined;
  save?: (records: ShareRecords) => void;
}

/** Starts the share service, its object storage and the pages behind the links, on an origin of their own. */
export async function startShareService(backend: HostedBackend, options: ShareServiceOptions): Promise<ShareService> {
  const { records = newShareRecords(), objectsFolder, preferredPort, save } = options;
  const context = new ShareContext(backend, records, objectsFolder);
  const routes = [publishingRoutes, uploadRoutes, libraryRoutes, viewerRoutes]
    .flatMap((routesOf) => Object.entries(routesOf(context)))
    .map(([name, answer]) => ({ pattern: new RegExp(`^${name.replaceAll('*', '([^/]+)')}$`), answer }));

  const service = await startHttpService(async (call) => {
    const route = routes.find(({ pattern }) => pattern.test(call.name));
    if (!route) return shareFailure('NOT_FOUND', `The local share service does not answer "${call.name}".`);
    try {
      // Without "await", a rejected promise would bypass the catch block, and the records would be
      // saved before the handler is done.
      return await route.answer(call, ...route.pattern.exec(call.name)!.slice(1).map(decodeURIComponent));
    } catch (error) {
      if (error instanceof ShareRefusal) return shareFailure(error.code, error.message);
      throw error;
    } finally {
      // Runs after refusals too, because a handler may have changed records before it threw.
      if (!call.name.startsWith('GET')) save?.(records);
    }
  }, preferredPort);
  context.origin = service.origin;
  // Hands out the context's own objects, not copies: a setting changed by the caller applies to
  // later requests.
  return { ...service, settings: context.settings, records };
}
