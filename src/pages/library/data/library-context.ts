/*
 * Hands the library to the views below its provider. `useLibrary` throws outside of it, so callers
 * needn't handle null.
 */
import { createContext, useContext } from 'react';
import type { Library } from './library';

export const LibraryContext = createContext<Library | null>(null);

export function useLibrary(): Library {
  const library = useContext(LibraryContext);
  if (!library) throw new Error('This view belongs inside the library window.');
  return library;
}
