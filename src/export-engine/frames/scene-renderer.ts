import type { Rectangle } from '#contracts/base/geometry';
import type { SourceTime } from '#contracts/base/time-axes';
import type { ExportScene } from '#contracts/export/export-scene';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { ComposeOptions } from '#render-model/compose/compose-frame';
import { createFrameBubble } from '#render-model/compose/frame-bubble';
import type { FrameScene } from '#render-model/compose/frame-scene';
import { type Composition, createComposition, forgetLastFrame, stageFrame } from '#render-model/compose/stage-frame';
import { getSourceRect } from '#render-model/compose/video-layout';
import { type CameraTrack, findActiveCameraSegment } from '#render-model/frame/camera-bubble-track';
import { createTitleCardPainter } from '#render-model/title-cards/title-card-drawing';
import { frameAt, type PlannedFrame } from '../plan/frame-at';
import type { RenderPlan } from '../plan/render-plan';
import { type OutputFrame, walkOutput } from '../plan/walk-output';
import { createOpaqueContext, EncodedCanvas } from './encoded-canvas';
import { TimedComposer } from './timed-composer';

/** The part of a scene that a renderer draws. */
type RenderedScene = Omit<FrameScene, 'layoutScale' | 'images' | 'wallpaper'> &
  Pick<ExportScene, 'cameraSegments' | 'cameraSettingsById'>;

/** The pictures of a video, from a frame decoder or a media element. */
export interface VideoPictures {
  readonly videoWidth: number;
  readonly videoHeight: number;
  /**
   * Returns the picture of a time. It is only valid until the next request. Only identical pictures have the same
   * `pictureId`. Frames from the clip's end on were cut away and are never returned.
   */
  getFrameAtTime(time: SourceTime, clipEndTime: SourceTime): Promise<{ picture: CanvasImageSource; pictureId: number }>;
}

/** The loaded media of a scene. Media that failed to load are missing. */
export interface SceneMedia {
  sources: readonly VideoPictures[];
  /** Camera videos by the URL in their clip. */
  cameras: ReadonlyMap<string, VideoPictures>;
  /** Pictures of overlays and title cards, by their URL. */
  pictures: ReadonlyMap<string, CanvasImageSource>;
  wallpaper: CanvasImageSource | null;
}

interface SlotEdges {
  slot: number;
  startFrameSource: CanvasImageSource | null;
  endFrameSource: CanvasImageSource | null;
}

/** Draws an export's frames in ascending order. Skipped frames don't change the look of later ones. */
export class SceneRenderer {
  readonly composer = new TimedComposer();
  private readonly frameScene: FrameScene;
  private readonly cameraTrack: CameraTrack;
  private readonly composition: Composition;
  private readonly encoded: EncodedCanvas;
  private readonly frames: Generator<OutputFrame, void>;
  private position = 0;
  private edges: SlotEdges | null = null;
  private titleCard: { card: FillerBlock; paint: (indexInCard: number) => void } | null = null;

  constructor(
    private readonly scene: RenderedScene,
    private readonly plan: RenderPlan,
    private readonly media: SceneMedia,
    private readonly motionBlur: NonNullable<ComposeOptions['motionBlur']> = 'smear',
  ) {
    this.frameScene = {
      ...scene,
      layoutScale: plan.layoutScale,
      images: media.pictures,
      wallpaper: media.wallpaper,
    };
    const { cameraSegments, cameraSettingsById } = scene;
    this.cameraTrack = { cameraSegments, cameraSettingsById, videoSegments: plan.segments };
    const context = createOpaqueContext(plan.outputSize);
    this.composition = createComposition(context, this.frameScene);
    this.encoded = new EncodedCanvas(context.canvas, plan.canvasCrop);
    this.frames = walkOutput(plan);
  }

  /** The canvas to encode. */
  get canvas(): OffscreenCanvas {
    return this.encoded.canvas;
  }

  /** Draws a frame. Returns false if the canvas already showed this picture. */
  async draw(frameIndex: number): Promise<boolean> {
    while (this.position < frameIndex) this.skipFrame(this.takeFrame());
    const isChanged = await this.drawFrame(this.takeFrame());
    if (isChanged) this.encoded.update();
    return isChanged;
  }

  /** Describes a frame of a segment. Renderers with other instructions than the scene's override this. */
  protected describe(segmentIndex: number, frameInSegment: number): PlannedFrame {
    return frameAt(this.plan, segmentIndex, frameInSegment);
  }

  private async drawFrame(frame: OutputFrame): Promise<boolean> {
    if ('segmentIndex' in frame) {
      const moment = this.describe(frame.segmentIndex, frame.indexInPart);
      return this.compose(this.composition, moment, { motionBlur: this.motionBlur });
    }
    if (this.titleCard?.card !== frame.card)
      this.titleCard = { card: frame.card, paint: await this.prepareCard(frame.card) };
    const { paint } = this.titleCard;
    this.composer.draw(() => paint(frame.indexInPart));
    forgetLastFrame(this.composition);
    return true;
  }

  /** Returns the frame's video source, or the first one if the index is invalid. */
  private getSource({ sourceIndex }: PlannedFrame): VideoPictures {
    return this.media.sources[sourceIndex] ?? this.media.sources[0]!;
  }

  private getSourceRect(moment: PlannedFrame): Rectangle {
    const { videoWidth: width, videoHeight: height } = this.getSource(moment);
    return getSourceRect({ width, height }, this.scene.cropRegion);
  }

  private takeFrame(): OutputFrame {
    const { value } = this.frames.next();
    if (!value) throw new Error(`The export has no frame ${this.position}.`);
    this.position++;
    return value;
  }

  private skipFrame(frame: OutputFrame): void {
    if (!('segmentIndex' in frame)) return;
    const moment = this.describe(frame.segmentIndex, frame.indexInPart);
    stageFrame(this.composition, moment, this.getSourceRect(moment));
  }

  private async compose(composition: Composition, moment: PlannedFrame, options: ComposeOptions): Promise<boolean> {
    const { cameraTrack, media } = this;
    const camera = findActiveCameraSegment(moment.sequenceTime, cameraTrack, media.cameras);
    const [{ picture: source, pictureId }, bubble] = await Promise.all([
      this.getSource(moment).getFrameAtTime(moment.mediaSourceTime, moment.clipEndTime),
      camera?.video
        .getFrameAtTime(camera.cameraTime, camera.cameraEndTime)
        .then(({ picture }) => createFrameBubble(cameraTrack, moment, camera, picture)),
    ]);
    const pictures = {
      source,
      sourceRect: this.getSourceRect(moment),
      sourceKey: `${moment.sourceIndex}:${pictureId}`,
      bubble,
    };
    return this.composer.compose(composition, moment, pictures, options);
  }

  private async drawEdge(segmentIndex: number, side: 'first' | 'last'): Promise<CanvasImageSource | null> {
    const segment = this.plan.frameAlignedSegments[segmentIndex];
    if (!segment) return null;
    const edge = createComposition(createOpaqueContext(this.plan.outputSize), this.frameScene);
    await this.compose(edge, this.describe(segmentIndex, side === 'first' ? 0 : segment.frameCount - 1), {
      isEdge: true,
    });
    return edge.context.canvas;
  }

  /**
   * Draws the frames before and after a title card's place, which the cards fade from and to. The result is kept for
   * all cards of the place, because the decoders must seek for it.
   */
  private async drawEdges(slot: number): Promise<SlotEdges> {
    if (this.edges?.slot !== slot) {
      const startFrameSource = await this.drawEdge(slot - 1, 'last');
      this.edges = { slot, startFrameSource, endFrameSource: await this.drawEdge(slot, 'first') };
    }
    return this.edges;
  }

  private async prepareCard(filler: FillerBlock): Promise<(indexInCard: number) => void> {
    const { fps, layoutScale, segments, fillersBySlot } = this.plan;
    const { startFrameSource, endFrameSource } = await this.drawEdges(filler.sequenceIndex);
    return createTitleCardPainter(this.composition.context, {
      filler,
      isFollowedByCard: filler !== fillersBySlot[filler.sequenceIndex]!.at(-1),
      fps,
      layoutScale,
      sequenceCount: segments.length,
      pictures: this.media.pictures,
      startFrameSource,
      endFrameSource,
    });
  }
}
