import { createContext } from 'react';

/**
 * Remembers where the edits of a page stand. The function that it gives takes back everything since, which leaves nothing
 * to undo.
 */
export type MarkEdits = () => () => void;

/** An editor with undo steps may offer it to its controls. */
export const EditMarks = createContext<MarkEdits | null>(null);
