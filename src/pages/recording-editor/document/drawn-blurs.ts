import type { VideoTime } from '#contracts/base/time-axes';
import { LONGEST_FADE_SECONDS } from '#render-model/overlays/overlay-time';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed } from '#render-model/timeline/timeline-time';
import { derive } from './derived';
import { changeEach } from './pieces';

const ROUNDING_ERROR = 0.002;
/** After the last picture of a clip, and more than overlays are drawn past their ends. */
const BEFORE_CUT_SECONDS = 0.0005;

/**
 * The blurs as they are drawn. They fade in before their spans and out after them: inside, all that they hide is hidden.
 * Next to a cut, where another clip would get the fade, they come and go at once.
 */
export const getDrawnBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) => {
  const segments = sortByStartTime(videoSegments);
  // What begins before the video is there from its first frame on, and nobody sees what ends after it.
  const cuts = segments.flatMap(({ startTime, endTime }) => [startTime, endTime]).slice(1, -1);
  const findCut = (from: VideoTime, to: VideoTime) =>
    cuts.find((time) => time > from - ROUNDING_ERROR && time < to + ROUNDING_ERROR);
  // As long in the finished video as any fade, which a faster clip would shorten.
  const getFadeSeconds = (time: VideoTime) => {
    const segment = segments.find(({ endTime }) => time <= endTime) ?? segments.at(-1);
    return LONGEST_FADE_SECONDS * Math.max(1, segment ? getSegmentSpeed(segment) : 1);
  };
  return changeEach(blurOverlays, (overlay) => {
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
