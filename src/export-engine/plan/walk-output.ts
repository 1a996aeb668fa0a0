import type { FillerBlock } from '#contracts/project/filler-block';
import { countTitleCardFrames } from '#render-model/title-cards/title-card-drawing';
import type { RenderPlan } from './render-plan';

/** A frame of a title card or of a segment. */
export type OutputFrame = { indexInPart: number } & ({ card: FillerBlock } | { segmentIndex: number });

/** Lists every frame of an export: each segment is preceded by the title cards of its place. */
export function* walkOutput({ fillersBySlot, frameAlignedSegments, fps }: RenderPlan): Generator<OutputFrame, void> {
  for (const [slot, cards] of fillersBySlot.entries()) {
    for (const card of cards) {
      for (let indexInPart = 0; indexInPart < countTitleCardFrames(card, fps); indexInPart++)
        yield { card, indexInPart };
    }
    const frameCount = frameAlignedSegments[slot]?.frameCount ?? 0;
    for (let indexInPart = 0; indexInPart < frameCount; indexInPart++) yield { segmentIndex: slot, indexInPart };
  }
}
