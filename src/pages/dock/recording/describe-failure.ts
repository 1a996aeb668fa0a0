/** What a person reads of a failure. */
export function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return message.includes('ENOSPC') ? 'The disk is full.' : message;
}
