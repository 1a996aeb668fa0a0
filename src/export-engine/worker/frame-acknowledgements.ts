/*
 * Collects frame indices and posts them together when a batch is full, 50 ms after the first
 * waiting one, or at a flush.
 */
import type { PostToPage } from './worker-protocol';

const WORKER_FRAME_ACK_FLUSH_MS = 50;

/** Reports encoded frames to the page in batches. */
export class FrameAcknowledgements {
  private frameIndices: number[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly post: PostToPage) {}

  add(frameIndex: number, batchSize: number): void {
    this.frameIndices.push(frameIndex);
    if (this.frameIndices.length >= batchSize) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), WORKER_FRAME_ACK_FLUSH_MS);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    // `splice(0)` empties the list while handing it over, so no index is posted twice.
    if (this.frameIndices.length > 0) this.post({ type: 'frame_ack_batch', frameIndices: this.frameIndices.splice(0) });
  }
}
