/** Entry point of the export worker. It handles one message at a time, so that frames stay in order. */
import { messageOf } from '#contracts/base/message-of';
import { createSerialQueue } from '#contracts/base/serial-queue';
import { isExportAbortError, WORKER_ABORT_MESSAGE } from '../abort';
import { StreamingMode } from './streaming-mode';
import { runWholeJob } from './whole-job';
import type { PostToPage, WorkerInMessage } from './worker-protocol';

const post: PostToPage = (message, transfer = []) => self.postMessage(message, { transfer });
const streaming = new StreamingMode(post);
const inOrder = createSerialQueue();
let job: AbortController | undefined;

function handle(message: WorkerInMessage): Promise<void> | undefined {
  switch (message.type) {
    case 'init':
      return streaming.init(message);
    case 'begin_segment':
      return streaming.beginSegment();
    case 'frame':
      return streaming.addFrame(message);
    case 'finalize':
      return streaming.finalize();
    case 'run_job':
      // An aborted controller can't be reset, so each job gets its own, and an earlier cancel
      // doesn't end a later job.
      job = new AbortController();
      return runWholeJob(message, post, job.signal);
    default:
      return undefined;
  }
}

self.addEventListener('message', ({ data }: MessageEvent<WorkerInMessage>) => {
  // Skips the queue, where a cancel would wait until the job it should stop has ended.
  if (data.type === 'cancel_job') {
    streaming.acknowledgements.flush();
    job?.abort();
    return;
  }
  // Errors are caught inside the queued task, so a failed message is answered and the ones behind
  // it still get their turn.
  void inOrder(async () => {
    try {
      await handle(data);
    } catch (error) {
      // After a thrown error the file is gone but the setup stays, so `begin_segment` can open
      // another.
      streaming.discardFile();
      post({ type: 'error', message: isExportAbortError(error) ? WORKER_ABORT_MESSAGE : messageOf(error) });
    }
  });
});
