/*
 * Works out, for each drawn frame, how far the camera bubble has moved and how opaque it is. Each
 * step compares the active clip with the one from the step before: the same clip with other
 * settings starts a move, another clip cancels it. Steps must therefore come in order, with a
 * clock that doesn't run backwards. The caller keeps drawing while isAnimating is set.
 */
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import { clamp } from '#render-model/base/numbers';
import {
  type CameraTransition,
  CORNER_MOVE_SECONDS,
  describeCameraMove,
} from '#render-model/frame/camera-bubble-layout';
import {
  type ActiveCameraSegment,
  getCameraSegmentOpacity,
  resolveCameraTransition,
} from '#render-model/frame/camera-bubble-track';
import { getCameraTransitionDefaultDuration } from '#render-model/frame/camera-bubble-transitions';
import { getCameraTrack } from '../playback/camera-sync';
import type { PreviewPosition } from '../playback/preview-position';
import type { PreviewInputs } from '../preview-inputs';

const CARD_FADE_MS = 220;

/**
 * A move stores its start and length instead of its progress, which each step derives from the
 * clock.
 */
interface Move extends Omit<CameraTransition, 'progress'> {
  startMs: number;
  durationMs: number;
}

interface BubbleState {
  transition: CameraTransition | null;
  opacity: number;
  /** Whether more frames are needed, even while the video is paused. */
  isAnimating: boolean;
}

function planMove(from: CameraSettings, to: CameraSettings, startMs: number): Move | null {
  const { isChanged, mode } = describeCameraMove(from, to);
  const seconds =
    to.animationDuration ??
    getCameraTransitionDefaultDuration({
      previousPositionMode: from.positionMode,
      nextPositionMode: to.positionMode,
      transitionStyle: to.positionTransitionStyle,
    });
  // A duration of 0 means no animation, also for corner moves, although their length is otherwise
  // fixed. The negated comparison rejects NaN, too.
  if (!isChanged || !(seconds > 0)) return null;
  const durationMs = 1000 * (mode === 'corner-to-corner' ? CORNER_MOVE_SECONDS : seconds);
  return { previousSettings: from, mode, startMs, durationMs };
}

/**
 * Moves and fades the camera's picture. The transition between two clips follows the video's time, as in an export.
 * Changes of the layout and fades for title cards run in real time.
 */
export class BubbleMotion {
  #last: ActiveCameraSegment<unknown> | null = null;
  #move: Move | null = null;
  /**
   * The infinitely early start makes the initial fade count as finished, so the first step returns
   * full opacity.
   */
  #fade = { from: 1, to: 1, startMs: -Infinity };

  step(
    { document, prefersReducedMotion }: PreviewInputs,
    { time, card }: PreviewPosition,
    clip: ActiveCameraSegment<unknown> | null,
    { isPlaying, nowMs }: { isPlaying: boolean; nowMs: number },
  ): BubbleState {
    // Runs before the check for a clip, so that the fade keeps time even while no camera is
    // visible.
    const cardOpacity = this.#stepFade(card ? 0 : 1, nowMs, prefersReducedMotion);
    const last = this.#last;
    this.#last = clip;
    // When the same clip goes on, a plan of null means unchanged settings, and the running move
    // continues. Another change replaces it and starts from the settings of the last step.
    if (!clip || last?.segment.id !== clip.segment.id || prefersReducedMotion) this.#move = null;
    else this.#move = planMove(last.settings, clip.settings, nowMs) ?? this.#move;
    if (!clip) return { transition: null, opacity: 0, isAnimating: false };

    const progress = this.#move ? (nowMs - this.#move.startMs) / this.#move.durationMs : 1;
    if (progress >= 1) this.#move = null;
    // While paused, a jump into another clip shows its layout at once. A running move takes
    // precedence over this transition.
    const betweenClips =
      isPlaying && !prefersReducedMotion ? resolveCameraTransition(time, clip, getCameraTrack(document)) : null;
    // The fade may have got a new target in this step. Opacity then still differs from it, which
    // requests the next frame.
    return {
      transition: this.#move ? { ...this.#move, progress } : betweenClips,
      opacity: cardOpacity * getCameraSegmentOpacity(clip.segment, time),
      isAnimating: this.#move !== null || cardOpacity !== this.#fade.to,
    };
  }

  #stepFade(target: number, nowMs: number, isInstant: boolean): number {
    const { from, to, startMs } = this.#fade;
    const share = clamp((nowMs - startMs) / CARD_FADE_MS, 0, 1);
    const opacity = isInstant ? target : share === 1 ? to : from + (to - from) * share;
    // A reversal starts from the opacity reached so far, not from an end. If the card goes away
    // after 110 ms, the bubble fades from 0.5 to 1 in a full 220 ms.
    if (target !== to) this.#fade = { from: opacity, to: target, startMs: nowMs };
    return opacity;
  }
}
