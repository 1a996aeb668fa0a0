/*
 * Turns a frame number of the finished video into a picture on one shared canvas, showing either a
 * title card or a composed moment of a segment. A generator lists the output frames in order and
 * drawing advances it: segment frames before the wanted one are only staged, then the wanted one
 * is painted. The composition carries state from frame to frame, so indices must rise and one draw
 * must finish before the next begins. Title cards also use pictures of the neighbouring segments,
 * which are composed on separate canvases.
 */
import type { Rectangle } from '#contracts/base/geometry';
import type { FillerBlock } from '#contracts/project/filler-block';
import { frameAt, type PlannedFrame } from '#export-engine/plan/frame-at';
import type { RenderPlan } from '#export-engine/plan/render-plan';
import { type ComposeOptions, composeFrame } from '#render-model/compose/compose-frame';
import { createFrameBubble } from '#render-model/compose/frame-bubble';
import type { FrameScene } from '#render-model/compose/frame-scene';
import { type Composition, createComposition, forgetLastFrame, stageFrame } from '#render-model/compose/stage-frame';
import { getSourceRect } from '#render-model/compose/video-layout';
import { findActiveCameraSegment } from '#render-model/frame/camera-bubble-track';
import { countTitleCardFrames, createTitleCardPainter } from '#render-model/title-cards/title-card-drawing';
import type { RenderJob } from '../render-job';
import type { SceneMedia } from './scene-media';

type OutputFrame = { indexInPart: number } & ({ card: FillerBlock } | { segmentIndex: number });

/**
 * The cards of a slot come before the segment with the same index. With a 30-frame card in slot 0
 * and 60 frames in segment 0, outputs 0 to 29 are the card and 30 to 89 the segment.
 */
function* walkOutput({ fillersBySlot, frameAlignedSegments, fps }: RenderPlan): Generator<OutputFrame, void> {
  for (const [slot, cards] of fillersBySlot.entries()) {
    for (const card of cards) {
      for (let indexInPart = 0; indexInPart < countTitleCardFrames(card, fps); indexInPart++)
        yield { card, indexInPart };
    }
    // A slot without a segment, such as one for cards after the last segment, adds no segment
    // frames.
    const frameCount = frameAlignedSegments[slot]?.frameCount ?? 0;
    for (let indexInPart = 0; indexInPart < frameCount; indexInPart++) yield { segmentIndex: slot, indexInPart };
  }
}

/** Draws frames of an export in rising order. Those that it passes over come out as if it had drawn them. */
export class FrameRenderer {
  private readonly scene: FrameScene;
  private readonly composition: Composition;
  private readonly frames: Generator<OutputFrame, void>;
  /**
   * Index of the frame that the generator yields next.
   */
  private position = 0;
  private titleCard: { card: FillerBlock; paint: (indexInCard: number) => void } | null = null;

  constructor(
    private readonly job: RenderJob,
    private readonly plan: RenderPlan,
    private readonly media: SceneMedia,
  ) {
    // Must be set before the composition is created, which reads it. The cursor target is
    // converted from seconds, so 1.5 becomes 1500.
    this.scene = {
      ...job.scene,
      layoutScale: plan.layoutScale,
      cursorLoopTargetMs: 1000 * (plan.projection[0]?.effectSourceStartTime ?? 0),
      images: media.pictures,
      wallpaper: media.pictures.get(job.wallpaperPath ?? '') ?? null,
    };
    this.composition = this.createComposition();
    this.frames = walkOutput(plan);
  }

  get canvas(): OffscreenCanvas {
    return this.composition.context.canvas as OffscreenCanvas;
  }

  /** False when the canvas showed this picture already. */
  async draw(frameIndex: number): Promise<boolean> {
    // After frame 4 the position is 5, so asking for 7 passes over 5 and 6. The index must not lie
    // below the position, because the generator can't go back.
    while (this.position < frameIndex) this.passOver(this.takeFrame());
    const frame = this.takeFrame();
    if ('segmentIndex' in frame) {
      return this.compose(this.composition, frameAt(this.plan, frame.segmentIndex, frame.indexInPart), {
        motionBlur: 'smear',
      });
    }
    // The painter is kept while the same card goes on, so its edge pictures are composed once and
    // not for each frame.
    if (this.titleCard?.card !== frame.card)
      this.titleCard = { card: frame.card, paint: await this.prepareCard(frame.card) };
    this.titleCard.paint(frame.indexInPart);
    // The card was painted without composeFrame, so what the composition remembers of its last
    // frame no longer matches the canvas.
    forgetLastFrame(this.composition);
    return true;
  }

  private createComposition(): Composition {
    const { width, height } = this.plan.outputSize;
    return createComposition(new OffscreenCanvas(width, height).getContext('2d', { alpha: false })!, this.scene);
  }

  private getSourceRect({ sourceIndex }: PlannedFrame): Rectangle {
    const { videoWidth: width, videoHeight: height } = this.media.sources[sourceIndex]!;
    return getSourceRect({ width, height }, this.scene.cropRegion);
  }

  private takeFrame(): OutputFrame {
    const { value } = this.frames.next();
    if (!value) throw new Error(`The export has no frame ${this.position}.`);
    this.position++;
    return value;
  }

  private passOver(frame: OutputFrame): void {
    // Cards have nothing to stage, and skipping them here avoids preparing their painter.
    if (!('segmentIndex' in frame)) return;
    const moment = frameAt(this.plan, frame.segmentIndex, frame.indexInPart);
    stageFrame(this.composition, moment, this.getSourceRect(moment));
  }

  private async compose(composition: Composition, moment: PlannedFrame, options: ComposeOptions): Promise<boolean> {
    const { scene } = this.job;
    const camera = findActiveCameraSegment(
      moment.sequenceTime,
      scene.cameraSegments,
      scene.cameraSettingsById,
      this.media.cameras,
    );
    // Both pictures are fetched at the same time. Without an active camera video, the bubble stays
    // undefined.
    const [{ picture: source, pictureId }, bubble] = await Promise.all([
      this.media.sources[moment.sourceIndex]!.getFrameAtTime(moment.mediaSourceTime),
      camera?.video
        .getFrameAtTime(camera.cameraTime)
        .then(({ picture }) => createFrameBubble(scene, moment, camera, picture)),
    ]);
    // The key includes the source's index, so that picture 5 of source 0 ("0:5") differs from
    // picture 5 of source 1 ("1:5").
    const pictures = {
      source,
      sourceRect: this.getSourceRect(moment),
      sourceKey: `${moment.sourceIndex}:${pictureId}`,
      bubble,
    };
    return composeFrame(composition, moment, pictures, options).isDrawn;
  }

  /**
   * Uses a composition of its own, so that neither the export's canvas nor its frame-to-frame
   * state changes. Gives null where no segment exists, as before the first one.
   */
  private async drawEdge(segmentIndex: number, side: 'first' | 'last'): Promise<CanvasImageSource | null> {
    const segment = this.plan.frameAlignedSegments[segmentIndex];
    if (!segment) return null;
    const edge = this.createComposition();
    await this.compose(edge, frameAt(this.plan, segmentIndex, side === 'first' ? 0 : segment.frameCount - 1), {
      isEdge: true,
    });
    return edge.context.canvas;
  }

  private async prepareCard(filler: FillerBlock): Promise<(indexInCard: number) => void> {
    const { fps, layoutScale, segments, fillersBySlot } = this.plan;
    // A card in slot 2 lies between segments 1 and 2, so it gets the last frame of 1 and the first
    // of 2.
    return createTitleCardPainter(this.composition.context, {
      filler,
      isFollowedByCard: filler !== fillersBySlot[filler.sequenceIndex]!.at(-1),
      fps,
      layoutScale,
      sequenceCount: segments.length,
      pictures: this.media.pictures,
      startFrameSource: await this.drawEdge(filler.sequenceIndex - 1, 'last'),
      endFrameSource: await this.drawEdge(filler.sequenceIndex, 'first'),
    });
  }
}
