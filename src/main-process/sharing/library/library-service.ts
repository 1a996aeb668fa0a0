import { messageOf } from '#contracts/base/message-of';
import type { ShareExpiryDays, ShareVisibility } from '#contracts/sharing/share-job';
import type { LibraryResult, ListSharesQuery, ShareThumbnail } from '#contracts/sharing/share-library';
import type { ShareApiClient } from '../service/share-api-client';
import { ShareApiAuthExpiredError, ShareApiError } from '../service/share-api-error';
import { type ShareOwner, withOwnerAccessToken } from '../service/share-owner-auth';
import type { ShareDeletions } from './share-deletions';
import type { ShareThumbnailCache } from './share-thumbnail-cache';

/** A thrown error reaches a page as its message alone, and pages must tell the failures apart. */
async function toLibraryResult<Data>(call: Promise<Data>): Promise<LibraryResult<Data>> {
  try {
    return { ok: true, data: await call };
  } catch (error) {
    const code = error instanceof ShareApiError ? error.code : 'NETWORK_ERROR';
    return { ok: false, error: { code, message: messageOf(error) } };
  }
}

/** What an owner can do with published shares. No operation throws for the service or the network. */
export class LibraryService {
  constructor(
    private readonly api: ShareApiClient,
    private readonly owner: ShareOwner,
    private readonly thumbnailCache: ShareThumbnailCache,
    private readonly deletions: ShareDeletions,
  ) {}

  getCapabilities = () => toLibraryResult(this.api.getCapabilities());

  listShares = (query: ListSharesQuery) =>
    this.run(
      (token) => this.api.listShares(query, token),
      (ownerId, { shares }) => this.thumbnailCache.reconcile(ownerId, shares),
    );

  async getShareThumbnail(shareId: string, versionId: string): Promise<LibraryResult<ShareThumbnail>> {
    const ownerId = this.owner.getOwnerId();
    const cached = ownerId && (await this.thumbnailCache.get(ownerId, shareId, versionId));
    // A small buffer is a view of a shared pool, all of which would be sent to the page.
    if (cached) return { ok: true, data: { contentType: 'image/jpeg', data: new Uint8Array(cached) } };
    return this.run(
      (token) => this.api.getShareThumbnail(shareId, versionId, token),
      (ownerId, { data }) => this.thumbnailCache.put(ownerId, shareId, versionId, data),
    );
  }

  renameShare = (shareId: string, title: string) => this.run((token) => this.api.patchShare(shareId, { title }, token));

  setVisibility = (shareId: string, visibility: ShareVisibility) =>
    this.run((token) => this.api.patchShare(shareId, { visibility }, token));

  listViewers = (shareId: string) => this.run((token) => this.api.listShareViewers(shareId, token));

  addViewer = (shareId: string, email: string) =>
    this.run((token) => this.api.addShareViewer(shareId, { email }, token));

  removeViewer = (shareId: string, email: string) =>
    this.run((token) => this.api.removeShareViewer(shareId, email, token));

  revokeShare = (shareId: string) => this.run((token) => this.api.revokeShare(shareId, token));

  restoreShare = (shareId: string, expiryDays: ShareExpiryDays) =>
    this.run((token) => this.api.restoreShare(shareId, { expiryDays }, token));

  renewShare = (shareId: string, expiryDays: ShareExpiryDays) =>
    this.run((token) => this.api.renewShare(shareId, { expiryDays }, token));

  /** `isHeard` tells whether a page still waits for the answer: a failure is notified otherwise. */
  deleteSharePermanently = (shareId: string, isHeard: () => boolean) =>
    this.deletions.add(
      () =>
        this.run(
          (token) => this.api.deleteSharePermanently(shareId, token),
          (ownerId) => this.thumbnailCache.removeShare(ownerId, shareId),
        ),
      isHeard,
    );

  /** A code that signs the browser in once. The refresh token is read inside the call, after any refresh. */
  mintWebHandoff = () =>
    this.run(async (token) => {
      const refreshToken = this.owner.getRefreshToken();
      if (!refreshToken)
        throw new ShareApiAuthExpiredError('Sign-in expired and could not be handed off to the browser.');
      return this.api.mintWebHandoff({ refreshToken }, token);
    });

  /** The cache follows a successful call, unless its account has signed out meanwhile. */
  private async run<Data>(
    call: (accessToken: string) => Promise<Data>,
    updateCache?: (ownerId: string, data: Data) => Promise<unknown>,
  ): Promise<LibraryResult<Data>> {
    const ownerId = this.owner.getOwnerId();
    const result = await toLibraryResult(withOwnerAccessToken(this.owner, call));
    if (result.ok && ownerId !== null && ownerId === this.owner.getOwnerId()) await updateCache?.(ownerId, result.data);
    return result;
  }
}
