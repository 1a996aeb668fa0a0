interface UndoStepsOptions<State> {
  limit: number;
  /** Maximum pause in milliseconds between edits of one group, such as dragging a slider, that are undone together. */
  pauseMs: number;
  read: () => State;
  restore: (state: State) => void;
  /** Compares two states, to drop an undo step that has changed nothing. */
  isSame?: (one: State, other: State) => boolean;
  /** Called with the states for Undo and Redo, and whether the last step may still include further edits. */
  onChange: (past: readonly State[], future: readonly State[], isOpen: boolean) => void;
}

/** Manages the undo steps of an editor. Each step is a complete state, which shares unchanged parts with the others. */
export function createUndoSteps<State>(options: UndoStepsOptions<State>) {
  const { limit, pauseMs, read, restore, isSame, onChange } = options;
  /** States for Undo, oldest first. */
  let past: readonly State[] = [];
  /** States for Redo, next one first. Kept until the current undo step ends, in case that step has changed nothing. */
  let future: readonly State[] = [];
  let open: { group: unknown; timer: ReturnType<typeof setTimeout> } | null = null;

  function setSteps(newPast: readonly State[], newFuture: readonly State[]): void {
    [past, future] = [newPast, newFuture];
    onChange(past, open ? [] : future, open !== null);
  }

  /** Discards the undo step to which edits are still added, and replaces all others. */
  function replaceSteps(newPast: readonly State[], newFuture: readonly State[]): void {
    clearTimeout(open?.timer);
    open = null;
    setSteps(newPast, newFuture);
  }

  /** Ends the current undo step, so that the next edit starts a new one. */
  function endStep(): void {
    if (!open) return;
    if (isSame?.(past.at(-1)!, read())) replaceSteps(past.slice(0, -1), future);
    else replaceSteps(past.slice(-limit), []);
  }

  function moveTo(state: State, newPast: readonly State[], newFuture: readonly State[]): void {
    restore(state);
    setSteps(newPast, newFuture);
  }

  return {
    endStep,
    replaceSteps,
    getSteps: () => ({ past, future }),

    /**
     * Adds an edit to the current undo step if it is of the same group, or starts a new step that Undo reverts to
     * `before`.
     */
    addEdit(group: unknown, before = read()): void {
      const isNew = open?.group !== group;
      if (isNew) endStep();
      clearTimeout(open?.timer);
      open = { group, timer: setTimeout(endStep, pauseMs) };
      if (isNew) setSteps([...past, before], future);
    },

    undo(): void {
      endStep();
      if (past.length > 0) moveTo(past.at(-1)!, past.slice(0, -1), [read(), ...future]);
    },
    redo(): void {
      endStep();
      if (future.length > 0) moveTo(future[0]!, [...past, read()], future.slice(1));
    },
  };
}
