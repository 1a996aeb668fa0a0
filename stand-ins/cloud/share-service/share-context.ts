import path from 'node:path';
import * as v from 'valibot';
import { SHARE_ERROR_STATUSES, type ShareErrorCode } from '../../../src/contracts/sharing/share-service';
import type { HostedBackend } from '../hosted-backend';
import type { Answer, Call } from '../http-service';
import type { Share, ShareRecords } from './share-records';

export class ShareRefusal extends Error {
  constructor(
    readonly code: ShareErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export const shareFailure = (code: ShareErrorCode, message: string = code): Answer => ({
  status: SHARE_ERROR_STATUSES[code],
  body: { ok: false, error: { code, message } },
});

export const success = (data: object): Answer => ({ status: 200, body: { ok: true, data } });

/** Handlers by method and path. Each `*` stands for one path segment, which the handler gets as an argument. */
export type Routes = Record<string, (call: Call, ...segments: string[]) => Answer | Promise<Answer>>;

export interface ShareServiceSettings {
  publishingEnabled: boolean;
  partSizeBytes: number;
}

export const bearerIn = (header: string | string[] | undefined) => String(header ?? '').replace(/^Bearer /, '');

export function bodyOf<Body>({ body }: Call, schema: v.GenericSchema<unknown, Body>): Body {
  const result = v.safeParse(schema, body);
  if (result.success) return result.output;
  throw new ShareRefusal('VALIDATION_FAILED', `${v.getDotPath(result.issues[0]) ?? 'The request'} is not valid.`);
}

/** Records, settings and checks that all routes of the service use. */
export class ShareContext {
  /** Origin of the service. Empty until it listens. */
  origin = '';
  readonly settings: ShareServiceSettings = { publishingEnabled: true, partSizeBytes: 8 * 1024 * 1024 };

  constructor(
    readonly backend: Pick<HostedBackend, 'accounts' | 'signIn'>,
    readonly records: ShareRecords,
    private readonly objectsFolder: string,
  ) {}

  ownerOf(call: Call, header = 'authorization') {
    const user = this.backend.accounts.userOf(bearerIn(call.headers[header]));
    if (!user) throw new ShareRefusal('AUTH_REQUIRED', 'The access token is missing, expired or revoked.');
    return user;
  }

  /** Finds a share of the caller. A share of another user is reported as missing. */
  ownShare(call: Call, shareId: string | undefined): Share {
    const ownerId = this.ownerOf(call).id;
    const share = this.records.shares.find((each) => each.id === shareId && each.ownerId === ownerId);
    if (!share) throw new ShareRefusal('NOT_FOUND', 'There is no such share.');
    return share;
  }

  /** Calls `make` once for each idempotency key, and returns the id that it gave. */
  once(call: Call, idempotencyKey: string, make: () => string): string {
    const key = `${this.ownerOf(call).id} ${call.name} ${idempotencyKey}`;
    this.records.made[key] ??= make();
    return this.records.made[key];
  }

  publicUrlOf = ({ slug }: Share) => `${this.origin}/v/${slug}`;

  /** The path of a stored file. All files of a share are in the folder named after the share's id. */
  objectPath = (shareId: string, ...names: string[]) => path.join(this.objectsFolder, shareId, ...names);
}
