import { countTitleCardFrames, createTitleCardPainter } from '#render-model/title-cards/title-card-drawing';
import { throwIfAborted } from '../abort';
import { frameAt } from '../plan/frame-at';
import type { ExportContext } from '../run/export-context';
import { addTime, type FrameRenderer } from './frame-renderer';
import { PageComposer } from './page-composer';

/** The frame of a segment that a title card enters or leaves over; null where there is no segment. */
async function captureEdgeSnapshot(context: ExportContext, segmentIndex: number, side: 'first' | 'last') {
  const segment = context.plan.frameAlignedSegments[segmentIndex];
  if (!segment) return null;
  const composer = new PageComposer(context);
  const frame = frameAt(context.plan, segmentIndex, side === 'first' ? 0 : segment.frameCount - 1);
  await composer.compose(frame, { isEdge: true });
  return composer.context.canvas;
}

/** Hands every frame of the export to the renderer: the title cards of each slot, then the segment after them. */
export async function runFrameLoop(renderer: FrameRenderer, context: ExportContext): Promise<void> {
  const { plan, media, signal } = context;
  const { fps, layoutScale } = plan;
  const { timing } = renderer;
  const startedAtMs = performance.now();
  let frameCount = 0;

  async function addFrames(count: number, addFrame: (indexInPart: number, frameIndex: number) => Promise<void>) {
    for (let indexInPart = 0; indexInPart < count; indexInPart++) {
      throwIfAborted(signal);
      await addFrame(indexInPart, frameCount);
      context.reportFrames(++frameCount);
    }
  }

  async function renderSequenceTitleCards(slot: number): Promise<void> {
    const edges = await addTime(timing, 'mainThreadDrawMs', async () => ({
      startFrameSource: await captureEdgeSnapshot(context, slot - 1, 'last'),
      endFrameSource: await captureEdgeSnapshot(context, slot, 'first'),
    }));
    const job = { ...edges, fps, layoutScale, sequenceCount: plan.segments.length, pictures: media.titleCardImages };
    const cards = plan.fillersBySlot[slot]!;
    for (const filler of cards) {
      const isFollowedByCard = filler !== cards.at(-1);
      const paint = createTitleCardPainter(renderer.titleCardContext, { ...job, filler, isFollowedByCard });
      await addFrames(countTitleCardFrames(filler, fps), async (indexInCard, frameIndex) => {
        await addTime(timing, 'mainThreadDrawMs', () => paint(indexInCard));
        await renderer.addTitleCardFrame(frameIndex);
      });
    }
  }

  for (const [slot, cards] of plan.fillersBySlot.entries()) {
    if (cards.length > 0) await renderSequenceTitleCards(slot);
    await addFrames(plan.frameAlignedSegments[slot]?.frameCount ?? 0, (indexInSegment, frameIndex) =>
      renderer.addVideoFrame(frameAt(plan, slot, indexInSegment), frameIndex),
    );
  }
  await renderer.drain();

  const loopWallMs = performance.now() - startedAtMs;
  context.telemetry.record('all_render_frame_loop_timing', {
    renderer: renderer.name,
    frameCount,
    loopWallMs,
    avgFrameWallMs: loopWallMs / frameCount,
    throughputFps: (1000 * frameCount) / loopWallMs,
    ...timing,
  });
}
