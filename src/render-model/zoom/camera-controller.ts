/*
 * Moves a zoomed view towards a changing target with one spring each for horizontal centre,
 * vertical centre and zoom level. The caller keeps a state object and passes it to each step,
 * which reads position, speed and last recording time from it and writes the new ones back. A step
 * merges its options with the default tuning, then either puts the view on the target or advances
 * the springs. Elapsed time is the difference between the targets' recording times, not a clock,
 * so the motion is smooth only if steps follow playback order.
 */
import type { RecordingTime } from '#contracts/base/time-axes';
import { clamp, isFiniteNumber, lerp } from '../base/numbers';
import { analyticalSpringStep, type SpringConfig } from '../base/spring';
import { type CameraControllerTuning, DEFAULT_CAMERA_CONTROLLER_TUNING } from './camera-tuning';

const FRAME_SECONDS = 1 / 60;
const SAME_TIME_SECONDS = 0.0001;
const SHORTEST_STEP_SECONDS = 1 / 240;
const LONGEST_STEP_SECONDS = 0.05;

/** Position and speed of the zoomed view on one drawing surface. Each step changes the object in place. */
export interface CameraControllerState {
  /** Horizontal centre of the view in canvas pixels. */
  centerX: number;
  centerY: number;
  zoom: number;
  /** Horizontal speed of the view in canvas pixels per second. */
  velocityX: number;
  velocityY: number;
  velocityZoom: number;
  /**
   * Recording time of the last step's target, from which the next step measures elapsed time. It
   * is null before the first step.
   */
  lastSourceTime: RecordingTime | null;
  initialized: boolean;
}

interface CameraTarget {
  centerX: number;
  centerY: number;
  zoom: number;
  sourceTime: RecordingTime;
}

interface CameraStepResult {
  centerX: number;
  centerY: number;
  zoom: number;
  snapped: boolean;
}

interface CameraSpringTuning {
  stiffnessMultiplier?: number;
  dampingMultiplier?: number;
  massMultiplier?: number;
}

export interface CameraStepOptions extends Partial<CameraControllerTuning> {
  snap?: boolean;
  /**
   * A finite number replaces the pan and zoom stiffness and damping given in the same options.
   * Without one, a step ignores `springTuning`.
   */
  smoothingFactor?: number | null;
  springTuning?: CameraSpringTuning;
}

export const createCameraControllerState = (): CameraControllerState => ({
  centerX: 0,
  centerY: 0,
  zoom: 1,
  velocityX: 0,
  velocityY: 0,
  velocityZoom: 0,
  lastSourceTime: null,
  initialized: false,
});

/** Stops the zoomed view at a target, or where it is. */
const resetCameraControllerState = (state: CameraControllerState, target?: CameraTarget): CameraTarget => {
  const reached = target ?? {
    centerX: state.centerX,
    centerY: state.centerY,
    zoom: state.zoom,
    sourceTime: state.lastSourceTime ?? 0,
  };
  state.centerX = reached.centerX;
  state.centerY = reached.centerY;
  state.zoom = reached.zoom;
  // Leftover speed would carry the view off the target in the next step.
  state.velocityX = 0;
  state.velocityY = 0;
  state.velocityZoom = 0;
  state.lastSourceTime = reached.sourceTime;
  state.initialized = true;
  return reached;
};

/** Returns the spring that moves the zoomed view, for a smoothing factor: 0 follows at once, 2 very slowly. */
export const getCameraSpringConfig = (smoothingFactor: number, springTuning: CameraSpringTuning = {}): SpringConfig => {
  const multiplier = (value: number | undefined) => (value === undefined ? 1 : clamp(value, 0.25, 3));
  const spring = (stiffness: number, damping: number, mass: number): SpringConfig => ({
    stiffness: stiffness * multiplier(springTuning.stiffnessMultiplier),
    damping: damping * multiplier(springTuning.dampingMultiplier),
    mass: mass * multiplier(springTuning.massMultiplier),
  });
  // The negated test catches NaN as well as zero and negative factors.
  if (!(smoothingFactor > 0)) return spring(1000, 100, 1);
  // Both ranges give stiffness 340, damping 58 and mass 1.35 at 0.5, so the spring does not change
  // abruptly there. A factor of 0.25 lies halfway through the first range and gives 550, 46 and
  // 1.1 before the multipliers.
  if (smoothingFactor <= 0.5) {
    const share = smoothingFactor / 0.5;
    return spring(lerp(760, 340, share), lerp(34, 58, share), lerp(0.85, 1.35, share));
  }
  const share = (smoothingFactor - 0.5) / 1.5;
  return spring(lerp(340, 160, share), lerp(58, 80, share), lerp(1.35, 1.8, share));
};

const resolveTuning = ({ smoothingFactor, springTuning, ...tuning }: CameraStepOptions): CameraControllerTuning => {
  const resolved = { ...DEFAULT_CAMERA_CONTROLLER_TUNING, ...tuning };
  if (!isFiniteNumber(smoothingFactor)) return resolved;
  const { stiffness, damping } = getCameraSpringConfig(smoothingFactor, springTuning);
  return {
    ...resolved,
    panStiffness: stiffness,
    panDamping: damping,
    zoomStiffness: 1.15 * stiffness,
    zoomDamping: damping,
  };
};

/**
 * Moves the zoomed view towards its target by the recording time since the last step. After a jump or a step back in
 * time, the view jumps to the target.
 */
export const stepCameraController = (
  state: CameraControllerState,
  target: CameraTarget,
  options: CameraStepOptions = {},
): CameraStepResult => {
  const tuning = resolveTuning(options);
  const delta = state.lastSourceTime === null ? FRAME_SECONDS : target.sourceTime - state.lastSourceTime;
  // With the default limit of 0.1, going from 2 s to 2.05 s is continuous, while going to 2.5 s or
  // back to 1.9 s is not. A NaN delta fails too, so it never reaches the springs.
  const isContinuous = delta >= -SAME_TIME_SECONDS && delta <= tuning.maxSourceDeltaSeconds && isFiniteNumber(delta);
  if (options.snap || !state.initialized || !isContinuous) {
    const { centerX, centerY, zoom } = resetCameraControllerState(state, target);
    return { centerX, centerY, zoom, snapped: true };
  }

  // A repeated time counts as one frame, so the view still approaches its target while recording
  // time stands still. A delta of 0.08 s passes the default limit but advances the springs by only
  // 0.05 s.
  const dtSeconds = clamp(
    delta > SAME_TIME_SECONDS ? delta : FRAME_SECONDS,
    SHORTEST_STEP_SECONDS,
    LONGEST_STEP_SECONDS,
  );
  const pan: SpringConfig = { stiffness: tuning.panStiffness, damping: tuning.panDamping, mass: 1 };
  const zoom: SpringConfig = { stiffness: tuning.zoomStiffness, damping: tuning.zoomDamping, mass: 1 };
  const step = (
    position: number,
    velocity: number,
    goal: number,
    spring: SpringConfig,
    [distance, speed]: readonly [number, number],
    lowest = Number.NEGATIVE_INFINITY,
  ): [position: number, velocity: number] => {
    const next = analyticalSpringStep(position, velocity, goal, spring, dtSeconds);
    const reached = Math.max(lowest, next.pos);
    // Both limits must hold, because a view that crosses the goal at speed is close to it but not
    // at rest. Settling returns the exact goal, which ends the spring's long tail of tiny
    // movements.
    const settles = Math.abs(reached - goal) <= distance && Math.abs(next.vel) <= speed;
    return settles ? [goal, 0] : [reached, next.vel];
  };
  const panRest = [tuning.translationDeadzonePx, tuning.translationVelocityDeadzonePxPerSecond] as const;
  const zoomRest = [tuning.zoomDeadzone, tuning.zoomVelocityDeadzonePerSecond] as const;
  [state.centerX, state.velocityX] = step(state.centerX, state.velocityX, target.centerX, pan, panRest);
  [state.centerY, state.velocityY] = step(state.centerY, state.velocityY, target.centerY, pan, panRest);
  // The lower limit of 1 stops an overshooting spring from showing more than the whole canvas.
  [state.zoom, state.velocityZoom] = step(state.zoom, state.velocityZoom, target.zoom, zoom, zoomRest, 1);
  state.lastSourceTime = target.sourceTime;
  return { centerX: state.centerX, centerY: state.centerY, zoom: state.zoom, snapped: false };
};
