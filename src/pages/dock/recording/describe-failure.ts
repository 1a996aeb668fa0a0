import { isDiskFull } from '#contracts/base/is-disk-full';
import { messageOf } from '#contracts/base/message-of';

/** What a person reads of a failure. */
export const describeFailure = (error: unknown): string => (isDiskFull(error) ? 'The disk is full.' : messageOf(error));
