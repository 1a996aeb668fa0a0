/** Upload sessions, and the object storage behind their addresses. */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import {
  type CreatedUploadSession,
  PartUrlsRequestSchema,
  type UploadSessionSnapshot,
} from '../../../src/contracts/sharing/share-service';
import type { Call } from '../http-service';
import { bearerIn, bodyOf, type Routes, type ShareContext, ShareRefusal, success } from './share-context';
import { DAY_MS, type Share, type UploadSession, type Version } from './share-records';

/**
 * The last part may be shorter: 20 MiB in parts of 8 MiB gives 2.5, so 3 parts.
 */
const totalPartsOf = ({ sizeBytes, partSizeBytes }: UploadSession) => Math.ceil(sizeBytes / partSizeBytes);

/**
 * The ETags are keyed by integers, which JavaScript lists in ascending order but as strings, hence
 * the conversion back to numbers.
 */
const snapshotOf = (session: UploadSession): UploadSessionSnapshot => ({
  state: session.state,
  completedParts: Object.entries(session.etags).map(([partNumber, etag]) => ({ partNumber: Number(partNumber), etag })),
  partSizeBytes: session.partSizeBytes,
  totalParts: totalPartsOf(session),
  expectedSizeBytes: session.sizeBytes,
});

export const describeSession = ({ origin }: ShareContext, session: UploadSession): CreatedUploadSession => ({
  uploadSessionId: session.id,
  capabilityToken: session.capabilityToken,
  snapshot: snapshotOf(session),
  thumbnailUploadUrl: `${origin}/storage/${session.storageKey}/thumbnail`,
});

/** Opens a new upload session in place of the version's previous one, and returns its id. */
export function openUploadSession({ records, settings }: ShareContext, share: Share, version: Version): string {
  // A version without an earlier session finds nothing here and simply gets its first one.
  const previous = records.sessions.find(({ id }) => id === version.uploadSessionId);
  if (previous?.state === 'promoted' || previous?.state === 'aborted') {
    throw new ShareRefusal('CONFLICT', `The upload of this version was ${previous.state}.`);
  }
  // The old session's token now yields UPLOAD_EXPIRED. Its parts don't carry over: the new session
  // starts without ETags, and part files lie in a folder named after their session.
  if (previous) previous.state = 'expired';
  version.uploadSessionId = randomUUID();
  // Size and part size are copied, so a later change of the settings doesn't alter the part count
  // of a running upload.
  records.sessions.push({
    id: version.uploadSessionId,
    capabilityToken: randomUUID(),
    storageKey: randomUUID(),
    shareId: share.id,
    versionId: version.id,
    state: 'open',
    sizeBytes: version.output.sizeBytes,
    partSizeBytes: settings.partSizeBytes,
    etags: {},
  });
  return version.uploadSessionId;
}

/**
 * Changes the records before the first await, so requests that arrive while the files are being
 * deleted no longer find the share. The list is replaced, not edited, so read it through the
 * records object each time.
 */
export async function deleteShare({ records, objectPath }: ShareContext, shareId: string): Promise<void> {
  records.shares = records.shares.filter(({ id }) => id !== shareId);
  for (const session of records.sessions) {
    // The storage route refuses aborted sessions, which keeps new uploads from recreating the
    // folder.
    if (session.shareId === shareId && session.state === 'open') session.state = 'aborted';
  }
  // Retries, because a part that is just being uploaded may create a file during the deletion.
  await rm(objectPath(shareId), { recursive: true, force: true, maxRetries: 5 });
}

/** Writes a file atomically, so that no reader sees half of it. */
async function storeObject(filePath: string, content: AsyncIterable<Buffer>): Promise<void> {
  // The random suffix keeps parallel writes of the same file apart. The partial file lies in the
  // target's folder, so the rename stays within one file system.
  const partialPath = `${filePath}.${randomUUID()}`;
  await mkdir(path.dirname(filePath), { recursive: true });
  try {
    await pipeline(content, createWriteStream(partialPath));
    await rename(partialPath, filePath);
  } finally {
    // After a successful rename there is nothing left to remove, which "force" tolerates. After a
    // failure this deletes the incomplete file.
    await rm(partialPath, { force: true });
  }
}

export function uploadRoutes(context: ShareContext): Routes {
  const { records, objectPath } = context;

  // Finds a session by id and checks the token before the state, so that a caller without the
  // token doesn't learn that the session expired. Promoted and aborted sessions are returned;
  // handlers that need an open one call assertOpen.
  function sessionOf(call: Call, id: string | undefined): UploadSession {
    const session = records.sessions.find((each) => each.id === id);
    if (!session) throw new ShareRefusal('UPLOAD_SESSION_NOT_FOUND', 'There is no such upload session.');
    if (bearerIn(call.headers.authorization) !== session.capabilityToken) {
      throw new ShareRefusal('AUTH_INVALID', 'The token is not that of this upload session.');
    }
    if (session.state === 'expired') throw new ShareRefusal('UPLOAD_EXPIRED', 'The upload session has expired.');
    return session;
  }

  // Reports expiry separately from the other endings. A missing session counts as ended.
  function assertOpen(session: UploadSession | undefined): asserts session is UploadSession {
    if (session?.state === 'expired') throw new ShareRefusal('UPLOAD_EXPIRED', 'The upload session has expired.');
    if (session?.state !== 'open') throw new ShareRefusal('CONFLICT', 'The upload session has ended.');
  }

  /** Joins the parts that the storage has. The application's list may be incomplete after a restart. */
  async function joinParts(session: UploadSession, { output }: Version, videoPath: string): Promise<void> {
    // The hash is fed while the parts are being copied, so the video needn't be read again. Its
    // digest is complete only after storeObject has finished.
    const hash = createHash('sha256');
    async function* readParts() {
      for (let partNumber = 1; partNumber <= totalPartsOf(session); partNumber++) {
        // Throwing inside the generator makes the pipeline fail, so storeObject removes the
        // partial file and the refusal reaches the caller.
        if (!session.etags[partNumber]) throw new ShareRefusal('VALIDATION_FAILED', `Part ${partNumber} is missing.`);
        for await (const chunk of createReadStream(objectPath(session.shareId, session.id, `${partNumber}`))) {
          hash.update(chunk);
          yield chunk;
        }
      }
    }
    await storeObject(videoPath, readParts());
    if ((await stat(videoPath)).size !== output.sizeBytes || hash.digest('hex') !== output.checksumSha256) {
      throw new ShareRefusal('VALIDATION_FAILED', 'The uploaded video differs from the announced one.');
    }
  }

  // Joins the parts and makes the version the current one. Joining takes time, in which other
  // requests may change the session, so the state is checked before and after it. Nothing is
  // awaited after the second check, so no request sees the share half updated.
  async function promote(session: UploadSession): Promise<void> {
    assertOpen(session);
    // The share of an open session is expected to exist, because deleteShare aborts the open
    // sessions of a share that it removes.
    const share = records.shares.find(({ id }) => id === session.shareId)!;
    const version = share.versions.find(({ id }) => id === session.versionId)!;
    await joinParts(session, version, objectPath(share.id, `${version.id}.mp4`));
    // Stops if a repeated request has already published this version.
    if (share.currentVersionId === version.id) return;
    // An abort or a newer session during the joining ends up here as a refusal, and the share
    // stays as it was.
    assertOpen(session);
    session.state = 'promoted';
    share.currentVersionId = version.id;
    share.title = version.title;
    // The expiry counts from publication, not from the start of the upload: 7 days add 604,800,000
    // ms.
    share.expiresAtMs = Date.now() + version.expiryDays * DAY_MS;
  }

  return {
    'GET /api/v1/upload-sessions/*': (call, id) => success(snapshotOf(sessionOf(call, id))),

    'POST /api/v1/upload-sessions/*/part-urls': (call, id) => {
      const session = sessionOf(call, id);
      assertOpen(session);
      // The address leads to the storage route below, where the storage key takes the place of a
      // token.
      const urlOf = (partNumber: number) => `${context.origin}/storage/${session.storageKey}/${partNumber}`;
      const { partNumbers } = bodyOf(call, PartUrlsRequestSchema);
      return success({ parts: partNumbers.map((partNumber) => ({ partNumber, url: urlOf(partNumber) })) });
    },

    'POST /api/v1/upload-sessions/*/complete': async (call, id) => {
      const session = sessionOf(call, id);
      // The request carries two tokens: the session's in the usual header, checked by sessionOf,
      // and the owner's access token in this one.
      const ownerId = context.ownerOf(call, 'x-owner-authorization').id;
      if (records.shares.some((share) => share.id === session.shareId && share.ownerId !== ownerId)) {
        throw new ShareRefusal('FORBIDDEN', 'The share belongs to somebody else.');
      }
      // Completing a promoted session again succeeds without any work, so a client may repeat a
      // request whose answer it lost.
      if (session.state !== 'promoted') await promote(session);
      return success({});
    },

    'POST /api/v1/upload-sessions/*/abort': async (call, id) => {
      const session = sessionOf(call, id);
      // Holds for promoted and aborted sessions. An expired one was already refused by sessionOf.
      if (session.state !== 'open') return success({ alreadyFinal: true });
      session.state = 'aborted';
      // A share without a published version has nothing to show once its upload is aborted, so it
      // goes as well. A share that is already published keeps its current version.
      const isPending = records.shares.some((share) => share.id === session.shareId && share.currentVersionId === null);
      if (isPending) await deleteShare(context, session.shareId);
      return success({ alreadyFinal: false });
    },

    // Accepts uploads for ended sessions, too: like real object storage, it doesn't know about sessions.
    'PUT /storage/*/*': async ({ body }, storageKey, name = '') => {
      const session = records.sessions.find((each) => each.storageKey === storageKey);
      // The name becomes part of a file path, so only digits or the word "thumbnail" pass.
      if (!session || session.state === 'aborted' || !/^(\d+|thumbnail)$/.test(name)) return { status: 403 };
      if (name === 'thumbnail') {
        // Named after the version, not the session, so a thumbnail remains when a new session
        // replaces this one.
        await storeObject(objectPath(session.shareId, `${session.versionId}.jpg`), body as Readable);
        return { status: 200 };
      }
      await storeObject(objectPath(session.shareId, session.id, name), body as Readable);
      const etag = `"${randomUUID()}"`;
      // Recorded only once the file is in place, because joinParts takes an ETag as proof that the
      // part can be read. A repeated upload replaces both file and ETag.
      session.etags[Number(name)] = etag;
      return { status: 200, headers: { ETag: etag } };
    },
  };
}
