/**
 * Collects counts and times while a source is decoded and returns them as one plain object. The
 * decoder adds to the shared `counters` directly, while `beginRequest` measures a single frame
 * request from start to delivery. Requests that take long also leave a sample showing where their
 * time went.
 */
const SLOW_FRAME_MS = 40;
const MAX_SLOW_FRAME_SAMPLES = 20;

/** Costs of decoding a source, for an export's telemetry. */
export class DecoderStatistics {
  /**
   * Running totals over the whole life of the source. The decoder holds a reference to this
   * object, so it must be changed in place and not replaced.
   */
  readonly counters = {
    getFrameCalls: 0,
    getFrameTotalMs: 0,
    maxGetFrameMs: 0,
    slowGetFrameCount: 0,
    resetCount: 0,
    samplesFed: 0,
    decoderFlushCount: 0,
    decoderFlushTimeoutCount: 0,
    decoderFlushMs: 0,
    decodeBackpressureWaitMs: 0,
    decodeBackpressureWaitIterations: 0,
    decodeBackpressureCapHitCount: 0,
    maxDecodeQueueSize: 0,
    waitForFrameCount: 0,
    waitForFrameMs: 0,
    outputFramesReceived: 0,
    maxFrameBufferSize: 0,
    findClosestMs: 0,
    closestFrameDiffMsTotal: 0,
    maxClosestFrameDiffMs: 0,
    createBitmapMs: 0,
    pruneClosedFrames: 0,
  };
  private readonly createdAtMs = performance.now();
  private slowFrameSamples: Record<string, number>[] = [];

  /** Starts timing a request. Call the returned function with the timestamp of the delivered frame to end it. */
  beginRequest(targetUs: number): (timestampUs: number) => void {
    const { counters } = this;
    // Keeps the totals from before the request, so that its own share can be found by subtraction.
    // If `samplesFed` goes from 120 to 132, the request took 12 samples. This holds only if
    // requests don't overlap.
    const before = { ...counters };
    const startedAtMs = performance.now();
    counters.getFrameCalls++;
    return (timestampUs) => {
      const totalMs = performance.now() - startedAtMs;
      const closestFrameDiffMs = Math.abs(timestampUs - targetUs) / 1000;
      counters.getFrameTotalMs += totalMs;
      counters.maxGetFrameMs = Math.max(counters.maxGetFrameMs, totalMs);
      counters.closestFrameDiffMsTotal += closestFrameDiffMs;
      counters.maxClosestFrameDiffMs = Math.max(counters.maxClosestFrameDiffMs, closestFrameDiffMs);
      if (totalMs < SLOW_FRAME_MS) return;
      counters.slowGetFrameCount++;
      const spent = (name: keyof typeof counters) => counters[name] - before[name];
      const sample = {
        targetMs: targetUs / 1000,
        totalMs,
        samplesFed: spent('samplesFed'),
        waitForFrameMs: spent('waitForFrameMs'),
        backpressureWaitMs: spent('decodeBackpressureWaitMs'),
        flushMs: spent('decoderFlushMs'),
        createBitmapMs: spent('createBitmapMs'),
        closestFrameDiffMs,
      };
      // Keeps the latest 20 samples, so a 21st pushes out the oldest.
      this.slowFrameSamples = [...this.slowFrameSamples, sample].slice(-MAX_SLOW_FRAME_SAMPLES);
    };
  }

  /**
   * Returns copies, so later requests don't change an earlier snapshot. Before the first request
   * the average is 0, because the divisor is at least 1.
   */
  snapshot() {
    const { counters } = this;
    return {
      ...counters,
      uptimeMs: performance.now() - this.createdAtMs,
      averageGetFrameMs: counters.getFrameTotalMs / Math.max(1, counters.getFrameCalls),
      slowFrameSamples: [...this.slowFrameSamples],
    };
  }
}
