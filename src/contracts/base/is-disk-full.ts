import { messageOf } from './message-of';

/** Also of a failure that has crossed a process boundary, where only its text is left. */
export const isDiskFull = (failure: unknown): boolean => /ENOSPC|no space left on device/i.test(messageOf(failure));
