import { messageOf } from '#contracts/base/message-of';
import type { ShareExpiryDays, ShareVisibility } from '#contracts/sharing/share-job';
import type { LibraryResult, ListSharesQuery, ShareThumbnail } from '#contracts/sharing/share-library';
import type { ShareApiClient } from '../service/share-api-client';
import { ShareApiAuthExpiredError, ShareApiError } from '../service/share-api-error';
import { type ShareOwner, withOwnerAccessToken } from '../service/share-owner-auth';
import type { ShareThumbnailCache } from './share-thumbnail-cache';

/**
 * Converts errors of the share service into values. An error thrown to a page would lose its code, which pages need.
 */
async function toLibraryResult<Data>(call: Promise<Data>): Promise<LibraryResult<Data>> {
  try {
    return { ok: true, data: await call };
  } catch (error) {
    const code = error instanceof ShareApiError ? error.code : 'NETWORK_ERROR';
    return { ok: false, error: { code, message: messageOf(error) } };
  }
}

/** Actions for published shares. Errors are returned, not thrown. */
export class LibraryService {
  constructor(
    private readonly api: ShareApiClient,
    private readonly owner: ShareOwner,
    private readonly thumbnailCache: ShareThumbnailCache,
    /** Ends the uploads to a link that was deleted. */
    private readonly endUploads: (shareId: string) => void,
  ) {}

  /**
   * Returns a copy that keeps the present account's access token after a sign-out. Otherwise, a deletion that still
   * waits in the queue would fail, and its link would stay public.
   */
  forPresentAccount(): LibraryService {
    const { owner } = this;
    const [ownerId, accessToken] = [owner.getOwnerId(), owner.getAccessToken()];
    const getAccessToken = () => (owner.getOwnerId() === ownerId ? owner.getAccessToken() : accessToken);
    return new LibraryService(this.api, { ...owner, getAccessToken }, this.thumbnailCache, this.endUploads);
  }

  getCapabilities = () => toLibraryResult(this.api.getCapabilities());

  listShares = (query: ListSharesQuery) =>
    this.run(
      (token) => this.api.listShares(query, token),
      (ownerId, { shares }) => this.thumbnailCache.reconcile(ownerId, shares),
    );

  async getShareThumbnail(shareId: string, versionId: string): Promise<LibraryResult<ShareThumbnail>> {
    const ownerId = this.owner.getOwnerId();
    const cached = ownerId && (await this.thumbnailCache.get(ownerId, shareId, versionId));
    // Copies the thumbnail, because a small buffer is part of a shared pool, which would be sent as a whole.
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

  deleteSharePermanently = (shareId: string) =>
    this.run(
      (token) => this.api.deleteSharePermanently(shareId, token),
      (ownerId) => {
        this.endUploads(shareId);
        return this.thumbnailCache.removeShare(ownerId, shareId);
      },
    );

  /** Creates a code that signs the user's browser in once. */
  mintWebHandoff = () =>
    this.run(async (token) => {
      const refreshToken = this.owner.getRefreshToken();
      if (!refreshToken)
        throw new ShareApiAuthExpiredError('Sign-in expired and could not be handed off to the browser.');
      return this.api.mintWebHandoff({ refreshToken }, token);
    });

  /** Calls the share service, and then updates what is stored here unless the account has signed out. */
  private async run<Data>(
    call: (accessToken: string) => Promise<Data>,
    update?: (ownerId: string, data: Data) => Promise<unknown>,
  ): Promise<LibraryResult<Data>> {
    const ownerId = this.owner.getOwnerId();
    const result = await toLibraryResult(withOwnerAccessToken(this.owner, call));
    if (result.ok && ownerId !== null && ownerId === this.owner.getOwnerId()) await update?.(ownerId, result.data);
    return result;
  }
}
