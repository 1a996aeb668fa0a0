/*
 * Pulls output frames one at a time and awaits the renderer for each, so a renderer slows the loop
 * by delaying its promise. Draining comes before the timing is recorded, so the measured time
 * includes frames still being encoded after the last `addFrame`.
 */
import { throwIfAborted } from '../abort';
import { walkOutput } from '../plan/walk-output';
import type { ExportContext } from '../run/export-context';
import type { FrameRenderer } from './frame-renderer';

/** Sends every frame of the export to the renderer. */
export async function runFrameLoop(renderer: FrameRenderer, context: ExportContext): Promise<void> {
  const { plan, signal } = context;
  const startedAtMs = performance.now();
  let frameCount = 0;
  for (const frame of walkOutput(plan)) {
    throwIfAborted(signal);
    await renderer.addFrame(frame, frameCount);
    // Indexes start at 0 but the report counts finished frames, so frame 0 reports 1.
    context.reportFrames(++frameCount);
  }
  await renderer.drain();

  const loopWallMs = performance.now() - startedAtMs;
  context.telemetry.record('all_render_frame_loop_timing', {
    renderer: renderer.name,
    frameCount,
    loopWallMs,
    avgFrameWallMs: loopWallMs / frameCount,
    throughputFps: (1000 * frameCount) / loopWallMs,
    ...renderer.timing,
  });
}
