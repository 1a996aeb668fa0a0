export type TrackType = 'video' | 'zoom' | 'audio' | 'camera';

/** Of a block or a gap. */
export type Side = 'start' | 'end';
