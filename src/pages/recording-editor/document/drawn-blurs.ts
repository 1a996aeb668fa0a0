import { LONGEST_FADE_SECONDS } from '#render-model/overlays/overlay-time';
import { derive } from './derived';
import { changeEach } from './pieces';

/** Long enough to find the clip that an overlay begins or ends in, where that touches another one. */
const INSIDE_SECONDS = 0.01;
const ROUNDING_ERROR = 0.002;
/** After the last picture of a clip, and more than overlays are drawn past their ends. */
const BEFORE_CUT_SECONDS = 0.0005;

/**
 * The blurs as they are drawn. They fade in before their spans and out after them: inside, all that they hide is hidden.
 * Next to a cut, where another clip would get the fade, they come and go at once.
 */
export const getDrawnBlurs = derive(['blurOverlays', 'videoSegments'], ({ blurOverlays, videoSegments }) => {
  const isOneClip = (from: number, to: number) =>
    videoSegments.filter(({ startTime, endTime }) => startTime < to - ROUNDING_ERROR && endTime > from + ROUNDING_ERROR)
      .length <= 1;
  return changeEach(blurOverlays, (overlay) => {
    if (overlay.animationStyle !== 'fade') return overlay;
    // One that begins before the video is there from its first frame on.
    const startTime = overlay.startTime - LONGEST_FADE_SECONDS;
    const endTime = overlay.endTime + LONGEST_FADE_SECONDS;
    const hasRoom =
      isOneClip(startTime, overlay.startTime + INSIDE_SECONDS) && isOneClip(overlay.endTime - INSIDE_SECONDS, endTime);
    if (hasRoom) return { ...overlay, startTime, endTime };
    // The moment of a cut is that of the next clip's first frame.
    const endsAtCut = videoSegments.some((segment) => Math.abs(segment.startTime - overlay.endTime) < ROUNDING_ERROR);
    return {
      ...overlay,
      animationStyle: 'none' as const,
      endTime: endsAtCut ? overlay.endTime - BEFORE_CUT_SECONDS : overlay.endTime,
    };
  });
});
