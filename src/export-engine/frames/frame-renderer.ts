import type { OutputFrame } from '../plan/walk-output';

/** Counts and times the steps of an export's frame loop, for telemetry. */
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

/** Renders and encodes the frames of an export. Each attempt has its own renderer. */
export interface FrameRenderer {
  readonly name: 'worker-webcodecs' | 'main-thread-webcodecs';
  readonly timing: LoopTiming;
  /** Opens the video sources. Returns true if a frame decoder reads them. */
  openSources(): Promise<boolean>;
  addFrame(frame: OutputFrame, frameIndex: number): Promise<void>;
  /** Waits until all frames have been encoded. */
  drain(): Promise<void>;
  finalize(): Promise<ArrayBuffer>;
  close(): void;
}
