import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { VideoSegment } from '#contracts/project/video-segment';
import { LONGEST_FADE_SECONDS } from '#render-model/overlays/overlay-time';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed, spansOverlap } from '#render-model/timeline/timeline-time';
import { derive } from './derived';
import { changeEach } from './pieces';

const ROUNDING_ERROR = 0.002;
/**
 * An overlay that ends at a cut ends this much before it. Overlays are drawn up to a tenth of a millisecond longer than
 * they last: it covers the clip's last frame, wherever that lies, and not the next clip's first one.
 */
export const BEFORE_CUT_SECONDS = 0.000101;

const dropUnseen = (overlays: readonly BlurOverlay[], segments: readonly VideoSegment[]) =>
  changeEach(overlays, (overlay) => (segments.some((segment) => spansOverlap(segment, overlay)) ? overlay : null));

/** Returns the blurs that lie over footage. The other blurs wait for footage that was cut or trimmed away. */
export const getShownBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) =>
  dropUnseen(blurOverlays, videoSegments),
);

/**
 * The blurs as they are drawn. They fade in before their spans and out after them: inside, all that they hide is hidden.
 * Next to a cut, where another clip would get the fade, they come and go at once.
 */
export const getDrawnBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) => {
  const segments = sortByStartTime(videoSegments);
  // Without the start and the end of the video: a fade there touches no other clip.
  const cuts = segments.flatMap(({ startTime, endTime }) => [startTime, endTime]).slice(1, -1);
  const findCut = (from: VideoTime, to: VideoTime) =>
    cuts.find((time) => time > from - ROUNDING_ERROR && time < to + ROUNDING_ERROR);
  // Overlays fade in seconds of the video track, which a faster clip shortens. So the fade starts earlier there.
  const getFadeSeconds = (time: VideoTime) => {
    const segment = segments.find(({ endTime }) => time <= endTime) ?? segments.at(-1);
    return LONGEST_FADE_SECONDS * Math.max(1, segment ? getSegmentSpeed(segment) : 1);
  };
  // A blur that waits just behind the end of the video would fade in over the last pictures.
  return changeEach(dropUnseen(blurOverlays, segments), (overlay) => {
    const startTime = overlay.startTime - getFadeSeconds(overlay.startTime);
    const endTime = overlay.endTime + getFadeSeconds(overlay.endTime);
    const isFading = overlay.animationStyle === 'fade';
    if (isFading && (findCut(startTime, overlay.startTime) ?? findCut(overlay.endTime, endTime)) === undefined)
      return { ...overlay, startTime, endTime };
    // The moment of a cut is that of the next clip's first frame.
    const cut = findCut(overlay.endTime, overlay.endTime);
    if (!isFading && cut === undefined) return overlay;
    return {
      ...overlay,
      animationStyle: 'none' as const,
      endTime: cut === undefined ? overlay.endTime : cut - BEFORE_CUT_SECONDS,
    };
  });
});
