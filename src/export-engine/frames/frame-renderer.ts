import type { OutputFrame } from '../plan/walk-output';

/** Where the time of a frame loop has gone. */
export const createLoopTiming = () => ({
  workerDecodeMs: 0,
  videoBitmapReuseCount: 0,
  decoderSourceReinitCount: 0,
  workerPostAckMs: 0,
  mainThreadDrawMs: 0,
  mainThreadEncodeMs: 0,
  yieldCount: 0,
});

export type LoopTiming = ReturnType<typeof createLoopTiming>;

type Durations = Extract<keyof LoopTiming, `${string}Ms`>;

export async function addTime<Result>(timing: LoopTiming, name: Durations, work: () => Result | Promise<Result>) {
  const startedAtMs = performance.now();
  const result = await work();
  timing[name] += performance.now() - startedAtMs;
  return result;
}

/** One attempt at encoding the frames of an export, which it is given in their order. */
export interface FrameRenderer {
  readonly name: 'worker-webcodecs' | 'main-thread-webcodecs';
  readonly timing: LoopTiming;
  /** True when a frame decoder reads the source. */
  openSources(): Promise<boolean>;
  addFrame(frame: OutputFrame, frameIndex: number): Promise<void>;
  /** Waits for the frames that are still on their way to the encoder. */
  drain(): Promise<void>;
  finalize(): Promise<ArrayBuffer>;
  close(): void;
}
