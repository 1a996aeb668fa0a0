/*
 * Holds the editing model of a linear gradient: pure functions take a state and return a new one,
 * or the same one when a limit on the number of stops blocks the edit. Stops keep the order in
 * which they were added; sorting by position happens on copies, when a gap is sought, CSS is built
 * or the result is reported. For the report, the ids are dropped and the preset index becomes both
 * a CSS string and an angle of the document.
 */
import type { GradientStop } from '#contracts/project/background-settings';

export interface EditedGradientStop extends GradientStop {
  id: string;
}

/** An edited gradient. Its colour stops are in the order in which they were added. */
export interface GradientState {
  stops: readonly EditedGradientStop[];
  /** Index of the gradient's direction in the list of preset angles. */
  directionIndex: number;
}

export interface GradientReport {
  color: string;
  secondaryColor: string;
  canvasAngle: number;
  stops: GradientStop[];
  gradientCss: string;
}

/** Angles as in CSS: clockwise, with 0 for a gradient from bottom to top. */
const GRADIENT_ANGLE_PRESETS = [180, 225, 270, 315, 0, 45, 90, 135] as const;

export const DEFAULT_GRADIENT_STATE: GradientState = {
  stops: [
    { id: 'stop-0', color: '#0090FF', position: 0 },
    { id: 'stop-1', color: '#FFFFFF', position: 100 },
  ],
  directionIndex: 0,
};

export const FEWEST_STOPS = 2;
export const MOST_STOPS = 6;
const NEW_STOP_COLOR = '#888888';

/**
 * The remainder of a negative number is negative in JavaScript, so a full turn is added before the
 * second remainder: -90 becomes 270.
 */
const wrapDegrees = (degrees: number) => ((degrees % 360) + 360) % 360;

/** Converts an angle of the document (0 is left to right) to CSS (0 is bottom to top). */
export const toCssAngle = (canvasAngle: number): number => wrapDegrees(canvasAngle + 90);

export const sortStops = <Stop extends GradientStop>(stops: readonly Stop[]): Stop[] =>
  stops.toSorted((a, b) => a.position - b.position);

export const gradientCssOf = (direction: string, stops: readonly GradientStop[]): string =>
  `linear-gradient(${direction}, ${sortStops(stops)
    .map(({ color, position }) => `${color} ${position}%`)
    .join(', ')})`;

/**
 * Measures the distance the short way round the circle, so 350 is 10 degrees from the preset 0 and
 * results in index 4. On a tie the earlier preset wins. For NaN, indexOf finds nothing and the
 * result is index 0.
 */
export function nearestDirectionIndex(cssAngle: number): number {
  const distances = GRADIENT_ANGLE_PRESETS.map((preset) => Math.abs(wrapDegrees(preset - cssAngle + 180) - 180));
  return Math.max(0, distances.indexOf(Math.min(...distances)));
}

/**
 * The first stop with an id keeps it; a later duplicate or an empty id gets a new one. Two stops
 * that are both called stop-0 become stop-0 and stop-2, since the counter starts at the number of
 * stops.
 */
export function normalizeGradientStopIds(state: GradientState): GradientState {
  const taken = new Set<string>();
  let counter = state.stops.length;
  const stops = state.stops.map((stop) => {
    let { id } = stop;
    while (!id || taken.has(id)) id = `stop-${counter++}`;
    taken.add(id);
    return { ...stop, id };
  });
  return { ...state, stops };
}

/**
 * Goes past the highest number in use, so stop-0 and stop-4 are followed by stop-5. Ids of another
 * form count as 0.
 */
function nextGradientStopId(stops: readonly EditedGradientStop[]): string {
  const numbersAfter = stops.map(({ id }) => Number(/^stop-(\d+)$/.exec(id)?.[1] ?? -1) + 1);
  return `stop-${Math.max(stops.length, ...numbersAfter)}`;
}

/** Adds a colour stop in the middle of the widest gap. */
export function addStop(state: GradientState): GradientState {
  if (state.stops.length >= MOST_STOPS) return state;
  const positions = sortStops(state.stops).map(({ position }) => position);
  const gaps = positions.slice(1).map((position, index) => position - positions[index]!);
  const widest = Math.max(0, ...gaps);
  // Of equally wide gaps the first is used: stops at 0, 50 and 100 get a new one at 25. If all
  // stops share one position, there is no gap and the new one goes to 50.
  const position = widest > 0 ? Math.round(positions[gaps.indexOf(widest)]! + widest / 2) : 50;
  return {
    ...state,
    stops: [...state.stops, { id: nextGradientStopId(state.stops), color: NEW_STOP_COLOR, position }],
  };
}

export const removeStop = (state: GradientState, id: string): GradientState =>
  state.stops.length > FEWEST_STOPS ? { ...state, stops: state.stops.filter((stop) => stop.id !== id) } : state;

export const changeStop = (state: GradientState, id: string, change: Partial<GradientStop>): GradientState => ({
  ...state,
  stops: state.stops.map((stop) => (stop.id === id ? { ...stop, ...change } : stop)),
});

export const reverseGradient = (state: GradientState): GradientState => ({
  ...state,
  stops: state.stops.map((stop) => ({ ...stop, position: 100 - stop.position })),
});

export const turnGradient = (state: GradientState): GradientState => ({
  ...state,
  directionIndex: (state.directionIndex + 1) % GRADIENT_ANGLE_PRESETS.length,
});

export function reportGradient({ stops: unsorted, directionIndex }: GradientState): GradientReport {
  const stops = sortStops(unsorted).map(({ color, position }) => ({ color, position }));
  const cssAngle = GRADIENT_ANGLE_PRESETS[directionIndex] ?? GRADIENT_ANGLE_PRESETS[0];
  // Both end colours are read without a check, so the state must have at least one stop.
  return {
    color: stops[0]!.color,
    secondaryColor: stops.at(-1)!.color,
    canvasAngle: wrapDegrees(cssAngle - 90),
    stops,
    gradientCss: gradientCssOf(`${cssAngle}deg`, stops),
  };
}
