/** Validates what pages send about shares. */
import { isOneOf } from '#contracts/base/is-one-of';

/** Returns the text unchanged, including spaces around it, because ids belong to the share service. */
export function assertNonBlankText(value: unknown, label: string): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error(`${label} must be a non-empty string.`);
  return value;
}

export function assertOneOf<Value>(allowed: readonly Value[], value: unknown, label: string): Value {
  if (isOneOf(allowed, value)) return value;
  throw new Error(`${label} must be ${allowed.map((each) => JSON.stringify(each)).join(' or ')}.`);
}
