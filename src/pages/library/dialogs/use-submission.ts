import { useState } from 'react';
import type { LibraryActionResult } from '../data/library-state';
import { useLateClose } from './use-late-close';

/** Runs the action of a dialog. Closes the dialog on success, or else shows the error in it. */
export function useSubmission(onClose: () => void) {
  const close = useLateClose(onClose);
  const [submitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  async function submit(operation: Promise<LibraryActionResult>): Promise<void> {
    setSubmitting(true);
    setError(null);
    const result = await operation;
    if (result.ok) return close();
    setSubmitting(false);
    setError(result.message || 'Something went wrong.');
  }
  return { submitting, error, submit };
}
