/*
 * Turns the project's state at a playhead position into pixels on the preview canvas. A call to
 * `drawPreviewFrame` measures the composition, fits the canvas to it, stages the frame and
 * publishes the resulting rectangles to the stage store, and only then decides by comparison
 * whether anything has to be painted. Painting goes from the bottom up: video, title card, motion
 * blur, cursor, camera bubble, subtitles. The last view, cursor position and compared values are
 * kept between calls, because both motion blur and that comparison depend on them.
 */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import { rememberFor } from '#render-model/base/remember';
import { placeInside } from '#render-model/base/rounded-rectangle';
import { describeFrame } from '#render-model/compose/describe-frame';
import type { FrameMoment, FrameScene } from '#render-model/compose/frame-scene';
import { type StagedFrame, stageFrame } from '#render-model/compose/stage-frame';
import { aimZoomCamera, computeExportVideoLayout, getSourceRect } from '#render-model/compose/video-layout';
import { drawCameraBubble } from '#render-model/frame/camera-bubble-drawing';
import { computeCameraOverlayPlacement } from '#render-model/frame/camera-bubble-layout';
import { FULL_CROP_REGION, getCanvasReferenceDimensions } from '#render-model/frame/canvas-crop';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { FrameBackdrop } from '#render-model/frame/frame-backdrop';
import { drawFramedVideo } from '#render-model/frame/framed-video';
import type { MotionBlurSnapshot } from '#render-model/motion/motion-blur';
import { renderAnnotations } from '#render-model/overlays/annotation-render';
import { projectBlurOverlayRect } from '#render-model/overlays/overlay-projection';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { drawSubtitlesAtTime } from '#render-model/text/subtitle-render';
import { drawWallpaperBackground } from '#render-model/wallpaper/wallpaper-background';
import { createCameraControllerState } from '#render-model/zoom/camera-controller';
import { isSameList } from '../../document/pieces';
import { findCameraClip } from '../playback/camera-sync';
import { findPictureTime, type PreviewPosition } from '../playback/preview-position';
import type { PreviewInputs } from '../preview-inputs';
import type { StageStore } from '../stage-state';
import { computePreviewBackingSize } from './backing-size';
import { BubbleMotion } from './bubble-motion';
import { HeldPicture } from './held-picture';
import { findPictureFit, type PictureFit } from './picture-fit';
import { createBackgroundSource } from './preview-background';
import { describePreviewMoment, describeScene } from './preview-moment';
import { drawCursorWithTrail, drawMotionBlur } from './preview-motion-blur';
import { drawTitleCard, getCursorOpacityOnCard, getFillerTransitionState } from './preview-title-card';

/** A longer step between two frames is a jump, which gets no motion blur. */
const LONGEST_STEP_SECONDS = 0.08;

/** Returns the earlier value if both are equal, so that subscribers don't render again. */
const reuseIfEqual = <Value>(before: Value, after: Value): Value =>
  JSON.stringify(before) === JSON.stringify(after) ? before : after;

/**
 * Inputs that aren't compared to decide whether a frame must be drawn again, because edits elsewhere in the video
 * change them, too.
 */
const STAGED_KEYS: readonly string[] = [
  ...['document', 'maps', 'cursorData', 'subtitleCaptions'],
  ...['videoSegments', 'segmentTrimBaselines', 'removedVideoAudioSegmentIds'],
];

/**
 * Lists the values of the document's fields and of the inputs; where both have a field of the same
 * name, the one of the inputs counts. The document object itself is left out, since a new object
 * would count as a change even if its compared fields had stayed the same.
 */
const getComparedInputs = rememberFor((inputs: PreviewInputs): unknown[] =>
  Object.entries({ ...inputs.document, ...inputs }).flatMap(([key, value]) =>
    STAGED_KEYS.includes(key) ? [] : [value],
  ),
);

/** Draws the frames of the preview on its canvas, with the same functions as an export. */
export class PreviewCompositor {
  /**
   * Its `revision` is among the compared values, so a new picture leads to a new drawing even if
   * the position is unchanged.
   */
  readonly screen: HeldPicture;
  readonly camera: HeldPicture;
  /** Available space for the canvas, in CSS pixels. */
  room: Size = { width: 0, height: 0 };
  /** Whether everything in the last frame had been loaded. */
  isFullyLoaded = false;
  readonly #context: CanvasRenderingContext2D;
  readonly #backdrop = new FrameBackdrop();
  /**
   * Handed to every staging, so that the camera's state outlasts a single frame.
   */
  readonly #zoomCamera = createCameraControllerState();
  readonly #bubble = new BubbleMotion();
  readonly #getBackground: ReturnType<typeof createBackgroundSource>;
  /**
   * Set by `redraw` to get past the comparison in `drawPreviewFrame`, which has no entry for some
   * of the things that load late, such as the pictures of a title card.
   */
  #isOutdated = false;
  /** Blurs over the picture with this revision. They are kept because an edit can delete their clip. */
  #cover: { revision: number; blurs: readonly BlurOverlay[] } = { revision: 0, blurs: [] };
  /**
   * What the next frame is compared with. It is null before the first frame and after one that
   * couldn't be staged, and the frame that follows then gets neither motion blur nor a cursor
   * trail.
   */
  #last: { view: MotionBlurSnapshot; cursor: Point | null; drawnInputs: readonly unknown[] } | null = null;

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly stage: StageStore,
    private readonly requestFrame: () => void,
    onConverted: () => void,
  ) {
    this.screen = new HeldPicture(onConverted);
    this.camera = new HeldPicture(onConverted);
    // Without an alpha channel, the canvas is opaque, so the page never shows through it.
    this.#context = canvas.getContext('2d', { alpha: false })!;
    // Field initializers run before this body, so `redraw` exists already.
    this.#getBackground = createBackgroundSource(this.redraw);
  }

  get isConverting(): boolean {
    return this.screen.isConverting || this.camera.isConverting;
  }

  /** Requests a new frame after something has loaded that the last one lacked. */
  readonly redraw = (): void => {
    // Has to be set before the request, in case the frame is drawn at once.
    this.#isOutdated = true;
    this.requestFrame();
  };

  /**
   * Draws a frame and returns whether it did: not without a picture, and not if the canvas shows this frame already.
   * @param isPictureLate whether the picture at this position hasn't arrived, so that an earlier one is still shown.
   */
  drawPreviewFrame(
    inputs: PreviewInputs,
    position: PreviewPosition,
    isPlaying: boolean,
    isPictureLate = false,
  ): boolean {
    // Returns before the flag below is cleared, so that a requested redraw is still due when the
    // first picture arrives.
    if (this.screen.url === null) return false;
    const isOutdated = this.#isOutdated;
    // Cleared before anything below starts to load, so that a call of `redraw` during this frame
    // still counts for the next one.
    this.#isOutdated = false;
    const context = this.#context;
    const { document, maps } = inputs;
    const { card, time } = position;
    const { size, sourceRect } = this.#measure(inputs, this.screen.source);
    // Must come before any drawing, because it can resize the canvas and sets the transform that
    // lets everything below draw in the composition's units.
    const toStage = this.#fitCanvas(inputs, size);

    const { isPending, ...background } = this.#getBackground(document.settings, size);
    const scene = describeScene(inputs, position, { isPlaying, background, onImageLoaded: this.redraw });
    // Replaced before staging and describing, so that the added blurs are both drawn and compared.
    scene.blurOverlays = this.#coverPicture(inputs, scene.blurOverlays ?? [], time, isPictureLate);
    this.isFullyLoaded = !isPending;
    const moment = describePreviewMoment(inputs, position, isPlaying);
    const composition = { context, scene, backdrop: this.#backdrop, camera: this.#zoomCamera };
    // The last view is left out here. It goes to `drawMotionBlur` directly, once the step from the
    // last frame has turned out to be short enough.
    const staged = stageFrame({ ...composition, lastView: null, shown: null }, moment, sourceRect, size);
    // Without a layout for the video, only the wallpaper is drawn. Forgetting the last frame makes
    // sure that the next one is painted and not blended with an older view.
    if (!staged) {
      drawWallpaperBackground(context, scene.settings.background, size, scene.wallpaper);
      this.#last = null;
      return true;
    }

    const segmentCount = maps.sortedSegments.length;
    const transition = card && getFillerTransitionState(card, segmentCount, size.width);
    const { geometry, frame, typedLayerId, frozenOffsetSeconds } = this.stage.getState();
    // Published before the comparison below, so that the layers above the canvas get the new time
    // and rectangles even if nothing is painted. The rectangles are converted from the
    // composition's units to CSS pixels.
    this.stage.update({
      geometry: reuseIfEqual(geometry, {
        ...toStage.size,
        logicalSize: size,
        canvas: toStage.place(staged.canvas),
        video: toStage.place(staged.video),
      }),
      frame: reuseIfEqual(frame, toStage.place(projectBlurOverlayRect({ ...staged.video, camera: staged.camera }))),
      time,
      card,
      cardShift: transition?.translateX ?? 0,
    });

    const clip = findCameraClip(document, time);
    // Has to advance before the comparison, since its opacity and transition are among the
    // compared values. While it is animating, it keeps requesting frames, even when playback is
    // paused.
    const bubble = this.#bubble.step(inputs, position, clip, { isPlaying, nowMs: performance.now() });
    if (bubble.isAnimating) this.requestFrame();

    const last = this.#last;
    // While paused, only the caption at the playhead is compared, and the described scene has no
    // captions. An edit to another caption therefore paints nothing, and the time itself counts
    // only while a caption is shown.
    const caption = isPlaying ? null : scene.subtitleCaptions?.find((each) => isActiveAt(each, time));
    const described = isPlaying ? scene : { ...scene, subtitleCaptions: [] };
    const description = card ? null : describeFrame(described, moment, staged, sourceRect);
    // The description must stay the first entry, because the next frame reads it as
    // `drawnInputs[0]`.
    const drawnInputs = [
      description ?? Number.NaN,
      // During playback, the previous frame counts, too, because its traces are visible as motion blur. Once everything
      // rests, the frame is drawn again without them.
      isPlaying && last?.drawnInputs[0],
      ...[isPlaying, caption, caption && time, this.room, scene.wallpaper, scene.images.size, this.screen.revision],
      ...[clip && this.camera.revision, clip && moment.zoomState.cameraOverlayBlend, bubble.opacity, bubble.transition],
      ...getComparedInputs(inputs),
    ];
    if (!isOutdated && isSameList(drawnInputs, last?.drawnInputs)) {
      // Moves the view forward although nothing was painted, so that the next step is measured
      // from this frame. Otherwise, at 60 frames per second, the frame after four unpainted ones
      // would be 5/60 = 0.083 seconds away and pass for a jump.
      last!.view = staged.view;
      return false;
    }
    // Without a last frame, the step is -1, which fails the check below just as a step backwards
    // does. A step of 1/30 = 0.033 seconds passes, and a seek by half a second doesn't.
    const step = last ? staged.view.time - last.view.time : -1;
    const follows = isPlaying && !card && !inputs.prefersReducedMotion && step >= 0 && step <= LONGEST_STEP_SECONDS;
    const previous = follows ? last : null;

    // A card that is opaque and not shifted hides the whole video, so drawing it would be wasted.
    // Without a card, `transition` is null and the video is drawn.
    const isCovered = transition?.opacity === 1 && transition.translateX === 0;
    if (!isCovered) this.#drawVideo(scene, moment, staged, sourceRect);
    // `#drawVideo` leaves behind the quality that suits the video's scale, so it is set again for
    // what follows.
    context.imageSmoothingQuality = 'high';
    if (card && transition) {
      // A frozen offset replaces the card's own for its layers only. The transition above still
      // follows the playhead.
      const offsetSeconds = frozenOffsetSeconds ?? card.offsetSeconds;
      drawTitleCard(context, { ...card, offsetSeconds }, transition, {
        canvas: size,
        typedLayerId,
        onPictureLoaded: this.redraw,
      });
    }
    // Copies what the canvas shows by now. The cursor, camera bubble and subtitles must come
    // later, or they would be smeared, too.
    if (previous) drawMotionBlur(context, scene, { ...staged, previousView: previous.view }, time);
    const cursor = drawCursorWithTrail(context, scene, staged, {
      previous: previous?.cursor ?? null,
      opacity: card ? getCursorOpacityOnCard(card, segmentCount) : 1,
    });
    // The held camera picture can still belong to another clip. The bubble is left out until the
    // URLs match.
    if (clip && this.camera.url === clip.segment.videoUrl) {
      const { settings } = clip;
      const blend = moment.zoomState.cameraOverlayBlend;
      const placement = computeCameraOverlayPlacement({
        settings,
        canvas: size,
        video: staged.video,
        blend,
        ...bubble,
      });
      drawCameraBubble(context, this.camera.source, placement, settings.mirrored);
    }
    const { subtitleCaptions = [], subtitlePreset: preset } = scene;
    drawSubtitlesAtTime(context, subtitleCaptions, time, { canvas: size, preset });
    // The cursor's position is the start of the next frame's trail. It is null if no cursor was
    // drawn, which means no trail.
    this.#last = { view: staged.view, cursor, drawnInputs };
    return true;
  }

  /** Returns how a picture of this size will be drawn when the playhead rests at a position. */
  findFit(inputs: PreviewInputs, position: PreviewPosition, picture: Size): PictureFit | null {
    // Measures with the given picture instead of the held one, so that the fit can be found before
    // that picture is on screen.
    const { size, sourceRect } = this.#measure(inputs, picture);
    const { padding, borderRadius, zoomState } = describePreviewMoment(inputs, position, false);
    const video = computeExportVideoLayout(sourceRect, size, inputs.document.settings.video, padding);
    if (!video) return null;
    // Aims the camera directly, without the state in `#zoomCamera`, so that asking for a fit
    // doesn't disturb the frames being drawn. A negative radius counts as 0.
    const camera = aimZoomCamera(zoomState, size, video, { borderRadius: Math.max(0, borderRadius) });
    return findPictureFit(this.#context, { canvas: size, camera, video }, sourceRect);
  }

  /** Adds the blurs of a late picture, which would otherwise show what they hide. */
  #coverPicture(inputs: PreviewInputs, blurs: readonly BlurOverlay[], time: VideoTime, isLate: boolean) {
    const { url, timestamp, revision } = this.screen;
    // The blurs are collected anew for each picture that is on time, and once for each revision of
    // a late one. While the same late picture stays, the collected blurs stay with it, even if an
    // edit removes them from the document.
    if (!isLate || revision !== this.#cover.revision) {
      // The timestamp is in microseconds, so 2,500,000 becomes 2.5 seconds. The result is null if
      // the picture no longer has a place in the video.
      const pictureTime = isLate ? findPictureTime(inputs, url, timestamp / 1e6) : time;
      // Keeps the blurs for another picture of a deleted clip.
      const own = pictureTime === null ? this.#cover.blurs : blurs.filter((blur) => isActiveAt(blur, pictureTime));
      this.#cover = { revision, blurs: own };
    }
    if (!isLate) return blurs;
    // The late picture belongs to another time than the frame, at which its blurs may not be
    // active. They are therefore moved to the frame's time, without an animation that could leave
    // them half transparent.
    const now = { startTime: time, endTime: time, animationStyle: 'none' } as const;
    return [...blurs, ...this.#cover.blurs.map((blur) => ({ ...blur, ...now }))];
  }

  /** Returns the size of the composition and the visible part of the video's pictures. */
  #measure(
    { document, cropTarget, referenceSize }: PreviewInputs,
    source: Size,
  ): { size: Size; sourceRect: Rectangle } {
    // While the video is being cropped, the whole picture is needed, so the current crop is
    // ignored for both results.
    const crop = cropTarget === 'screenshot' ? null : document.cropRegion;
    // A given reference size takes precedence over the picture's, which keeps the composition's
    // size independent of the resolution of the picture at hand.
    const reference = applyCropToCanvasReferenceDimensions(referenceSize ?? source, crop);
    return {
      size: getCanvasReferenceDimensions(document.settings.video, reference),
      sourceRect: getSourceRect(source, crop),
    };
  }

  #drawVideo(scene: FrameScene, moment: FrameMoment, staged: StagedFrame, sourceRect: Rectangle): void {
    const context = this.#context;
    const { video } = staged;
    // The fit tells at which size the picture lands on the canvas. Without one, the video is drawn
    // from the full picture at low quality.
    const fit = findPictureFit(context, staged, sourceRect);
    const scaled = fit && this.screen.getScaled(fit);
    context.imageSmoothingQuality = fit?.quality ?? 'low';
    drawFramedVideo(context, this.#backdrop, {
      ...scene,
      ...staged,
      frame: video,
      source: this.screen.source,
      sourceRect,
      scaled: scaled && { picture: scaled, ...fit.pixels },
      time: moment.timeMs / 1000,
      // Runs inside the drawing of the framed video, on the context passed to it, so that
      // annotations become part of the video's picture.
      drawOnVideo: (on) =>
        renderAnnotations(on, scene.annotationData, moment.effectTimeMs, video, { cropRegion: scene.cropRegion }),
    });
  }

  /** Resizes the canvas for the visible part of the composition, and scales its context to the composition's units. */
  #fitCanvas({ document, cropTarget, resolutionMode }: PreviewInputs, size: Size) {
    const { canvas } = this;
    // The canvas crop applies only while nothing is being cropped. Otherwise the whole composition
    // is shown.
    const shown = placeInside({ x: 0, y: 0, ...size }, (!cropTarget && document.canvasCropRegion) || FULL_CROP_REGION);
    const backing = computePreviewBackingSize(shown, this.room, resolutionMode, devicePixelRatio);
    // Assigning a canvas's width or height erases it, even if the number is the same. Setting them
    // only on a change keeps the pixels of a frame that turns out not to need painting.
    if (canvas.width !== backing.backingWidth) canvas.width = backing.backingWidth;
    if (canvas.height !== backing.backingHeight) canvas.height = backing.backingHeight;
    canvas.style.width = `${backing.cssWidth}px`;
    canvas.style.height = `${backing.cssHeight}px`;
    const [scaleX, scaleY] = [canvas.width / shown.width, canvas.height / shown.height];
    // Set on each call, because resizing resets the transform. If the visible part starts at x =
    // 480 and is 960 wide on a canvas of 1440 pixels, the scale is 1.5 and the shift -720, so that
    // x = 480 lands on pixel 0.
    this.#context.setTransform(scaleX, 0, 0, scaleY, -shown.x * scaleX, -shown.y * scaleY);
    // Separate from the scale above, since the canvas can have more or fewer pixels than its CSS
    // size. With the same part shown 720 CSS pixels wide, the factor is 0.75, and `place` turns x
    // = 960 into (960 - 480) * 0.75 = 360.
    const [cssX, cssY] = [backing.cssWidth / shown.width, backing.cssHeight / shown.height];
    return {
      size: { width: backing.cssWidth, height: backing.cssHeight },
      place: ({ x, y, width, height }: Rectangle): Rectangle => ({
        x: (x - shown.x) * cssX,
        y: (y - shown.y) * cssY,
        width: width * cssX,
        height: height * cssY,
      }),
    };
  }
}
