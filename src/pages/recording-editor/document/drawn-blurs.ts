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
 * stays hidden within them. At a cut, there is no fade, because it would cover another clip.
 */
export const getDrawnBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) => {
  const segments = sortByStartTime(videoSegments);
  // Leaves out the start and end of the video, because a fade there touches no other clip.
  const cuts = segments.flatMap(({ startTime, endTime }) => [startTime, endTime]).slice(1, -1);
  const findCut = (from: VideoTime, to: VideoTime) =>
    cuts.find((time) => time > from - ROUNDING_ERROR && time < to + ROUNDING_ERROR);
  // A fade lasts a fixed time on the video track, which a faster clip shortens. The blur must therefore appear earlier
  // there.
  const getFadeSeconds = (time: VideoTime) => {
    const segment = segments.find(({ endTime }) => time <= endTime) ?? segments.at(-1);
    return LONGEST_FADE_SECONDS * Math.max(1, segment ? getSegmentSpeed(segment) : 1);
  };
  // Drops blurs without footage. One just behind the end of the video would fade in over the last frames.
  return changeEach(dropBlursWithoutFootage(blurOverlays, segments), (overlay) => {
    const startTime = overlay.startTime - getFadeSeconds(overlay.startTime);
    const endTime = overlay.endTime + getFadeSeconds(overlay.endTime);
    const isFading = overlay.animationStyle === 'fade';
    if (isFading && (findCut(startTime, overlay.startTime) ?? findCut(overlay.endTime, endTime)) === undefined)
      return { ...overlay, startTime, endTime };
    // Looks for a cut at the end of the blur, which must then end earlier: the time of a cut already shows the next
    // clip's first frame.
    const cut = findCut(overlay.endTime, overlay.endTime);
    if (!isFading && cut === undefined) return overlay;
    return {
      ...overlay,
      animationStyle: 'none' as const,
      endTime: cut === undefined ? overlay.endTime : cut - BEFORE_CUT_SECONDS,
    };
  });
});
