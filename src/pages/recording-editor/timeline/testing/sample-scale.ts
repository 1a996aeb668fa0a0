/*
 * Builders for small timelines in tests. Spans, items and cards feed `scaleOf`, which lays out the
 * segments and wraps the layout in a scale. At its width of 1000 px, one percent of the content is
 * 10 px. In SWAPPED, the first ten seconds of output show the source from 10 to 20.
 */
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { Span } from '#render-model/timeline/timeline-spans';
import { DEFAULT_FILLER_BLOCK } from '../../document/project-defaults';
import { buildTimelineLayout } from '../geometry/timeline-layout';
import { type ActiveTrim, createTimelineScale } from '../geometry/timeline-scale';

export const span = (startTime: number, endTime: number): Span => ({ startTime, endTime });

export const item = (id: string, startTime: number, endTime: number) => ({ id, startTime, endTime });

/**
 * The id comes from the index, so two cards at the same index would share an id.
 */
export const card = (sequenceIndex: number, duration: number): FillerBlock => ({
  ...DEFAULT_FILLER_BLOCK,
  id: `card ${sequenceIndex}`,
  sequenceIndex,
  duration,
});

interface Extras {
  cards?: FillerBlock[];
  baselines?: Record<string, Span>;
  /**
   * Without a trim, the scale is created with null.
   */
  trim?: ActiveTrim;
}

/** Creates a timeline that is 1000 px wide. */
export const scaleOf = (segments: VideoSegment[], { cards = [], baselines = {}, trim }: Extras = {}) =>
  createTimelineScale(buildTimelineLayout(segments, cards, baselines), 1000, trim ?? null);

/** Two halves of a recording in reverse order. */
export const SWAPPED: VideoSegment[] = [
  { ...item('b', 0, 10), sourceStartTime: 10, sourceEndTime: 20, sourceTimelineStartTime: 10 },
  { ...item('a', 10, 20), sourceStartTime: 0, sourceEndTime: 10, sourceTimelineStartTime: 0 },
];
