import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';

/**
 * Thrown if a service doesn't answer in time or at all. Replaces Electron's message, which users wouldn't understand.
 */
export class UnreachableError extends Error {
  constructor(cause: unknown) {
    super(UNREACHABLE_MESSAGE, { cause });
  }
}
