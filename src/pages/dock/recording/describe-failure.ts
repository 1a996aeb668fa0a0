import { isDiskFull } from '#contracts/base/is-disk-full';
import { messageOf } from '#contracts/base/message-of';

/** Returns the error message for the user. */
export const describeFailure = (error: unknown): string => (isDiskFull(error) ? 'The disk is full.' : messageOf(error));
