/** Requests that an owner makes for existing shares, such as renaming and deleting. */
import { createReadStream, existsSync, statSync } from 'node:fs';
import { isValidEmail } from '../../../src/contracts/account/email-address';
import type { ShareSummary } from '../../../src/contracts/sharing/share-library';
import { MAX_SHARE_VIEWERS, ShareExpirySchema, SharePatchSchema } from '../../../src/contracts/sharing/share-service';
import { bodyOf, type Routes, type ShareContext, ShareRefusal, success } from './share-context';
import { currentVersionOf, DAY_MS, recoveryDeadlineMsOf, type Share, stateOf } from './share-records';
import { deleteShare } from './upload-routes';

const DEFAULT_PAGE_SIZE = 20;

const isoTime = (timeMs: number) => new Date(timeMs).toISOString();

/**
 * The caller works out the condition; this only turns a false one into a conflict that names the
 * share's present state.
 */
function assertState(share: Share, isAllowed: boolean): void {
  if (!isAllowed) throw new ShareRefusal('CONFLICT', `That can't be done with a share that is ${stateOf(share)}.`);
}

/**
 * Each `*` in a route arrives as an argument after the call, in the order of the path.
 */
export function libraryRoutes(context: ShareContext): Routes {
  function summarize(share: Share): ShareSummary {
    const { id, title, visibility, currentVersionId } = share;
    // Until a version is current, the first one supplies length and size. There is one, because
    // publishing adds a version before it stores the share.
    const { durationMs, sizeBytes } = (currentVersionOf(share) ?? share.versions[0]!).output;
    // Null means that there is no deadline. It has to stay null, since `isoTime` would turn it
    // into a date in 1970.
    const recoveryDeadlineMs = recoveryDeadlineMsOf(share);
    return {
      ...{ id, title, visibility, currentVersionId, durationMs, sizeBytes },
      state: stateOf(share),
      publicUrl: context.publicUrlOf(share),
      createdAt: isoTime(share.createdAtMs),
      expiresAt: isoTime(share.expiresAtMs),
      recoveryDeadline: recoveryDeadlineMs === null ? null : isoTime(recoveryDeadlineMs),
    };
  }

  return {
    'GET /api/v1/shares': (call) => {
      const ownerId = context.ownerOf(call).id;
      // A missing parameter falls back to the share's own value and so matches. With
      // `?state=ready` only ready shares pass; without `state`, shares in every state do.
      const matches = (name: string, value: string) => (call.query.get(name) ?? value) === value;
      const shares = context.records.shares.filter(
        (share) =>
          share.ownerId === ownerId &&
          matches('sourceProjectId', share.sourceProjectId) &&
          matches('state', stateOf(share)),
      );
      // The cursor is an offset into the filtered list, and a missing one becomes 0. With 45
      // matches and the default limit, the pages start at 0, 20 and 40. The last one ends at 60,
      // beyond the list, so its next cursor is null.
      const start = Number(call.query.get('cursor'));
      const end = start + Number(call.query.get('limit') ?? DEFAULT_PAGE_SIZE);
      return success({
        shares: shares.slice(start, end).map(summarize),
        nextCursor: end < shares.length ? `${end}` : null,
      });
    },

    'PATCH /api/v1/shares/*': (call, id) => {
      // Writes the checked fields straight into the stored share. If the share or the body is
      // refused, the error comes before any change.
      const share = Object.assign(context.ownShare(call, id), bodyOf(call, SharePatchSchema));
      // Renames all versions, too, because an upload that finishes later sets the share's title to its version's title.
      for (const version of share.versions) version.title = share.title;
      return success(summarize(share));
    },

    'DELETE /api/v1/shares/*': async (call, id) => {
      // Looks the share up for this caller first, and answers only when the deletion is done.
      await deleteShare(context, context.ownShare(call, id).id);
      return success({});
    },

    'POST /api/v1/shares/*/revoke': (call, id) => {
      const share = context.ownShare(call, id);
      // A pending share can't be revoked.
      assertState(share, stateOf(share) !== 'pending');
      // Keeps the first time when a share is revoked again, so repeating the call changes nothing.
      share.revokedAtMs ??= Date.now();
      return success({});
    },

    'POST /api/v1/shares/*/restore': (call, id) => {
      const share = context.ownShare(call, id);
      // A share without a recovery deadline counts as 0, which is long past, so it is refused just
      // like one whose deadline is over.
      assertState(share, (recoveryDeadlineMsOf(share) ?? 0) > Date.now());
      // The new period starts now. A body that fails the check throws before anything is assigned.
      share.expiresAtMs = Date.now() + bodyOf(call, ShareExpirySchema).expiryDays * DAY_MS;
      // Clears the revocation as well, so the same call brings back a revoked share and an expired
      // one.
      share.revokedAtMs = null;
      return success({});
    },

    'POST /api/v1/shares/*/renew': (call, id) => {
      const share = context.ownShare(call, id);
      assertState(share, stateOf(share) === 'ready');
      // Replaces the remaining time instead of adding to it: a share with 3 days left that is
      // renewed for 7 days ends in 7 days, not 10.
      share.expiresAtMs = Date.now() + bodyOf(call, ShareExpirySchema).expiryDays * DAY_MS;
      return success({});
    },

    'GET /api/v1/shares/*/viewers': (call, id) => success({ emails: context.ownShare(call, id).viewers }),

    'POST /api/v1/shares/*/viewers': (call, id) => {
      const share = context.ownShare(call, id);
      // Trimming and lower case make different spellings of one address equal, which the duplicate
      // check below relies on. `Object` keeps a missing body from throwing here.
      const email = String(Object(call.body).email).trim().toLowerCase();
      if (!isValidEmail(email)) throw new ShareRefusal('VALIDATION_FAILED', 'That is not an email address.');
      if (share.viewers.length >= MAX_SHARE_VIEWERS) {
        throw new ShareRefusal('VALIDATION_FAILED', `A share can have at most ${MAX_SHARE_VIEWERS} viewers.`);
      }
      // The set drops a repeated address and keeps the order in which viewers were added.
      share.viewers = [...new Set([...share.viewers, email])];
      return success({ emails: share.viewers });
    },

    'DELETE /api/v1/shares/*/viewers/*': (call, id, email) => {
      const share = context.ownShare(call, id);
      // Also succeeds for an address that isn't on the list, which then stays as it was.
      share.viewers = share.viewers.filter((viewer) => viewer !== email);
      return success({});
    },

    'GET /api/v1/shares/*/versions/*/thumbnail': (call, id, versionId) => {
      const share = context.ownShare(call, id);
      // The file name comes from the version found in this share, not from the path of the call,
      // so the id of another share's version finds no thumbnail here.
      const filePath = context.objectPath(share.id, `${share.versions.find((each) => each.id === versionId)?.id}.jpg`);
      if (!existsSync(filePath)) throw new ShareRefusal('NOT_FOUND', 'This version has no thumbnail.');
      // The HTTP service sends a stream without adding a content type, so the route has to name
      // it.
      const headers = { 'Content-Type': 'image/jpeg', 'Content-Length': `${statSync(filePath).size}` };
      return { status: 200, headers, body: createReadStream(filePath) };
    },
  };
}
