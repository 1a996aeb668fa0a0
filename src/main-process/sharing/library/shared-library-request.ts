import { isJsonObject } from '#contracts/base/json';
import { type ListSharesQuery, SHARE_STATES } from '#contracts/sharing/share-library';
import { assertBoundedTitle } from '../../shell/ipc/argument-validators';
import { assertExpiryDays, assertNonBlankText } from '../share-arguments';

export const assertShareId = (value: unknown) => assertNonBlankText(value, 'shareId');

export const shareIdOf = (payload: unknown) => assertShareId(Object(payload).shareId);

export function assertListSharesQuery(value: unknown): ListSharesQuery {
  if (!isJsonObject(value)) throw new Error('List query must be an object.');
  const query: ListSharesQuery = { cursor: value.cursor == null ? null : assertNonBlankText(value.cursor, 'cursor') };
  const { limit, sourceProjectId } = value;
  if (limit !== undefined) {
    if (typeof limit !== 'number' || !Number.isInteger(limit) || limit < 1) {
      throw new Error('limit must be a positive integer.');
    }
    query.limit = limit;
  }
  if (sourceProjectId !== undefined) query.sourceProjectId = assertNonBlankText(sourceProjectId, 'sourceProjectId');
  if (value.state !== undefined) {
    const state = SHARE_STATES.find((each) => each === value.state);
    if (!state) throw new Error('state is invalid.');
    query.state = state;
  }
  return query;
}

export function assertRenamePayload(value: unknown) {
  if (!isJsonObject(value)) throw new Error('Rename payload must be an object.');
  return [shareIdOf(value), assertBoundedTitle(value.title)] as const;
}

export function assertExpiryChangePayload(value: unknown) {
  if (!isJsonObject(value)) throw new Error('Expiry-change payload must be an object.');
  return [shareIdOf(value), assertExpiryDays(value.expiryDays)] as const;
}

/** Whether the address is a good one is for the service to say. */
export function assertViewerPayload(value: unknown) {
  const { email } = Object(value);
  if (typeof email !== 'string') throw new Error('Invalid viewer email.');
  return [shareIdOf(value), email] as const;
}
