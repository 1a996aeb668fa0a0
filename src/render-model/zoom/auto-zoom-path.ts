import type { CropRegion, Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import { clamp, lerp } from '../base/numbers';
import { analyticalSpringStep } from '../base/spring';
import { distanceBetween, lengthOf, mix } from '../base/vectors';
import {
  type CursorPath,
  CursorPathReader,
  findCutBetween,
  findLastAtOrBefore,
  getCursorPath,
} from '../cursor/cursor-track';
import { aimCamera, type CameraAim } from './auto-zoom-aim';
import { ClickSchedule, type Span } from './auto-zoom-clicks';
import { IntentReader } from './auto-zoom-intent';
import { ZoomedView } from './auto-zoom-view';

const STEP_MS = 8;
/** Time for which the path continues after the zoom, so that the zoomed view can come to rest. */
const AFTER_WINDOW_MS = 300;
const LAUNCH_HOLD_MS = 680;
const FRESH_CLICK_MS = 400;
/** Time for which the zoomed view stays still after a click, unless there is a reason to move. */
const QUIET_AFTER_CLICK_MS = 1100;
const SLOWEST_GOAL_RATE = 1 - Math.exp(-0.08);
const CATCH_UP_RATE = 1 - Math.exp(-0.025);

export interface FollowRequest {
  /** The smoothed cursor track, as the viewer sees it. The zoomed view follows it. */
  pathData: CursorData;
  /** The cursor track before smoothing, in which clicks and starting movements are clearer. */
  rawData: CursorData;
  zoomLevel: number;
  window: Span;
  /** The recording's crop. Positions of the zoomed view are in fractions of it. */
  crop: CropRegion | null;
}

/** The target of the zoomed view, and the candidate that may replace it. */
class Anchor {
  private settledAt: RecordingTimeMs;
  private candidate: Point;
  private candidateSince: RecordingTimeMs;

  constructor(
    public position: Point,
    time: RecordingTimeMs,
  ) {
    this.settledAt = time;
    this.candidate = position;
    this.candidateSince = time;
  }

  settle(position: Point, time: RecordingTimeMs): void {
    this.position = position;
    this.settledAt = time;
    this.candidate = position;
    this.candidateSince = time;
  }

  updateTarget(aim: CameraAim, time: RecordingTimeMs, tolerance: number, keepsStill: (way: number) => boolean): void {
    const { target, urgency, edge, pull, isLocked } = aim;
    if (Math.abs(target.x - this.candidate.x) > tolerance || Math.abs(target.y - this.candidate.y) > tolerance) {
      this.candidate = target;
      this.candidateSince = time;
    }
    const way = distanceBetween(target, this.position);
    if (keepsStill(way)) return;
    const shortestWay = lerp(0.045 - 0.021 * urgency, 0.01, edge);
    const shortestStayMs = 260 * (1 - urgency) * (1 - 0.85 * edge) * (1 - 0.7 * pull);
    const dwellMs = 96 * (1 - edge) * (1 - urgency);
    const hasWaited = time - this.settledAt >= shortestStayMs && time - this.candidateSince >= dwellMs;
    if (isLocked || (way >= shortestWay && hasWaited)) this.settle(target, time);
  }
}

/** How fast the cursor is, and how certain the start of a long movement is. Both from 0 to 1. */
interface MoveStrength {
  burst: number;
  launch: number;
}

/** The zoomed view, which moves on a spring towards its target and stays near the cursor. */
class FollowCamera {
  private velocity: Point = { x: 0, y: 0 };
  private goal: Point;
  private readonly maxCursorDistance: number;

  constructor(
    private readonly view: ZoomedView,
    public position: Point,
  ) {
    this.goal = position;
    this.maxCursorDistance = Math.max(0.97 * view.half, 0.05);
  }

  jump(position: Point): void {
    this.position = position;
    this.goal = position;
    this.velocity = { x: 0, y: 0 };
  }

  move(anchor: Point, cursor: Point, { pull, isLocked }: CameraAim, { burst, launch }: MoveStrength): void {
    const freeLaunch = launch * (1 - pull);
    const calmSeconds = lerp(0.1 - 0.045 * burst, isLocked ? 0.022 : 0.038, pull);
    const goalRate = 1 - Math.exp(-STEP_MS / 1000 / lerp(calmSeconds, 0.03, freeLaunch));
    this.goal = mix(this.goal, anchor, Math.max(SLOWEST_GOAL_RATE, goalRate));

    const stiffness = lerp(lerp(46 + 16 * burst, isLocked ? 132 : 92, pull), 118, freeLaunch);
    const damping = lerp(lerp(13.5 + 2.25 * burst, isLocked ? 23 : 19.25, pull), 21.8, freeLaunch);
    const spring = { stiffness, damping, mass: 1 };
    const x = analyticalSpringStep(this.position.x, this.velocity.x, this.goal.x, spring, STEP_MS / 1000);
    const y = analyticalSpringStep(this.position.y, this.velocity.y, this.goal.y, spring, STEP_MS / 1000);
    this.velocity = { x: x.vel, y: y.vel };
    this.position = { x: x.pos, y: y.pos };

    if (launch > 0) {
      const reach = 0.95 * this.view.half;
      this.position = {
        x: clamp(this.position.x, cursor.x - reach, cursor.x + reach),
        y: clamp(this.position.y, cursor.y - reach, cursor.y + reach),
      };
    }
    if (distanceBetween(this.position, this.goal) < 0.00055 && lengthOf(this.velocity) < 0.0035) this.jump(this.goal);
    this.limitDistanceToCursor(cursor, 'x');
    this.limitDistanceToCursor(cursor, 'y');
    this.position = this.view.bound(this.position);
  }

  private limitDistanceToCursor(cursor: Point, axis: 'x' | 'y'): void {
    const offset = cursor[axis] - this.position[axis];
    if (Math.abs(offset) <= this.maxCursorDistance) return;
    const end = cursor[axis] - Math.sign(offset) * this.maxCursorDistance;
    this.position = { ...this.position, [axis]: lerp(this.position[axis], end, CATCH_UP_RATE) };
    this.velocity = { ...this.velocity, [axis]: 0.72 * this.velocity[axis] };
  }
}

/** Simulates the movement of the zoomed view through one zoom, step by step. */
class FollowSimulation {
  private readonly path: CursorPath;
  private readonly cursor: CursorPathReader;
  private readonly intent: IntentReader;
  private readonly clicks: ClickSchedule;
  private readonly view: ZoomedView;
  private readonly anchor: Anchor;
  private readonly camera: FollowCamera;
  private readonly quietAfterClickMs: number;
  private launchUntil: RecordingTimeMs;
  private heldLaunch = 0;
  private previousTime: RecordingTimeMs;

  constructor(
    { pathData, rawData, zoomLevel, crop }: FollowRequest,
    private readonly window: Span,
  ) {
    this.path = getCursorPath(pathData);
    this.cursor = new CursorPathReader(this.path, crop);
    this.intent = new IntentReader(this.path, getCursorPath(rawData), crop);
    this.clicks = new ClickSchedule(rawData, window, crop);
    this.view = new ZoomedView(zoomLevel);
    const start = this.view.bound(this.cursor.read(window.start));
    this.anchor = new Anchor(start, window.start);
    this.camera = new FollowCamera(this.view, start);
    this.quietAfterClickMs = QUIET_AFTER_CLICK_MS * clamp(1 + (zoomLevel - 2) * 0.35, 1, 1.45);
    this.launchUntil = window.start;
    this.previousTime = window.start - STEP_MS;
  }

  step(time: RecordingTimeMs): Point {
    this.landAfterJump(time);
    this.previousTime = time;
    const { view, clicks, anchor, camera } = this;
    const cursor = this.cursor.read(time);
    const moment = clamp(time, this.window.start, this.window.end);
    const { span, reach } = this.getSurroundings(moment);
    const launch = this.holdLaunch(this.intent.readLaunch(moment, reach), time);
    const sinceClickMs = clicks.elapsedSinceClick(moment, span);
    const intent = this.intent.read(cursor, moment, reach);
    // Whether the user has just clicked and is waiting for the effect, without moving the cursor.
    const isWaiting = intent.isResting && sinceClickMs <= FRESH_CLICK_MS;
    intent.activity = isWaiting ? 0 : Math.max(intent.activity, launch);
    intent.burst = isWaiting ? 0 : Math.max(intent.burst, launch);
    const aim = aimCamera({ view, clicks, span, time: moment, cursor, intent, launch, anchor: anchor.position });

    const isQuiet =
      sinceClickMs <= this.quietAfterClickMs &&
      aim.pull <= 0.12 &&
      aim.edge <= 0 &&
      view.contains(cursor, anchor.position);
    anchor.updateTarget(aim, time, view.targetTolerance, (way) => isQuiet && way <= 0.07);
    camera.move(anchor.position, cursor, aim, { burst: intent.burst, launch });
    return camera.position;
  }

  private landAfterJump(time: RecordingTimeMs): void {
    const jump = findCutBetween(this.path.cuts, this.previousTime, time);
    if (jump === undefined) return;
    const landing = this.view.bound(this.cursor.read(jump));
    this.camera.jump(landing);
    this.anchor.settle(landing, time);
    this.launchUntil = time;
    this.heldLaunch = 0;
  }

  /**
   * Returns the range between two jumps of the cursor track around a time, and the range of times that may affect the
   * zoomed view.
   */
  private getSurroundings(moment: RecordingTimeMs): { span: Span; reach: Span } {
    const { cuts } = this.path;
    const { start, end } = this.window;
    const last = findLastAtOrBefore(cuts, moment);
    const nextCut = cuts[last + 1];
    return {
      span: { start: Math.max(cuts[last] ?? 0, start), end: Math.min(nextCut ?? end, end) },
      reach: { start, end: nextCut === undefined ? end : Math.min(end, Math.max(moment, nextCut - STEP_MS)) },
    };
  }

  /** Keeps the strength of a starting movement for a while after it was last detected. */
  private holdLaunch(launch: number, time: RecordingTimeMs): number {
    if (launch > 0) {
      this.launchUntil = Math.max(this.launchUntil, time + LAUNCH_HOLD_MS);
      this.heldLaunch = Math.max(this.heldLaunch, launch);
      return launch;
    }
    if (time > this.launchUntil) this.heldLaunch = 0;
    return this.heldLaunch;
  }
}

/** The planned path of the view through a zoom, with a position for each step. */
export class FollowPath {
  private readonly xs: Float64Array;
  private readonly ys: Float64Array;
  private readonly startMs: RecordingTimeMs;

  constructor(request: FollowRequest) {
    const times = getCursorPath(request.pathData).times;
    const start = clamp(request.window.start, times[0]!, times.at(-1)!);
    const end = Math.max(start, clamp(request.window.end, times[0]!, times.at(-1)!));
    const simulation = new FollowSimulation(request, { start, end });
    const count = Math.floor((end + AFTER_WINDOW_MS - start) / STEP_MS) + 1;
    this.startMs = start;
    this.xs = new Float64Array(count);
    this.ys = new Float64Array(count);
    for (let step = 0; step < count; step++) {
      const { x, y } = simulation.step(start + step * STEP_MS);
      this.xs[step] = x;
      this.ys[step] = y;
    }
  }

  get stepCount(): number {
    return this.xs.length;
  }

  at(time: RecordingTimeMs): Point {
    const place = clamp((time - this.startMs) / STEP_MS, 0, this.xs.length - 1);
    const before = Math.floor(place);
    const after = Math.min(before + 1, this.xs.length - 1);
    const from = { x: this.xs[before]!, y: this.ys[before]! };
    return mix(from, { x: this.xs[after]!, y: this.ys[after]! }, place - before);
  }
}
