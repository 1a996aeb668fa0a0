import { useEffect, useRef } from 'react';

/**
 * Returns a function that closes the dialog after a request. Does nothing if the dialog was already closed, so that
 * another open dialog isn't affected.
 */
export function useLateClose(onClose: () => void): () => void {
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return () => {
    if (isOpen.current) onClose();
  };
}
