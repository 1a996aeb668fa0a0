import { merge } from '../document/pieces';
import type { Edit, RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { splitAtRanges } from './edits/range-edits';
import type { VideoRange } from './text/source-to-timeline';

const DISSOLVE_MS = 340;
const CLOSING_MS = 450;

interface TranscriptCut {
  ranges: readonly VideoRange[];
  edit: Edit;
  onApplied(): void;
}

interface PendingCut extends TranscriptCut {
  timer: ReturnType<typeof setTimeout>;
  /** Document before the video was split at the dissolving words. `split` is the document afterwards. */
  before: RecordingProjectState;
  split: RecordingProjectState;
}

/** Lets words dissolve before they are cut out. The splits and the cut are one undo step. */
export function createAnimatedCuts(editor: Editor) {
  let pending: PendingCut | null = null;
  let closingTimer: ReturnType<typeof setTimeout> | undefined;

  function clearPending(): PendingCut | null {
    const cut = pending;
    pending = null;
    clearTimeout(cut?.timer);
    clearTimeout(closingTimer);
    editor.setView({ transcriptDissolveRanges: null, transcriptClosingRanges: null });
    return cut;
  }

  function apply(cut: TranscriptCut | null): boolean {
    if (!cut || !editor.edit(cut.edit, { history: 'separate' })) return false;
    cut.onApplied();
    return true;
  }

  function finish(): void {
    const cut = clearPending();
    if (!cut || !apply(cut)) return;
    editor.setView({ transcriptClosingRanges: cut.ranges });
    closingTimer = setTimeout(() => editor.setView({ transcriptClosingRanges: null }), CLOSING_MS);
  }

  const finishAtOnce = () => void (pending && apply(clearPending()));
  editor.registerPendingWork(finishAtOnce);

  return {
    finishAtOnce,

    /**
     * Starts a cut. `finishPendingWork` must be called first, or else an earlier cut that is still animated would be
     * lost.
     */
    start(cut: TranscriptCut): void {
      const before = editor.getDocument();
      if (editor.getView().prefersReducedMotion || editor.store.getSnapshot().isPlaying) apply(cut);
      else if (cut.edit(before) !== before) {
        editor.edit((document) => splitAtRanges(document, cut.ranges), { history: 'none' });
        pending = { ...cut, before, split: editor.getDocument(), timer: setTimeout(finish, DISSOLVE_MS) };
        editor.setView({ transcriptDissolveRanges: cut.ranges });
      }
    },

    /** Cancels the current cut and reverts its splits. Returns false if there is none. */
    cancelPending(): boolean {
      const cut = clearPending();
      if (!cut) return false;
      const { before, split } = cut;
      const document = editor.getDocument();
      const keys = (Object.keys(split) as (keyof typeof split)[]).filter((key) => split[key] !== before[key]);
      if (keys.every((key) => document[key] === split[key])) {
        editor.restoreDocument(merge(document, Object.fromEntries(keys.map((key) => [key, before[key]]))));
      }
      return true;
    },
  };
}
