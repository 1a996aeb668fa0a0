/** Time after which an unused export worker is ended. */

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

/** Ends the export worker that was started in advance, even if it is still starting. */
export function terminateWarmExportWorker(): void {
  warmup = null;
  takeWarmExportWorker()?.terminate();
}

function restartIdleTimer(): void {
  clearTimeout(idleTimer);
  idleTimer = setTimeout(terminateWarmExportWorker, IDLE_LIMIT_MS);
}

/** Starts an export worker in advance, unless one exists or is already starting. */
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
