import { useEffect, useRef } from 'react';

/** Closes a dialog after an answer that it waited for, but not another one that has taken its place meanwhile. */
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
