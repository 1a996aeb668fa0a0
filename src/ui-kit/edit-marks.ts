import { createContext } from 'react';

/**
 * Remembers where the edits of a page stand. The function that it gives takes back everything since, which leaves nothing
 * to undo. Redo brings it back only if that is asked for.
 */
export type MarkEdits = () => (isRedoable?: boolean) => void;

/** An editor with undo steps may offer it to its controls. */
export const EditMarks = createContext<MarkEdits | null>(null);
