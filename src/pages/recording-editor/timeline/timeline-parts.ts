export type TrackType = 'video' | 'zoom' | 'audio' | 'camera';

/** Side of a block or a gap. */
export type Side = 'start' | 'end';
