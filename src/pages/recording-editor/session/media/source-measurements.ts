import { HISTORY_PIECES, haveSamePieces, pickPieces } from '../../document/document-pieces';
import { keepConsistent } from '../../document/keep-consistent';
import type { RecordingProjectState } from '../../document/recording-project';
import type { Workspace } from '../workspace';
import { followPieces } from './follow-pieces';
import { probeMedia } from './media-probes';

/** Keeps the length and the size of each source in the document. */
export function followSourceMeasurements({ editor, rewriteStates }: Workspace): void {
  followPieces(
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
      // What was fitted to the clips has always been so: it is no change to undo or to save.
      rewriteStates((state) => {
        const document = { ...unmeasured, ...state };
        return { ...state, ...pickPieces(keepConsistent(document, measure(document)), HISTORY_PIECES) };
      });
    },
  );
}
