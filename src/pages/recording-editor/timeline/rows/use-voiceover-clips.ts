import { useMemo, useState } from 'react';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { VoiceoverClip } from '../geometry/voiceover-placement';

/**
 * Returns the voiceovers with their untrimmed ranges. A clip doesn't store its original length, so the furthest point
 * that it has reached in its file is remembered.
 */
export function useVoiceoverClips(segments: readonly VoiceoverSegment[]): VoiceoverClip[] {
  const [fileSecondsById] = useState(() => new Map<string, number>());
  return useMemo(
    () =>
      sortByStartTime(segments).map((clip) => {
        const startTime = clip.startTime - (clip.sourceOffset ?? 0);
        const fileSeconds = Math.max(fileSecondsById.get(clip.id) ?? 0, clip.endTime - startTime);
        fileSecondsById.set(clip.id, fileSeconds);
        return { clip, baseline: { startTime, endTime: startTime + fileSeconds } };
      }),
    [segments, fileSecondsById],
  );
}
