import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { VideoSegment } from '#contracts/project/video-segment';
import { LONGEST_FADE_SECONDS } from '#render-model/overlays/overlay-time';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed, spansOverlap } from '#render-model/timeline/timeline-time';
import { derive } from './derived';
import { changeEach, merge } from './pieces';
import type { RecordingProjectState } from './recording-project';

const ROUNDING_ERROR = 0.002;
/**
 * Gap between the end of an overlay and a cut. Overlays are drawn up to 0.1 ms longer than they last. With this gap,
 * they cover the clip's last frame, but not the first frame of the next clip.
 */
export const BEFORE_CUT_SECONDS = 0.000101;

/**
 * Time by which blurs begin earlier and end later in an export: the length of a picture at 20 frames a second. An
 * exported frame can show a picture that begins before the blur, or one that still shows after it.
 */
const PICTURE_SECONDS = 0.05;

const dropBlursWithoutFootage = (overlays: readonly BlurOverlay[], segments: readonly VideoSegment[]) =>
  changeEach(overlays, (overlay) => (segments.some((segment) => spansOverlap(segment, overlay)) ? overlay : null));

/** Returns the blurs that lie over footage. The other blurs wait for footage that was cut or trimmed away. */
export const getShownBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) =>
  dropBlursWithoutFootage(blurOverlays, videoSegments),
);

/**
 * Lets blurs cover their first and last picture completely, and ends them with the clips that they cover. An export
 * closes the gaps between clips, so that a fade in a gap would come to lie over the clip beside it. The stage keeps the
 * stored times, which hide footage that is being pulled out.
 */
export const fitBlursToFootage = ({
  blurOverlays,
  videoSegments,
}: Pick<RecordingProjectState, 'blurOverlays' | 'videoSegments'>) => ({
  videoSegments,
  blurOverlays: changeEach(dropBlursWithoutFootage(blurOverlays, videoSegments), (overlay) => {
    const covered = videoSegments.filter((segment) => spansOverlap(segment, overlay));
    return merge(overlay, {
      startTime: Math.max(overlay.startTime - PICTURE_SECONDS, Math.min(...covered.map(({ startTime }) => startTime))),
      endTime: Math.min(overlay.endTime + PICTURE_SECONDS, Math.max(...covered.map(({ endTime }) => endTime))),
    });
  }),
});

/**
 * Returns the blurs with the times at which they are drawn. Fades lie outside the original times, so that the content
 * stays hidden within them. A blur doesn't fade if that would cover another clip. It then hides its content completely
 * for as long as the fades would last, up to the cut.
 */
export const getDrawnBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) => {
  const segments = sortByStartTime(videoSegments);
  // Leaves out the start and end of the video, because a fade there touches no other clip.
  const cuts = segments.flatMap(({ startTime, endTime }) => [startTime, endTime]).slice(1, -1);
  const isBetween = (from: VideoTime, to: VideoTime) => (time: VideoTime) =>
    time > from - ROUNDING_ERROR && time < to + ROUNDING_ERROR;
  // A fade lasts a fixed time on the video track, which a faster clip shortens. The blur must therefore appear earlier
  // there.
  const getFadeSeconds = (time: VideoTime) => {
    const segment = segments.find(({ endTime }) => time <= endTime) ?? segments.at(-1);
    return LONGEST_FADE_SECONDS * Math.max(1, segment ? getSegmentSpeed(segment) : 1);
  };
  // Drops blurs without footage. One just behind the end of the video would fade in over the last frames.
  return changeEach(dropBlursWithoutFootage(blurOverlays, segments), (overlay) => {
    const isFading = overlay.animationStyle === 'fade';
    const startTime = overlay.startTime - (isFading ? getFadeSeconds(overlay.startTime) : 0);
    const endTime = overlay.endTime + (isFading ? getFadeSeconds(overlay.endTime) : 0);
    const startCut = cuts.findLast(isBetween(startTime, overlay.startTime));
    const endCut = cuts.find(isBetween(overlay.endTime, endTime));
    if (startCut === undefined && endCut === undefined) return merge(overlay, { startTime, endTime });
    return merge(overlay, {
      animationStyle: 'none',
      startTime: startCut ?? startTime,
      // Ends before the cut, whose time already shows the next clip's first frame.
      endTime: endCut === undefined ? endTime : endCut - BEFORE_CUT_SECONDS,
    });
  });
});
