import { desktopCapturer } from 'electron';
import { registerIpc } from '../ipc/register-ipc';

/** Lists the windows that a page can record by itself. Thumbnails of no size: none is drawn. */
export function registerWindowSources(): void {
  registerIpc('get-window-source-ids', async () => {
    const sources = await desktopCapturer.getSources({ types: ['window'], thumbnailSize: { width: 0, height: 0 } });
    return sources.map(({ id }) => id);
  });
}
