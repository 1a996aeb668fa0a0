interface UndoStepsOptions<State> {
  limit: number;
  /** Edits of one group that follow each other more closely, as those of a slider do, are one step. */
  pauseMs: number;
  read: () => State;
  restore: (state: State) => void;
  /** A step from one state to the same one is forgotten. */
  isSame?: (one: State, other: State) => boolean;
  /** Hears what Undo and Redo would now bring back, and whether the last step may still grow. */
  onChange: (past: readonly State[], future: readonly State[], isOpen: boolean) => void;
}

/** The undo steps of an editor. Each is a whole state, which shares with the others what no edit has changed. */
export function createUndoSteps<State>(options: UndoStepsOptions<State>) {
  const { limit, pauseMs, read, restore, isSame, onChange } = options;
  /** What Undo brings back, oldest first. */
  let past: readonly State[] = [];
  /** What Redo brings back, the next first. Kept until the open step ends, since that may have changed nothing. */
  let future: readonly State[] = [];
  let open: { group: unknown; timer: ReturnType<typeof setTimeout> } | null = null;

  function setSteps(newPast: readonly State[], newFuture: readonly State[]): void {
    [past, future] = [newPast, newFuture];
    onChange(past, open ? [] : future, open !== null);
  }

  /** Drops the step that is under way, and puts these in the place of the others. */
  function replaceSteps(newPast: readonly State[], newFuture: readonly State[]): void {
    clearTimeout(open?.timer);
    open = null;
    setSteps(newPast, newFuture);
  }

  /** Ends the step that is under way, so that the next edit begins one of its own. */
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

    /** An edit joins the step that is under way, if that is of its group, or begins one that leads back to `before`. */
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
