import { createContext } from 'react';

/**
 * Marks the present state of a page's edits. The returned function reverts everything after it without an undo step,
 * and makes it available to Redo only if asked to.
 */
export type MarkEdits = () => (isRedoable?: boolean) => void;

/** Set by editors with undo steps, for controls that revert their own edits. */
export const EditMarks = createContext<MarkEdits | null>(null);
