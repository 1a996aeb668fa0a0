import { HISTORY_PIECES, haveSamePieces, pickPieces } from '../../document/document-pieces';
import { keepConsistent } from '../../document/keep-consistent';
import type { RecordingProjectState } from '../../document/recording-project';
import type { Workspace } from '../workspace';
import { probeMedia } from './media-probes';
import { watchState } from './watch-state';

/** Updates the durations and dimensions of the video files in the document. */
export function keepSourcesMeasured({ editor, rewriteStates }: Workspace): void {
  watchState(
    editor,
    ({ document }) => [document.videoSources],
    async () => {
      const { videoSources } = editor.getDocument();
      const facts = await Promise.all(videoSources.map(probeMedia));
      const unmeasured = editor.getDocument();
      if (unmeasured.videoSources !== videoSources) return;
      const sourceDurations = facts.map(({ duration }) => duration);
      const sourceDimensions = facts.map(({ dimensions }) => dimensions);
      const measure = (document: RecordingProjectState) => ({ ...document, sourceDurations, sourceDimensions });
      editor.edit(measure, { history: 'none' });
      if (haveSamePieces(unmeasured, editor.getDocument(), HISTORY_PIECES)) return;
      // Applies the measured sizes to undo steps and saved copies, too, with all that depends on them. Otherwise the
      // project would count as edited.
      rewriteStates((state) => {
        const document = { ...unmeasured, ...state };
        return { ...state, ...pickPieces(keepConsistent(document, measure(document)), HISTORY_PIECES) };
      });
    },
  );
}
