/*
 * Turns method calls into HTTP requests to the share service and its answers into checked data or
 * typed errors. Most methods just choose a path, the tokens, a body and a schema, and pass them to
 * `request`, which sends them and validates the answer. Thumbnails take their own route because
 * they arrive as bytes instead of JSON. Both routes read failures with `readFailure` and throw
 * `ShareApiAuthExpiredError` where a refreshed owner token may help, which `withOwnerAccessToken`
 * relies on.
 */
import * as v from 'valibot';
import type { ShareExpiryDays } from '#contracts/sharing/share-job';
import type { ListSharesQuery, ShareThumbnail } from '#contracts/sharing/share-library';
import {
  AbortUploadResponseSchema,
  type AuthorizeShare,
  type CompletedUploadPart,
  CreatedUploadSessionSchema,
  CreateShareResultSchema,
  ListSharesResponseSchema,
  ListShareViewersResponseSchema,
  MAX_SHARE_THUMBNAIL_BYTES,
  MintWebHandoffResponseSchema,
  PublishAuthorizationSchema,
  RequestPartUrlsResponseSchema,
  ShareCapabilitiesSchema,
  type ShareDraft,
  ShareFailureSchema,
  type SharePatch,
  ShareSummarySchema,
  UploadSessionSnapshotSchema,
  type VersionDraft,
} from '#contracts/sharing/share-service';
import { callService, jsonOf, type ServiceAnswer } from '../../call-service';
import { invalidAnswer, ShareApiAuthExpiredError, ShareApiError } from './share-api-error';

type Method = 'GET' | 'POST' | 'PATCH' | 'DELETE';

/** Tokens for a call to the share service: the owner's access token, the token of an upload session, or both. */
interface Tokens {
  owner?: string;
  capability?: string;
}

/** Schema for answers of the share service whose content isn't used. */
const AnyRecordSchema = v.object({});

/** Builds a path of the share service's API. Inserted values are encoded as single path segments. */
const apiPath = (parts: TemplateStringsArray, ...values: string[]) =>
  `/api/v1${String.raw(parts, ...values.map(encodeURIComponent))}`;

const bearer = (token: string) => `Bearer ${token}`;

/**
 * Finds the code and message for an answer that can't be used, and leaves the choice of the error
 * class to the caller. A body in the service's failure format comes first, even under a successful
 * status. Otherwise a successful status means that the data didn't fit its schema, and any other
 * status is named in the message: a 502 without such a body gives "Request failed with status
 * 502."
 */
function readFailure(response: ServiceAnswer): { code: string; message: string } {
  const body = jsonOf(response);
  if (v.is(ShareFailureSchema, body)) return body.error;
  if (response.ok) return invalidAnswer(response.status);
  return { code: 'INTERNAL_ERROR', message: `Request failed with status ${response.status}.` };
}

/** Client for the share service's API. It has no state and doesn't repeat calls. */
export class ShareApiClient {
  /**
   * Paths are appended to `baseUrl` as they are and begin with a slash, so it must not end with
   * one.
   */
  constructor(readonly baseUrl: string) {}

  /**
   * Needs no token, so `waitForService` can use it to find out whether the service answers at all.
   */
  getCapabilities = () => this.request('GET', apiPath`/capabilities`, {}, ShareCapabilitiesSchema);

  authorizeShare = (body: AuthorizeShare, owner: string) =>
    this.request('POST', apiPath`/shares/authorizations`, { owner, body }, PublishAuthorizationSchema);

  cancelAuthorization = (authorizationId: string, owner: string) =>
    this.request('DELETE', apiPath`/shares/authorizations/${authorizationId}`, { owner }, AbortUploadResponseSchema);

  createShare = (draft: ShareDraft, owner: string) =>
    this.request('POST', apiPath`/shares`, { owner, body: draft }, CreateShareResultSchema);

  createVersion = (shareId: string, draft: VersionDraft, owner: string) =>
    this.request('POST', apiPath`/shares/${shareId}/versions`, { owner, body: draft }, CreateShareResultSchema);

  listShares({ sourceProjectId, state, cursor, limit }: ListSharesQuery, owner: string) {
    const query = new URLSearchParams();
    // Leaves out filters that are undefined or empty. A limit of 0 is sent nevertheless, because
    // it has become the non-empty text "0" by then.
    for (const [name, value] of Object.entries({ sourceProjectId, state, cursor, limit: limit?.toString() })) {
      if (value) query.append(name, value);
    }
    // The query is added outside `apiPath`, which would encode its question mark and separators if
    // it were an inserted value.
    return this.request('GET', apiPath`/shares` + (query.size ? `?${query}` : ''), { owner }, ListSharesResponseSchema);
  }

  async getShareThumbnail(shareId: string, versionId: string, owner: string): Promise<ShareThumbnail> {
    const address = this.baseUrl + apiPath`/shares/${shareId}/versions/${versionId}/thumbnail`;
    const response = await callService(address, { headers: { Authorization: bearer(owner) } });
    const { status, headers, body } = response;
    if (!response.ok) {
      const { code, message } = readFailure(response);
      // Unlike in `request`, a 401 with any code counts as an expired token here, and the
      // service's own code is dropped.
      throw status === 401 ? new ShareApiAuthExpiredError(message) : new ShareApiError(code, message, status);
    }
    // A missing header gives `Number(null)`, which is 0 and refused below. Text that isn't a
    // number gives NaN, which differs from every body length and is refused too.
    const length = Number(headers.get('Content-Length'));
    const isJpeg = headers.get('Content-Type')?.split(';')[0] === 'image/jpeg';
    // The length must be announced, within the limit and equal to what arrived. With 8 bytes
    // announced and 7 received, the picture is incomplete and refused.
    if (!isJpeg || length === 0 || length > MAX_SHARE_THUMBNAIL_BYTES || body?.length !== length) {
      throw new ShareApiError('INTERNAL_ERROR', 'The share service returned an invalid thumbnail.', status);
    }
    return { contentType: 'image/jpeg', data: new Uint8Array(body) };
  }

  patchShare = (shareId: string, body: SharePatch, owner: string) =>
    this.request('PATCH', apiPath`/shares/${shareId}`, { owner, body }, ShareSummarySchema);

  listShareViewers = (shareId: string, owner: string) =>
    this.request('GET', apiPath`/shares/${shareId}/viewers`, { owner }, ListShareViewersResponseSchema);

  addShareViewer = (shareId: string, body: { email: string }, owner: string) =>
    this.request('POST', apiPath`/shares/${shareId}/viewers`, { owner, body }, ListShareViewersResponseSchema);

  /**
   * The address is part of the path, so its @ is sent as %40.
   */
  removeShareViewer = (shareId: string, email: string, owner: string) =>
    this.request('DELETE', apiPath`/shares/${shareId}/viewers/${email}`, { owner }, AnyRecordSchema);

  mintWebHandoff = (body: { refreshToken: string }, owner: string) =>
    this.request('POST', apiPath`/auth/web-handoff`, { owner, body }, MintWebHandoffResponseSchema);

  /**
   * The answer still needs a `data` object to count as a success, although its fields are ignored.
   */
  revokeShare = (shareId: string, owner: string) =>
    this.request('POST', apiPath`/shares/${shareId}/revoke`, { owner }, AnyRecordSchema);

  restoreShare = (shareId: string, body: { expiryDays: ShareExpiryDays }, owner: string) =>
    this.request('POST', apiPath`/shares/${shareId}/restore`, { owner, body }, AnyRecordSchema);

  renewShare = (shareId: string, body: { expiryDays: ShareExpiryDays }, owner: string) =>
    this.request('POST', apiPath`/shares/${shareId}/renew`, { owner, body }, AnyRecordSchema);

  deleteSharePermanently = (shareId: string, owner: string) =>
    this.request('DELETE', apiPath`/shares/${shareId}`, { owner }, AnyRecordSchema);

  replaceUploadSession(shareId: string, versionId: string, body: { idempotencyKey: string }, owner: string) {
    const path = apiPath`/shares/${shareId}/versions/${versionId}/upload-sessions`;
    return this.request('POST', path, { owner, body }, CreatedUploadSessionSchema);
  }

  /**
   * Sends no owner token, so a 401 remains a plain `ShareApiError` and doesn't cause a token
   * refresh.
   */
  getUploadSession = (uploadSessionId: string, capability: string) =>
    this.request('GET', apiPath`/upload-sessions/${uploadSessionId}`, { capability }, UploadSessionSnapshotSchema);

  /**
   * The caller chooses the idempotency key, since only the caller knows whether a request is new
   * or a repetition.
   */
  requestPartUrls(
    uploadSessionId: string,
    body: { idempotencyKey: string; partNumbers: number[] },
    capability: string,
  ) {
    const path = apiPath`/upload-sessions/${uploadSessionId}/part-urls`;
    return this.request('POST', path, { capability, body }, RequestPartUrlsResponseSchema);
  }

  /**
   * Sends both tokens: the capability as the main authorization and the owner's token in a header
   * of its own.
   */
  completeUpload(
    uploadSessionId: string,
    body: { idempotencyKey: string; parts: CompletedUploadPart[] },
    capability: string,
    owner: string,
  ) {
    const path = apiPath`/upload-sessions/${uploadSessionId}/complete`;
    return this.request('POST', path, { capability, owner, body }, AnyRecordSchema);
  }

  abortUpload = (uploadSessionId: string, capability: string) =>
    this.request('POST', apiPath`/upload-sessions/${uploadSessionId}/abort`, { capability }, AbortUploadResponseSchema);

  /**
   * Sends a JSON request and returns the `data` field of the answer once it fits the schema.
   * Errors thrown by `callService` itself pass through unchanged, so that `repeatCall` can tell an
   * unreachable service from one that refused.
   */
  private async request<Data>(
    method: Method,
    path: string,
    { owner, capability, body }: Tokens & { body?: object },
    dataSchema: v.GenericSchema<unknown, Data>,
  ): Promise<Data> {
    // The capability takes precedence in the Authorization header. An owner token sent alongside
    // moves to `X-Owner-Authorization`; alone, it is the main token.
    const token = capability ?? owner;
    const response = await callService(this.baseUrl + path, {
      method,
      headers: {
        ...(capability && owner && { 'X-Owner-Authorization': bearer(owner) }),
        ...(token && { Authorization: bearer(token) }),
        'Content-Type': 'application/json',
      },
      ...(body && { body: JSON.stringify(body) }),
    });
    // A result needs both a successful status and fitting data. If either is lacking, the answer
    // is treated as a failure.
    const success = v.safeParse(v.object({ data: dataSchema }), jsonOf(response));
    if (response.ok && success.success) return success.output.data as Data;

    const { code, message } = readFailure(response);
    // Without an owner token in the call, a 401 concerns the capability, which refreshing the
    // sign-in can't renew.
    const hasOwnerTokenExpired = owner !== undefined && response.status === 401 && code === 'AUTH_REQUIRED';
    throw hasOwnerTokenExpired
      ? new ShareApiAuthExpiredError(message)
      : new ShareApiError(code, message, response.status);
  }
}
