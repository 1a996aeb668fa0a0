/*
 * A recording project has four time axes. The compiler refuses a time on one axis where another is expected, and
 * accepts plain numbers, such as literals and the results of arithmetic, for each.
 */
declare const axis: unique symbol;
type TimeOn<Axis extends string> = number & { readonly [axis]?: Axis };

/** Seconds inside one media file. */
export type SourceTime = TimeOn<'source'>;
/** Seconds on the segments' own axis, the playhead's: speeds aren't applied and title cards take no room. */
export type VideoTime = TimeOn<'video'>;
/** Seconds of the recording as it was captured, pauses left out: cursor, clicks, zooms, strokes. */
export type RecordingTime = TimeOn<'recording'>;
/** Seconds of the finished video, with speeds and title cards. */
export type OutputTime = TimeOn<'output'>;

/** Milliseconds on the same axes, as cursor tracks and strokes are stamped. */
export type RecordingTimeMs = TimeOn<'recording in ms'>;
export type OutputTimeMs = TimeOn<'output in ms'>;
