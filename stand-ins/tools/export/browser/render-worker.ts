/** Renders ranges of an export's frames until none is left. */
import { messageOf } from '#contracts/base/message-of';
import { SceneRenderer } from '#export-engine/frames/scene-renderer';
import type { PlannedFrame } from '#export-engine/plan/frame-at';
import { type FrameRange, planJob, type RenderJob } from '../render-job';
import { askHelper } from './helper-link';
import { PixelWriter } from './pixel-writer';
import { loadSceneMedia } from './scene-media';

const MICROSECOND = 0.000001;

/**
 * Draws what the manifest's plans give for the time of a frame in the finished video. Like the native helper, it trusts
 * these times and doesn't look for the clip's end.
 */
class PlanRenderer extends SceneRenderer {
  protected override describe(segmentIndex: number, frameInSegment: number): PlannedFrame {
    const frame = super.describe(segmentIndex, frameInSegment);
    return { ...frame, timeMs: 1000 * frame.outputTime, clipEndTime: frame.mediaSourceTime + 2 * MICROSECOND };
  }
}

async function render(): Promise<void> {
  const job: RenderJob = await (await askHelper('job')).json();
  const plan = planJob(job);
  const { encodedSize, fps } = plan;
  const renderer = new PlanRenderer(job.scene, plan, await loadSceneMedia(job));
  const writer = await PixelWriter.create(encodedSize, fps, job.pixelFormat);
  for (;;) {
    const range: FrameRange | null = await (await askHelper('next-range')).json();
    if (!range) return;
    for (let frameIndex = range.start; frameIndex < range.end; frameIndex++) {
      const isChanged = await renderer.draw(frameIndex);
      if (isChanged || frameIndex === range.start) await writer.read(renderer.canvas);
      await writer.addFrame(range);
    }
    await writer.finish();
    await askHelper(`range-done?range=${range.index}`);
  }
}

render().catch((error) => askHelper('failure', messageOf(error)));
