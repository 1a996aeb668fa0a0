import { desktopCapturer } from 'electron';
import { registerIpc } from '../ipc/register-ipc';

/**
 * Registers the request for the windows that a page can record by itself. A thumbnail size of zero skips drawing the
 * thumbnails.
 */
export function registerWindowSources(): void {
  registerIpc('get-window-source-ids', async () => {
    const sources = await desktopCapturer.getSources({ types: ['window'], thumbnailSize: { width: 0, height: 0 } });
    return sources.map(({ id }) => id);
  });
}
