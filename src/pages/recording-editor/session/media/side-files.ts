/*
 * Reads files that belong to a recording through their local URLs, and checks untyped cursor data
 * before it is used as typed data.
 */
import { isJsonObject } from '#contracts/base/json';
import type { CursorData } from '#contracts/capture/cursor-data';
import { isReadable } from '#page-services/media/is-readable';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';

export async function fetchExisting(url: string, label: string): Promise<Response> {
  // A rejected request becomes null, so that it ends in the same labelled error as a response with
  // an error status.
  const response = await fetch(url).catch(() => null);
  if (!response?.ok) throw new Error(`${label} is missing or unreadable.`);
  return response;
}

export const readJsonFile = async (filePath: string, label: string): Promise<unknown> =>
  (await fetchExisting(toLocalFileUrl(filePath), label)).json();

export const isReadableFile = (filePath: string): Promise<boolean> => isReadable(toLocalFileUrl(filePath));

/**
 * `Number.isFinite` doesn't convert its argument, so numbers in strings fail as well as NaN.
 */
const isCursorPoint = (point: unknown) =>
  isJsonObject(point) && Number.isFinite(point.x) && Number.isFinite(point.y) && Number.isFinite(point.timestamp);

/** Validates a cursor track by hand, because a schema takes too long for the 200,000 points of an hour. */
export const isCursorData = (value: unknown): value is CursorData =>
  isJsonObject(value) &&
  Array.isArray(value.positions) &&
  value.positions.every(isCursorPoint) &&
  [value.sliceMarkers, value.discontinuityTimestamps].every((marks) => marks == null || Array.isArray(marks));
