import type { WebContents as ElectronWebContents, Session } from 'electron';
import { protocol } from './protocol';
import { askPermission } from './windows/ask-permission';
import type { WebContents } from './windows/web-contents';

type RequestHandler = Parameters<Session['setPermissionRequestHandler']>[0];
type CheckHandler = Parameters<Session['setPermissionCheckHandler']>[0];

type MediaType = 'audio' | 'video';

const DEVICES = { audio: 'microphone', video: 'camera' } as const;

export class DefaultSession implements Pick<Session, 'setPermissionRequestHandler' | 'setPermissionCheckHandler'> {
  readonly protocol = protocol;
  private requestHandler: RequestHandler = null;
  private checkHandler: CheckHandler = null;

  setPermissionRequestHandler(handler: RequestHandler): void {
    this.requestHandler = handler;
  }
  setPermissionCheckHandler(handler: CheckHandler): void {
    this.checkHandler = handler;
  }

  /** Whether the page may use the feature. Without permission handlers, every page may. */
  async admits(page: WebContents, name: string, mediaTypes: MediaType[] = []): Promise<boolean> {
    const contents = page as unknown as ElectronWebContents;
    const origin = new URL(page.getURL()).origin;
    const details = { isMainFrame: true, requestingUrl: page.getURL(), securityOrigin: origin };
    const checks = mediaTypes.length > 0 ? mediaTypes : [undefined];
    const isChecked = checks.every(
      (mediaType) =>
        this.checkHandler?.(contents, name as never, origin, { ...details, ...(mediaType && { mediaType }) }) ?? true,
    );
    if (!isChecked) return false;
    const isGranted = await new Promise<boolean>((resolve) => {
      if (!this.requestHandler) return resolve(true);
      this.requestHandler(contents, name as never, resolve, { ...details, mediaTypes } as never);
    });
    if (!isGranted) return false;
    // Asks for the system's permission, too, which the microphone and the camera need.
    for (const mediaType of mediaTypes) if (!(await askPermission(DEVICES[mediaType]))) return false;
    return true;
  }
}

export const session = {
  defaultSession: new DefaultSession(),
  /** Partitions exist for requests of the main process only, so all of them use the default session's network. */
  fromPartition: () => new DefaultSession(),
};
