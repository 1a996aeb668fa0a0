/*
 * Connects the pages' requests about shared links to the library service. Reading requests call
 * the service directly, while changes pass through a queue and are announced to the other windows
 * when they succeed. Payloads are checked before the service sees them. Opening a share in the
 * browser is separate: it checks the address, tries to add a sign-in code and then hands the
 * address to the system.
 */
import { shell } from 'electron';
import type { AnswerOf, RequestChannelName } from '#contracts/channels';
import type { LibraryResult } from '#contracts/sharing/share-library';
import { services } from '../../services';
import { registerIpc, sendToOtherWindows } from '../../shell/ipc/register-ipc';
import type { LibraryService } from './library-service';
import type { ShareChanges } from './share-changes';
import type { ShareThumbnailCache } from './share-thumbnail-cache';
import {
  assertExpiryChangePayload,
  assertListSharesQuery,
  assertRenamePayload,
  assertShareId,
  assertViewerPayload,
  assertVisibilityPayload,
  shareIdOf,
} from './shared-library-request';

/** Opens a share in the user's browser and signs the user in there. If that fails, the share is opened without it. */
async function openShareInBrowser(library: LibraryService, serviceUrl: string, address: unknown): Promise<void> {
  if (typeof address !== 'string') throw new Error('Share service is not ready.');
  const url = new URL(address);
  // Must come before the code is added, because whoever receives the address could sign in with
  // it. The origin covers scheme, host and port. `URL` has already resolved dot segments, so
  // "/v/../x" counts as "/x" and is refused.
  if (url.origin !== new URL(serviceUrl).origin || !url.pathname.startsWith('/v/')) {
    throw new Error('Only Lumarek share pages can be opened with a web handoff.');
  }
  if (services.account.loadFreshestSession()?.refresh_token) {
    const handoff = await library.mintWebHandoff();
    // A refusal by the share service arrives here as a value and not as an exception, so the share
    // still opens without the code.
    if (handoff.ok) url.searchParams.set('handoff', handoff.data.code);
    else
      console.warn('[share] could not mint web handoff; opening the share without desktop sign-in', handoff.error.code);
  }
  await shell.openExternal(url.href);
}

/** Queues for the changes of shared links. Deletions have their own, whose pauses must not delay other changes. */
interface ChangeQueues {
  changes: ShareChanges;
  deletions: ShareChanges;
}

/**
 * Registers a request that changes a shared link. `parse` returns the arguments for the method that `choose` returns.
 * The other windows are told of the change.
 */
function registerChange<Name extends RequestChannelName, Args extends unknown[], Data>(
  library: LibraryService,
  queue: ShareChanges,
  channel: Name,
  parse: (payload: unknown) => Readonly<Args>,
  choose: (library: LibraryService) => (...args: Args) => Promise<LibraryResult<Data> & AnswerOf<Name>>,
): void {
  registerIpc(channel, async ({ sender }, payload) => {
    // A bad payload throws here, before anything is queued.
    const args = parse(payload);
    // Taken when the request arrives, not when its turn comes, so the change keeps the token of
    // the account that asked for it.
    const send = choose(library.forPresentAccount());
    // The second function tells the queue whether the page that asked still exists. It is asked
    // anew on each call, since the page can be closed while the change waits.
    const result = await queue.add(
      () => send(...args),
      () => !sender.isDestroyed(),
    );
    // The sender is left out because it gets the result itself. A failed change alters nothing for
    // the others to reload.
    if (result.ok) sendToOtherWindows(sender, 'library:shares-changed');
    return result as AnswerOf<Name>;
  });
}

export function registerSharedLibrary(
  library: LibraryService,
  { changes, deletions }: ChangeQueues,
  cache: ShareThumbnailCache,
  serviceUrl: string,
): void {
  // Both channels give the same answer, as the call takes no access token.
  registerIpc('share:capabilities', library.getCapabilities);
  registerIpc('share:account-capabilities', library.getCapabilities);
  registerIpc('share:open-in-browser', (_event, address) => openShareInBrowser(library, serviceUrl, address));

  registerIpc('library:list', (_event, query) => library.listShares(assertListSharesQuery(query)));
  // `Object` turns null into an empty object, so that reading `versionId` can't fail by itself.
  // The version id must pass the same check as a share id.
  registerIpc('library:thumbnail', (_event, payload) =>
    library.getShareThumbnail(shareIdOf(payload), assertShareId(Object(payload).versionId)),
  );
  registerIpc('library:list-viewers', (_event, payload) => library.listViewers(shareIdOf(payload)));

  // Wraps the id in an array, because `registerChange` spreads the result into the method's
  // arguments.
  const parseShareId = (payload: unknown) => [shareIdOf(payload)] as const;
  // The methods are passed on without their object. This works because the service defines them as
  // arrow functions, which keep their `this`; an ordinary method would lose it.
  registerChange(library, changes, 'library:rename', assertRenamePayload, (own) => own.renameShare);
  registerChange(library, changes, 'library:set-visibility', assertVisibilityPayload, (own) => own.setVisibility);
  registerChange(library, changes, 'library:add-viewer', assertViewerPayload, (own) => own.addViewer);
  registerChange(library, changes, 'library:remove-viewer', assertViewerPayload, (own) => own.removeViewer);
  registerChange(library, changes, 'library:revoke', parseShareId, (own) => own.revokeShare);
  registerChange(library, changes, 'library:restore', assertExpiryChangePayload, (own) => own.restoreShare);
  registerChange(library, changes, 'library:renew', assertExpiryChangePayload, (own) => own.renewShare);
  registerChange(library, deletions, 'library:delete', parseShareId, (own) => own.deleteSharePermanently);

  registerIpc('library:thumbnail-cache-info', () => cache.getInfo(services.account.getVerifiedUserId()));
  registerIpc('library:clear-thumbnail-cache', async () => {
    // Read once, so that the returned info belongs to the account whose cache was cleared, even if
    // another one signs in meanwhile.
    const userId = services.account.getVerifiedUserId();
    await cache.clear(userId);
    return cache.getInfo(userId);
  });
}
