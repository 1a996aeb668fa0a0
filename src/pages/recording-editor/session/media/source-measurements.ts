import type { Editor } from '../../editor/editor';
import { followPieces } from './follow-pieces';
import { probeMedia } from './media-probes';

/** Keeps the length and the size of each source in the document. */
export function followSourceMeasurements(editor: Editor): void {
  followPieces(
    editor,
    ({ document }) => [document.videoSources],
    async () => {
      const { videoSources } = editor.getDocument();
      const facts = await Promise.all(videoSources.map(probeMedia));
      const sourceDurations = facts.map(({ duration }) => duration);
      const sourceDimensions = facts.map(({ dimensions }) => dimensions);
      editor.edit(
        (document) =>
          document.videoSources === videoSources ? { ...document, sourceDurations, sourceDimensions } : document,
        { history: 'none' },
      );
    },
  );
}
