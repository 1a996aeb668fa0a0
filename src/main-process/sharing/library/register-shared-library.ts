import { shell, type WebContents } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { SHARE_VISIBILITIES } from '#contracts/sharing/share-job';
import type { LibraryResult } from '#contracts/sharing/share-library';
import { services } from '../../services';
import { registerIpc, sendToOtherWindows } from '../../shell/ipc/register-ipc';
import type { LibraryService } from './library-service';
import type { ShareThumbnailCache } from './share-thumbnail-cache';
import {
  assertExpiryChangePayload,
  assertListSharesQuery,
  assertRenamePayload,
  assertShareId,
  assertViewerPayload,
  shareIdOf,
} from './shared-library-request';

/** Opens a share in the user's browser and signs the user in there. If that fails, the share is opened without it. */
async function openShareInBrowser(library: LibraryService, serviceUrl: string, address: unknown): Promise<void> {
  if (typeof address !== 'string') throw new Error('Share service is not ready.');
  const url = new URL(address);
  if (url.origin !== new URL(serviceUrl).origin || !url.pathname.startsWith('/v/')) {
    throw new Error('Only Lumarek share pages can be opened with a web handoff.');
  }
  if (services.account.loadFreshestSession()?.refresh_token) {
    const handoff = await library.mintWebHandoff();
    if (handoff.ok) url.searchParams.set('handoff', handoff.data.code);
    else
      console.warn('[share] could not mint web handoff; opening the share without desktop sign-in', handoff.error.code);
  }
  await shell.openExternal(url.href);
}

/** Tells the other windows that a shared link has changed. */
async function tellChange<Data>(
  { sender }: { sender: WebContents },
  change: Promise<LibraryResult<Data>>,
): Promise<LibraryResult<Data>> {
  const result = await change;
  if (result.ok) sendToOtherWindows(sender, 'library:shares-changed');
  return result;
}

export function registerSharedLibrary(library: LibraryService, cache: ShareThumbnailCache, serviceUrl: string): void {
  registerIpc('share:capabilities', library.getCapabilities);
  registerIpc('share:account-capabilities', library.getCapabilities);
  registerIpc('share:open-in-browser', (_event, address) => openShareInBrowser(library, serviceUrl, address));

  registerIpc('library:list', (_event, query) => library.listShares(assertListSharesQuery(query)));
  registerIpc('library:thumbnail', (_event, payload) =>
    library.getShareThumbnail(shareIdOf(payload), assertShareId(Object(payload).versionId)),
  );
  registerIpc('library:rename', (event, payload) =>
    tellChange(event, library.renameShare(...assertRenamePayload(payload))),
  );
  registerIpc('library:set-visibility', (event, payload) => {
    const shareId = shareIdOf(payload);
    const { visibility } = Object(payload);
    if (!isOneOf(SHARE_VISIBILITIES, visibility)) throw new Error('Invalid visibility.');
    return tellChange(event, library.setVisibility(shareId, visibility));
  });
  registerIpc('library:list-viewers', (_event, payload) => library.listViewers(shareIdOf(payload)));
  registerIpc('library:add-viewer', (_event, payload) => library.addViewer(...assertViewerPayload(payload)));
  registerIpc('library:remove-viewer', (_event, payload) => library.removeViewer(...assertViewerPayload(payload)));
  registerIpc('library:revoke', (event, payload) => tellChange(event, library.revokeShare(shareIdOf(payload))));
  registerIpc('library:restore', (event, payload) =>
    tellChange(event, library.restoreShare(...assertExpiryChangePayload(payload))),
  );
  registerIpc('library:renew', (event, payload) =>
    tellChange(event, library.renewShare(...assertExpiryChangePayload(payload))),
  );
  registerIpc('library:delete', (event, payload) =>
    tellChange(
      event,
      library.deleteSharePermanently(shareIdOf(payload), () => !event.sender.isDestroyed()),
    ),
  );

  registerIpc('library:thumbnail-cache-info', () => cache.getInfo(services.account.getVerifiedUserId()));
  registerIpc('library:clear-thumbnail-cache', async () => {
    const userId = services.account.getVerifiedUserId();
    await cache.clear(userId);
    return cache.getInfo(userId);
  });
}
