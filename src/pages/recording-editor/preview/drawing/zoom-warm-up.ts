/*
 * Describes each automatic zoom once in advance, one per idle period, so that the work is done
 * before playback gets there.
 */
import { describeZoom } from '#render-model/compose/describe-moment';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getDrawnZooms } from '../../document/drawn-zooms';
import type { PreviewInputs } from '../preview-inputs';
import { toMomentScene } from './preview-moment';

const DELAY_MS = 300;
const IDLE_TIMEOUT_MS = 2000;

/**
 * Compares by identity, so an edit to anything else lets a running warm-up go on.
 */
export const needsNewWarmUp = (before: PreviewInputs, after: PreviewInputs): boolean =>
  getDrawnZooms(before.document) !== getDrawnZooms(after.document) ||
  before.document.cursorSettings !== after.document.cursorSettings ||
  before.document.cropRegion !== after.document.cropRegion ||
  before.cursorData !== after.cursorData ||
  before.prefersReducedMotion !== after.prefersReducedMotion;

/**
 * Computes the paths of automatic zooms while the page is idle, so that playback doesn't stall at a zoom. Returns a
 * function that stops this.
 */
export function warmUpZooms(inputs: PreviewInputs): () => void {
  // Without cursor data the list is empty, and the first call of `next` ends at once. Otherwise
  // the earliest zoom comes first.
  const zooms = inputs.cursorData
    ? sortByStartTime(getDrawnZooms(inputs.document).filter(({ mode }) => mode === 'auto'))
    : [];
  const scene = toMomentScene(inputs);
  let idleRequest = 0;
  const next = () => {
    const zoom = zooms.shift();
    if (!zoom) return;
    // Only the computation matters, so the result is dropped. A zoom from 4 to 10 seconds is
    // described at 7.
    describeZoom(scene, (zoom.startTime + zoom.endTime) / 2);
    idleRequest = requestIdleCallback(next, { timeout: IDLE_TIMEOUT_MS });
  };
  const timer = setTimeout(next, DELAY_MS);
  return () => {
    // Either the timer or an idle request can be pending, so both are canceled.
    clearTimeout(timer);
    cancelIdleCallback(idleRequest);
  };
}
