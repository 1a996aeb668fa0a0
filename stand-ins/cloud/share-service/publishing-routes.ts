/** Routes that prepare a share: from the request to publish until the video can be uploaded. */
import { randomBytes, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import {
  AuthorizeShareSchema,
  type CreateShareResult,
  ShareDraftSchema,
  type VersionDraft,
  VersionDraftSchema,
} from '../../../src/contracts/sharing/share-service';
import type { Call } from '../http-service';
import { bodyOf, type Routes, type ShareContext, ShareRefusal, success } from './share-context';
import { DAY_MS, type Share } from './share-records';
import { describeSession, openUploadSession } from './upload-routes';

/**
 * Time limit for starting the export of a share after the permission to publish. Creating the share is possible for
 * much longer.
 */
const AUTHORIZATION_LIFE_MS = 10 * 60 * 1000;

/**
 * A client first gets an authorization, then spends it on a new share or on a new version of an
 * existing one, and receives an upload session for the video. Settings are read at each call, so a
 * change applies to a running service.
 */
export function publishingRoutes(context: ShareContext): Routes {
  const { records, settings } = context;

  // The owner has to match as well as the id, so someone else's authorization looks the same as an
  // unknown one.
  const findAuthorization = (call: Call, id: string | undefined) =>
    records.authorizations.find((each) => each.id === id && each.ownerId === context.ownerOf(call).id);

  /** Adds a version to the share and returns the version's id. */
  function addVersion(call: Call, share: Share, { authorizationId, title, expiryDays, output }: VersionDraft): string {
    const authorization = findAuthorization(call, authorizationId);
    // Also refuses a missing authorization, whose state is undefined. One that is 15 minutes old
    // is past the expiry told to the client but still passes here, because the limit for creating
    // is `DAY_MS`.
    if (authorization?.state !== 'open' || authorization.createdAtMs < Date.now() - DAY_MS) {
      throw new ShareRefusal('FORBIDDEN', 'The authorization is used, cancelled or too old.');
    }
    // One authorization pays for one version. A second request that tries to spend it with a new
    // idempotency key is refused above.
    authorization.state = 'used';
    const version = { id: randomUUID(), title, expiryDays, output, uploadSessionId: '' };
    openUploadSession(context, share, version);
    share.versions.push(version);
    return version.id;
  }

  /** Describes the version's present state, since a repeated request may find it already uploaded. */
  function describeVersion(versionId: string): CreateShareResult {
    // Searches the records by id instead of taking the share from the caller, because the id may
    // come from an earlier request and the share may be gone by now.
    const share = records.shares.find(({ versions }) => versions.some(({ id }) => id === versionId));
    // A version can get further sessions through the upload-sessions route, and the last one tells
    // its present state.
    const session = records.sessions.findLast((each) => each.versionId === versionId);
    if (!share || !session) throw new ShareRefusal('NOT_FOUND', 'The share has been deleted.');
    const ids = { shareId: share.id, versionId, publicUrl: context.publicUrlOf(share) };
    // The video is already in place, so the answer has no upload session and the client has
    // nothing left to send.
    if (session.state === 'promoted') return { state: 'ready', ...ids };
    return { state: 'uploading', ...ids, uploadSession: describeSession(context, session) };
  }

  return {
    'GET /api/v1/capabilities': () => success({ publishingEnabled: settings.publishingEnabled }),

    'POST /api/v1/shares/authorizations': (call) => {
      const ownerId = context.ownerOf(call).id;
      const { idempotencyKey, targetShareId } = bodyOf(call, AuthorizeShareSchema);
      // Stands before the idempotency step, so even a repeated request is refused while publishing
      // is off.
      if (!settings.publishingEnabled)
        throw new ShareRefusal('SHARE_PUBLISHING_NOT_AVAILABLE', 'Publishing is switched off.');
      // Called only for its check: a new version may be authorized only for a share that this
      // caller can reach.
      if (targetShareId) context.ownShare(call, targetShareId);
      // Only the id is kept for the key, so a repeated request must read the rest from the
      // records.
      const authorizationId = context.once(call, idempotencyKey, () => {
        const id = randomUUID();
        records.authorizations.push({ id, ownerId, createdAtMs: Date.now(), state: 'open' });
        return id;
      });
      // Counts from the stored creation time, so a repeat doesn't extend the limit: created at
      // 12:00 and asked for again at 12:04, it still expires at 12:10.
      const expiresAtMs = findAuthorization(call, authorizationId)!.createdAtMs + AUTHORIZATION_LIFE_MS;
      return success({ authorizationId, expiresAt: new Date(expiresAtMs).toISOString() });
    },

    'DELETE /api/v1/shares/authorizations/*': (call, id) => {
      const authorization = findAuthorization(call, id);
      if (!authorization) throw new ShareRefusal('NOT_FOUND', 'There is no such authorization.');
      // Cancelling twice is no error: the first call answers false, the second true. A used
      // authorization also answers true and stays used.
      const alreadyFinal = authorization.state !== 'open';
      if (!alreadyFinal) authorization.state = 'cancelled';
      return success({ alreadyFinal });
    },

    'POST /api/v1/shares': (call) => {
      const ownerId = context.ownerOf(call).id;
      const draft = bodyOf(call, ShareDraftSchema);
      // Runs inside the idempotency step below, so that sending the same request again doesn't
      // create a second share.
      const createShare = () => {
        const share: Share = {
          id: randomUUID(),
          slug: randomBytes(8).toString('hex'),
          ownerId,
          sourceProjectId: draft.sourceProjectId,
          title: draft.title,
          visibility: draft.visibility,
          viewers: draft.allowedEmails,
          createdAtMs: Date.now(),
          expiresAtMs: Date.now() + draft.expiryDays * DAY_MS,
          revokedAtMs: null,
          currentVersionId: null,
          versions: [],
        };
        // Has to come before the share is stored. If the authorization is refused, this throws and
        // no share without versions is left in the records, which the library's summary couldn't
        // describe.
        const versionId = addVersion(call, share, draft);
        // Puts the new share in front, so the library lists the newest first.
        records.shares.unshift(share);
        return versionId;
      };
      return success(describeVersion(context.once(call, draft.idempotencyKey, createShare)));
    },

    'POST /api/v1/shares/*/versions': (call, shareId) => {
      // Checked outside the idempotency step, so a repeated request has to pass it, too.
      const share = context.ownShare(call, shareId);
      const draft = bodyOf(call, VersionDraftSchema);
      return success(describeVersion(context.once(call, draft.idempotencyKey, () => addVersion(call, share, draft))));
    },

    'POST /api/v1/shares/*/versions/*/upload-sessions': (call, shareId, versionId) => {
      const share = context.ownShare(call, shareId);
      const version = share.versions.find(({ id }) => id === versionId);
      if (!version) throw new ShareRefusal('NOT_FOUND', 'There is no such version.');
      const { idempotencyKey } = bodyOf(call, v.object({ idempotencyKey: v.string() }));
      // Gives an existing version a new session, for example after an upload that didn't finish,
      // without spending another authorization.
      const sessionId = context.once(call, idempotencyKey, () => openUploadSession(context, share, version));
      // Reads the session from the records, because a repeated key yields only the id of the
      // earlier one.
      return success(describeSession(context, records.sessions.find(({ id }) => id === sessionId)!));
    },
  };
}
