import { messageOf } from './message-of';

/**
 * Whether a failure is caused by a full disk. Checks the message, since an error that was sent to another process has
 * no code.
 */
export const isDiskFull = (failure: unknown): boolean => /ENOSPC|no space left on device/i.test(messageOf(failure));
