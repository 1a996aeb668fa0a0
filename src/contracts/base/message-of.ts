/** Returns an error's message, or the text of any other thrown value. */
export const messageOf = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure));
