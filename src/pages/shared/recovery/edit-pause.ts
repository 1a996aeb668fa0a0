/** Maximum time without a save while the user keeps editing. */
const LONGEST_WAIT_MS = 10_000;

/** Calls `store` when there was no edit for `pauseMs`, or at the latest 10 seconds after the first edit. */
export function createEditPause(pauseMs: number, store: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let firstEditAtMs: number | null = null;

  /** Cancels the next call of `store`, for instance because the edits have been stored in another way. */
  function cancel(): void {
    clearTimeout(timer);
    firstEditAtMs = null;
  }

  return {
    cancel,
    awaitAfterEdit(): void {
      const nowMs = performance.now();
      firstEditAtMs ??= nowMs;
      clearTimeout(timer);
      const fire = () => {
        cancel();
        store();
      };
      timer = setTimeout(fire, Math.min(pauseMs, firstEditAtMs + LONGEST_WAIT_MS - nowMs));
    },
  };
}
