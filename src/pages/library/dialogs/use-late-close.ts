import { useEffect, useRef } from 'react';

/** Returns a function that closes the dialog after a request, unless the user has already closed it. */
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
