import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';

/** A service gave no answer, or none in time. The runtime's own words for that tell a person nothing. */
export class UnreachableError extends Error {
  constructor(cause: unknown) {
    super(UNREACHABLE_MESSAGE, { cause });
  }
}
