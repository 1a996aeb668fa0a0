/** Someone who never pauses still gets their edits stored this often. */
const LONGEST_WAIT_MS = 10_000;

/** Calls back when no edit has come for `pauseMs`, and in any case `LONGEST_WAIT_MS` after the first one. */
export function createEditPause(pauseMs: number, store: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let firstEditAtMs: number | null = null;

  /** To be called when everything is stored by other means, too. */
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
