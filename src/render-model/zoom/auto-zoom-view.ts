import type { Point } from '#contracts/base/geometry';
import { clamp } from '../base/numbers';
import { boundCenterForLevel } from './zoom-settings';

/** Distance from the frame's edge at which the edge starts to attract the zoomed view. */
const EDGE_ZONE = 0.18;
const EDGE_FULL = 0.055;
const EDGE_PUSH = 0.82;
/** Width of the margin, as a fraction of the zoomed view, in which the cursor counts as leaving the view. */
const VIEW_MARGIN = 0.14;
/** Share of the distance by which the zoomed view follows its target. Small distances are ignored. */
const CATCH_UP = 0.62;

export const smoothstep = (value: number): number => {
  const share = clamp(value, 0, 1);
  return share * share * (3 - 2 * share);
};

/** Returns how close a coordinate is to the frame's edge, from 0 to 1. */
const edgeProximity = (value: number): number => {
  const distance = Math.min(value, 1 - value);
  return distance <= EDGE_ZONE ? 1 - smoothstep((distance - EDGE_FULL) / (EDGE_ZONE - EDGE_FULL)) : 0;
};

export const getEdgeProximity = ({ x, y }: Point): number => Math.max(edgeProximity(x), edgeProximity(y));

/** The part of the frame that is visible at one zoom level, and how this view may move. */
export class ZoomedView {
  /** Half the view's width in fractions of the frame. */
  readonly half: number;
  private readonly gridStep: number;

  constructor(private readonly level: number) {
    this.half = 0.5 / Math.max(1, level);
    this.gridStep = clamp(0.075 * this.half, 0.026, 0.046);
  }

  get deadZone(): number {
    return clamp(0.48 * this.half, 0.11, 0.2);
  }

  /** Distance up to which two targets of the zoomed view count as the same. */
  get targetTolerance(): number {
    return 0.25 * this.gridStep;
  }

  bound(center: Point): Point {
    return boundCenterForLevel(center, this.level);
  }

  contains(point: Point, center: Point): boolean {
    const reach = this.half * (1 - 2 * VIEW_MARGIN);
    return Math.abs(point.x - center.x) <= reach && Math.abs(point.y - center.y) <= reach;
  }

  /**
   * Returns the new centre of the view. The view ignores a goal up to `deadZone` away, and follows softly beyond it.
   */
  follow(center: Point, goal: Point, deadZone: number): Point {
    const followAxis = (from: number, to: number) => {
      const excess = Math.abs(to - from) - deadZone;
      return excess <= 0 ? from : from + Math.sign(to - from) * CATCH_UP * excess;
    };
    return { x: followAxis(center.x, goal.x), y: followAxis(center.y, goal.y) };
  }

  /** Rounds the target to a grid, so that small changes have no effect. */
  snapToGrid(target: Point, center: Point): Point {
    const snapAxis = (value: number, from: number) => {
      const snapped = Math.round(value / this.gridStep) * this.gridStep;
      return Math.abs(snapped - from) < 0.85 * this.gridStep ? from : snapped;
    };
    return { x: snapAxis(target.x, center.x), y: snapAxis(target.y, center.y) };
  }

  /** Moves the view to the frame's edge if the target is close to it. */
  pushToEdge(center: Point, aim: Point): Point {
    const pushAxis = (from: number, to: number) => {
      const edge = to <= EDGE_ZONE ? this.half : 1 - this.half;
      return from + EDGE_PUSH * edgeProximity(to) * (edge - from);
    };
    return { x: pushAxis(center.x, aim.x), y: pushAxis(center.y, aim.y) };
  }
}
