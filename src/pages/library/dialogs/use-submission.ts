import { useEffect, useRef, useState } from 'react';
import type { LibraryActionResult } from '../data/library-state';

/**
 * Runs the action of a dialog. Closes the dialog on success, or else shows the error in it. If the user has already
 * closed the dialog, a message shows the error.
 */
export function useSubmission(onClose: () => void) {
  const [submitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  async function submit(operation: Promise<LibraryActionResult>): Promise<void> {
    setSubmitting(true);
    setError(null);
    const result = await operation;
    if (result.ok) {
      if (isOpen.current) onClose();
      return;
    }
    const message = result.message || 'Something went wrong.';
    if (!isOpen.current) return alert(message);
    setSubmitting(false);
    setError(message);
  }
  return { submitting, error, submit };
}
