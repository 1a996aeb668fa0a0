/*
 * A recording project has four clocks. A value of one is refused where another is expected; plain numbers, such as
 * literals and the results of arithmetic, are taken by each.
 */
declare const clock: unique symbol;
type ClockValue<Clock extends string> = number & { readonly [clock]?: Clock };

/** Seconds inside one media file. */
export type SourceTime = ClockValue<'source'>;
/** Seconds on the segments' own axis, the playhead's: speeds aren't applied and title cards take no room. */
export type VideoTime = ClockValue<'video'>;
/** Seconds of the recording as it was captured, pauses left out: cursor, clicks, zooms, strokes. */
export type RecordingTime = ClockValue<'recording'>;
/** Seconds of the finished video, with speeds and title cards. */
export type OutputTime = ClockValue<'output'>;

/** Milliseconds on the same clocks, as cursor tracks and strokes are stamped. */
export type RecordingTimeMs = ClockValue<'recording in ms'>;
export type OutputTimeMs = ClockValue<'output in ms'>;
