/*
 * Checks arguments of unknown type for requests to the shared library and gives them back typed.
 * Each function throws on the first value that doesn't fit. Those for changing a share return a
 * tuple that starts with the share id, followed by the new value.
 */
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { SHARE_EXPIRY_DAYS, SHARE_VISIBILITIES } from '#contracts/sharing/share-job';
import { type ListSharesQuery, SHARE_STATES } from '#contracts/sharing/share-library';
import { assertBoundedTitle } from '../../shell/ipc/argument-validators';
import { assertNonBlankText, assertOneOf } from '../share-arguments';

export const assertShareId = (value: unknown) => assertNonBlankText(value, 'shareId');

/**
 * `Object` turns null and undefined into an empty object, so a missing payload fails in the check
 * of the id and not on the property access.
 */
export const shareIdOf = (payload: unknown) => assertShareId(Object(payload).shareId);

export function assertListSharesQuery(value: unknown): ListSharesQuery {
  if (!isJsonObject(value)) throw new Error('List query must be an object.');
  // A cursor that is null or missing becomes null. The other fields are copied only if they are
  // defined, and null isn't accepted as a limit: it throws.
  const query: ListSharesQuery = { cursor: value.cursor == null ? null : assertNonBlankText(value.cursor, 'cursor') };
  const { limit, sourceProjectId } = value;
  if (limit !== undefined) {
    // Rejects 0, 1.5 and NaN, but sets no upper bound.
    if (typeof limit !== 'number' || !Number.isInteger(limit) || limit < 1) {
      throw new Error('limit must be a positive integer.');
    }
    query.limit = limit;
  }
  if (sourceProjectId !== undefined) query.sourceProjectId = assertNonBlankText(sourceProjectId, 'sourceProjectId');
  if (value.state !== undefined) {
    if (!isOneOf(SHARE_STATES, value.state)) throw new Error('state is invalid.');
    query.state = value.state;
  }
  return query;
}

export function assertRenamePayload(value: unknown) {
  if (!isJsonObject(value)) throw new Error('Rename payload must be an object.');
  return [shareIdOf(value), assertBoundedTitle(value.title)] as const;
}

export function assertVisibilityPayload(value: unknown) {
  const shareId = shareIdOf(value);
  // `value` has already passed `shareIdOf`, so it isn't null here.
  const { visibility } = Object(value);
  if (!isOneOf(SHARE_VISIBILITIES, visibility)) throw new Error('Invalid visibility.');
  return [shareId, visibility] as const;
}

export function assertExpiryChangePayload(value: unknown) {
  if (!isJsonObject(value)) throw new Error('Expiry-change payload must be an object.');
  return [shareIdOf(value), assertOneOf(SHARE_EXPIRY_DAYS, value.expiryDays, 'expiryDays')] as const;
}

/** Checks only the form of the data about a share's viewer. The service checks whether the e-mail address is valid. */
export function assertViewerPayload(value: unknown) {
  const { email } = Object(value);
  if (typeof email !== 'string') throw new Error('Invalid viewer email.');
  return [shareIdOf(value), email] as const;
}
