/** What a saved project needs of its videos. A clip that was deleted, or whose import was undone, must not go with it. */
import type { TranscriptResult } from '#contracts/project/transcript';
import { listPlayedSources } from '#render-model/timeline/segment-sources';
import { keepEntries } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { wordsOrWhole } from '../../transcript/text/transcript-view';

/** The indexes of the videos that a segment shows, or a deleted paragraph that can be recovered. */
export const listNeededVideos = ({
  videoSegments,
  deletedTranscriptMarkers,
}: Pick<RecordingProjectState, 'videoSegments' | 'deletedTranscriptMarkers'>): Set<number> =>
  listPlayedSources([
    ...videoSegments,
    ...deletedTranscriptMarkers.flatMap(({ recoverySnapshot }) => recoverySnapshot?.videoSegments ?? []),
  ]);

/** The transcript without what was said in other videos. Their segments stay, empty: paragraph ids count them. */
export function keepWordsOf(
  videos: ReadonlySet<number>,
  { transcriptData, transcriptWordEdits }: Pick<RecordingProjectState, 'transcriptData' | 'transcriptWordEdits'>,
): { transcriptData: TranscriptResult | null; transcriptWordEdits: RecordingProjectState['transcriptWordEdits'] } {
  if (!transcriptData) return { transcriptData, transcriptWordEdits };
  const isKept = ({ anchor }: TranscriptResult['segments'][number]) => videos.has(anchor.sourceIndex);
  const keptIds = transcriptData.segments
    .filter(isKept)
    .flatMap((segment) => wordsOrWhole(segment).map(({ id }) => id));
  return {
    transcriptData: {
      ...transcriptData,
      segments: transcriptData.segments.map((segment) =>
        isKept(segment) ? segment : { ...segment, text: '', words: [] },
      ),
    },
    transcriptWordEdits: keepEntries(transcriptWordEdits, new Set(keptIds)),
  };
}
