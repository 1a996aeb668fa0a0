/** The one export worker that a page keeps ready. */

const IDLE_LIMIT_MS = 45_000;

let warmWorker: Worker | null = null;
let idleTimer: ReturnType<typeof setTimeout> | undefined;
let warmup: Promise<void> | null = null;

export function takeWarmExportWorker(): Worker | null {
  clearTimeout(idleTimer);
  const worker = warmWorker;
  warmWorker = null;
  return worker;
}

/** The worker of a warm-up that is under way ends as soon as it arrives. */
export function terminateWarmExportWorker(): void {
  warmup = null;
  takeWarmExportWorker()?.terminate();
}

function restartIdleTimer(): void {
  clearTimeout(idleTimer);
  idleTimer = setTimeout(terminateWarmExportWorker, IDLE_LIMIT_MS);
}

/** Starts a worker only when there is none, and none on its way. */
export async function fillWarmWorkerSlot(startWorker: () => Promise<Worker | null>): Promise<void> {
  if (warmWorker) return restartIdleTimer();
  if (warmup) return warmup;
  const own: Promise<void> = startWorker().then((worker) => {
    if (warmup !== own) return worker?.terminate();
    warmup = null;
    warmWorker = worker;
    if (worker) restartIdleTimer();
  });
  warmup = own;
  return own;
}
