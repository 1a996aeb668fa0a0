import type { Patch } from '#contracts/base/patch';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import type { TranscriptResult } from '#contracts/project/transcript';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { rememberFor } from '#render-model/base/remember';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import { announce } from '#ui-kit/layout/announcer.tsx';
import { getActions } from '../actions/editor-actions';
import { merge } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { createAnimatedCuts } from './animated-cut';
import { deleteRanges, setRangesMuted } from './edits/range-edits';
import { recoverDeletedTranscriptParagraph } from './edits/recover-paragraph';
import { createTranscriptGenerator } from './generate-transcript';
import type { CleanupKind } from './text/cleanup-targets';
import { getCleanupTargets, getSubtitleCaptions, getTranscriptView } from './text/derived-text';
import type { VideoRange } from './text/source-to-timeline';
import { getTextRows, type TextRow } from './text/transcript-view';
import { addRemnants, getWordRanges, type TranscriptSelection } from './text/word-index';

/** Initial values of the edits that belong to a single transcript. */
export const NO_TRANSCRIPT_EDITS = { transcriptWordEdits: {}, deletedTranscriptMarkers: [] };

function createTranscriptActions(editor: Editor) {
  const cuts = createAnimatedCuts(editor);
  const counts = { words_deleted: 0, words_muted: 0, words_corrected: 0 };
  const setSubtitlesShown = (showSubtitles: boolean) =>
    void editor.edit((each) => merge(each, { showSubtitles }), { history: 'immediate' });
  /** Makes a change without an undo step, because Undo doesn't restore transcripts. */
  const change = (patch: Patch<RecordingProjectState>) =>
    editor.edit((each) => merge(each, patch), { history: 'none' });

  const generator = createTranscriptGenerator(editor, (transcriptData: TranscriptResult) => {
    change({ ...NO_TRANSCRIPT_EDITS, transcriptData });
    editor.setView({ transcriptInstalled: true });
    trackEvent('transcript_generated');
    announce('The transcript is ready.');
  });

  /** Lets the words in the ranges dissolve, then cuts them out. */
  function startCut(ranges: readonly VideoRange[], onApplied: () => void, paragraph?: TextRow): void {
    const view = getTranscriptView(editor.getDocument());
    if (!view) return;
    // Adds clips that would be too short to recognise. This must happen before the video is split at the ranges, so
    // that a recovered paragraph includes them.
    const whole = addRemnants(view, ranges, editor.getTimeMaps().sortedSegments);
    cuts.start({ ranges: whole, edit: (document) => deleteRanges(document, whole, paragraph), onApplied });
  }

  /**
   * Returns the ranges of a selection, and its paragraph. Finishes pending work first, which may change the times of
   * words.
   */
  function resolveSelection({ wordIds, selectionType, paragraphId }: TranscriptSelection) {
    editor.finishPendingWork();
    const view = getTranscriptView(editor.getDocument());
    return {
      ranges: view ? getWordRanges(view, wordIds, editor.getTimeMaps().sortedSegments) : [],
      paragraph:
        view && selectionType === 'paragraph' ? getTextRows(view).find(({ id }) => id === paragraphId) : undefined,
    };
  }

  /** Moves the playhead to the next caption, unless a caption is visible or the video is playing. */
  function showCaption(): void {
    const { transport } = getActions(editor);
    const time = transport.getPlayheadVideoTime();
    const captions = getSubtitleCaptions(editor.getDocument());
    // Whether a caption is visible. At its very beginning, a caption is still transparent.
    const isShown = captions.some(({ startTime, endTime }) => startTime < time && time < endTime);
    const next = captions.find(({ endTime }) => endTime > time) ?? captions.at(-1);
    if (next && !isShown && !editor.store.getSnapshot().isPlaying) transport.showNewOverlay(next);
  }

  return {
    generate: generator.generateTranscript,
    cancelPendingCut: cuts.cancelPending,
    finishPendingCut: cuts.finishAtOnce,

    cancelGeneration(): void {
      generator.cancel();
      trackEvent('transcript_action', { action: 'generation_cancelled' });
    },

    /** Cancels all work for a recording that is no longer open. */
    abandonWork(): void {
      generator.cancel();
      cuts.cancelPending();
    },

    removeTranscript(): void {
      editor.finishPendingWork();
      change({ ...NO_TRANSCRIPT_EDITS, transcriptData: null, showSubtitles: false });
      editor.setView({ transcriptTimeSelections: null, sidebarMode: 'transcript' });
    },

    setSelectionMuted(selection: TranscriptSelection, isMuted: boolean): void {
      const { ranges } = resolveSelection(selection);
      const didApply = editor.edit((document) => setRangesMuted(document, ranges, isMuted), { history: 'immediate' });
      if (didApply && isMuted) counts.words_muted += selection.wordIds.length;
    },

    deleteSelection(selection: TranscriptSelection): void {
      const { ranges, paragraph } = resolveSelection(selection);
      const countWords = () => {
        counts.words_deleted += selection.wordIds.length;
      };
      startCut(ranges, countWords, paragraph);
    },

    cleanUp(kind: CleanupKind): void {
      editor.finishPendingWork();
      const { ranges } = getCleanupTargets(editor.getDocument())[kind];
      startCut(ranges, () => trackEvent('transcript_action', { action: `cleanup_${kind}` }));
    },

    recoverParagraph(paragraphId: string): void {
      editor.finishPendingWork();
      if (
        editor.edit((document) => recoverDeletedTranscriptParagraph(document, paragraphId), { history: 'immediate' })
      ) {
        trackEvent('transcript_action', { action: 'recovered' });
      }
    },

    correctWords(wordIds: readonly string[], typed: string): void {
      const text = typed.trim();
      if (!text) return;
      counts.words_corrected += wordIds.length;
      const corrections = Object.fromEntries(wordIds.map((id) => [id, text]));
      editor.edit((each) => merge(each, { transcriptWordEdits: merge(each.transcriptWordEdits, corrections) }), {
        history: 'immediate',
      });
    },

    highlightOnTimeline(ranges: readonly VideoRange[]): void {
      const { mapSourceRangeToTimelineRange } = editor.getTimeMaps();
      const merged = mergeTimelineRanges(
        ranges.map(({ timelineStart, timelineEnd }) => mapSourceRangeToTimelineRange(timelineStart, timelineEnd)),
      );
      editor.setView({ transcriptTimeSelections: merged.length > 0 ? merged : null });
    },

    setSubtitlesShown,
    setSubtitlePreset: (activeSubtitlePreset: SubtitlePreset) =>
      void editor.edit((each) => merge(each, { activeSubtitlePreset })),

    /** Opens the caption settings, and shows the captions if they are hidden. */
    openCaptionSettings(): void {
      setSubtitlesShown(true);
      showCaption();
      editor.setView({ captionSettingsOpen: true });
    },

    reportEditSummary(): void {
      if (Object.values(counts).some(Boolean)) trackEvent('transcript_edit_session_summary', { ...counts });
      Object.assign(counts, { words_deleted: 0, words_muted: 0, words_corrected: 0 });
    },
  };
}

/** Returns the transcript commands of an editor. They are always the same object. */
export const getTranscriptActions = rememberFor(createTranscriptActions);
