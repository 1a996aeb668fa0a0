import { type DesktopCapturerSource, desktopCapturer, screen } from 'electron';
import { appState } from '../../app-state';
import { registerIpc } from '../../shell/ipc/register-ipc';

/**
 * Returns the capture source of the primary display, or the most likely one if the system doesn't tell which display a
 * source shows.
 */
function findPrimarySource(sources: DesktopCapturerSource[], primaryId: string, displayCount: number): string | null {
  const named = sources.find((source) => source.display_id === primaryId);
  if (named) return named.id;
  if (sources.length === 1) return sources[0]!.id;
  if (appState.isDev) {
    const candidates = sources.map(({ id, display_id }) => ({ id, display_id }));
    console.warn(`[recording] No capture source names the primary display ${primaryId}:`, candidates);
  }
  if (sources.length !== displayCount) return null;
  const unnamed = sources.filter((source) => !source.display_id);
  const isFirstMeant = unnamed.length === 1 || unnamed.length === sources.length;
  return (isFirstMeant && unnamed[0]?.id) || null;
}

/** Returns the id of the given display's capture source, or of the primary display's. */
async function getScreenSourceId(displayId: unknown): Promise<string | null> {
  const primaryId = String(screen.getPrimaryDisplay().id);
  const wantedId = typeof displayId === 'number' ? String(displayId) : primaryId;
  const displayCount = screen.getAllDisplays().length;
  // Skips drawing the thumbnails, by a size of zero.
  const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize: { width: 0, height: 0 } });
  const screens = sources.filter(({ id }) => id.startsWith('screen:'));
  if (wantedId === primaryId) return findPrimarySource(screens, primaryId, displayCount);
  return screens.find(({ display_id }) => display_id === wantedId)?.id ?? null;
}

export function registerPrimaryDisplay(): void {
  registerIpc('get-primary-screen-source-id', (_event, displayId) => getScreenSourceId(displayId));
  registerIpc('get-primary-display-bounds', () => screen.getPrimaryDisplay().bounds);
  registerIpc('get-display-id', () => screen.getPrimaryDisplay().id);
}
