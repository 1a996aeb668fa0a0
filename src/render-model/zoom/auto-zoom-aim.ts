import type { Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import { clamp } from '../base/numbers';
import { distanceBetween, mix } from '../base/vectors';
import type { ClickSchedule, Span } from './auto-zoom-clicks';
import type { CursorIntent } from './auto-zoom-intent';
import { getEdgeProximity, smoothstep, type ZoomedView } from './auto-zoom-view';

const UPCOMING_CLICK_MS = 1250;
/** Minimum strength of a click at which the zoomed view is centred on the click itself. */
const LOCK_STRENGTH = 0.96;

/** Where the zoomed view should move, and how strongly. Strengths are from 0 to 1. */
export interface CameraAim {
  target: Point;
  /** Strength with which a click attracts the zoomed view. */
  pull: number;
  /** True if the target of the zoomed view is the click itself. */
  isLocked: boolean;
  urgency: number;
  /** How close the target is to the frame's edge, from 0 to 1. */
  edge: number;
}

interface Situation {
  view: ZoomedView;
  clicks: ClickSchedule;
  /** Time range between two jumps of the cursor track, inside the zoom. */
  span: Span;
  time: RecordingTimeMs;
  cursor: Point;
  intent: CursorIntent;
  launch: number;
  /** The present target of the zoomed view. */
  anchor: Point;
}

const clampBetween = (point: Point, a: Point, b: Point): Point => ({
  x: clamp(point.x, Math.min(a.x, b.x), Math.max(a.x, b.x)),
  y: clamp(point.y, Math.min(a.y, b.y), Math.max(a.y, b.y)),
});

/** Returns how much the zoomed view considers the place where the cursor will come to rest. */
const getSettleWeight = ({ activity, burst, lateTravel }: CursorIntent): number =>
  0.92 * activity * (1 - burst) * (1 - smoothstep((lateTravel - 0.12) / 0.24));

/** Returns the point to show: ahead of the cursor while it is moving. */
const getCursorGoal = (cursor: Point, intent: CursorIntent): Point => {
  const { activity, burst, near, far, settle } = intent;
  const lead = 0.68 * activity * clamp((distanceBetween(far, cursor) - 0.07) / 0.19, 0, 1);
  const travelling = mix(mix(cursor, far, lead), settle, getSettleWeight(intent));
  return mix(travelling, mix(cursor, near, 0.72 * burst), burst);
};

export const aimCamera = ({ view, clicks, span, time, cursor, intent, launch, anchor }: Situation): CameraAim => {
  const isInView = (point: Point) => view.contains(point, anchor);
  let goal = getCursorGoal(cursor, intent);
  const upcoming = clicks.findUpcoming(time, UPCOMING_CLICK_MS, span, isInView);
  if (upcoming) goal = clampBetween(goal, cursor, upcoming);

  const getCameraDistance = (point: Point) => distanceBetween(view.bound(point), anchor);
  const { click, strength } = clicks.findStrongestPull(time, span, {
    cursor,
    heading: intent.heading,
    isInView,
    getCameraDistance,
  });
  const pulling = click && !isInView(click) ? click : null;
  const pull = pulling ? strength : 0;
  if (pulling) goal = mix(goal, pulling, pull);

  const { burst, settle } = intent;
  const urgency = Math.max(burst, pull);
  const aim = pulling ?? goal;
  const edge = getEdgeProximity(aim);
  if (pulling && pull >= LOCK_STRENGTH) return { target: view.bound(pulling), pull, isLocked: true, urgency, edge };

  let target = view.bound(view.follow(anchor, goal, view.deadZone * (1 - 0.34 * urgency)));
  target = view.bound(mix(target, view.bound(settle), getSettleWeight(intent) * (1 - pull)));
  const directness = Math.max(0.52 * burst, 0.76 * pull, 0.88 * launch);
  target = view.bound(mix(target, view.bound(goal), directness));
  if (pulling) target = view.bound(mix(target, view.bound(pulling), pull * pull));
  target = view.bound(view.pushToEdge(target, aim));
  return { target: view.bound(view.snapToGrid(target, anchor)), pull, isLocked: false, urgency, edge };
};
