/*
 * A recording project has four time axes. The compiler rejects a time on the wrong axis, but accepts plain numbers,
 * such as literals and the results of arithmetic, for all of them.
 */
declare const axis: unique symbol;
type TimeOn<Axis extends string> = number & { readonly [axis]?: Axis };

/** Seconds inside one media file. */
export type SourceTime = TimeOn<'source'>;
/** Seconds on the axis of the segments and the playhead, without speeds and title cards. */
export type VideoTime = TimeOn<'video'>;
/** Seconds of the recording as it was captured, without pauses. Used by cursor, clicks, zooms and strokes. */
export type RecordingTime = TimeOn<'recording'>;
/** Seconds of the finished video, with speeds and title cards. */
export type OutputTime = TimeOn<'output'>;

/** Milliseconds of recording time, used by cursor tracks and strokes. */
export type RecordingTimeMs = TimeOn<'recording in ms'>;
export type OutputTimeMs = TimeOn<'output in ms'>;

/** Seconds of footage in playing order, without gaps and title cards. Used during an edit, never stored. */
export type FootageTime = TimeOn<'footage'>;
