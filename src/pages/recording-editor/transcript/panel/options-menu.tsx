/*
 * Builds the Options menu of the transcript. Its entries are derived from the document through
 * useDocument, so they follow edits. The cleanups are only reported to the parent, both for the
 * preview and when chosen, while the other entries call the transcript actions or open the
 * confirmation here.
 */
import { AudioLines, Captions, CaptionsOff, ChevronDown, MessageSquareOff, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import { isRecordingHeard } from '../../document/derived';
import type { Editor } from '../../editor/editor';
import { useDocument } from '../../editor/use-editor-state';
import type { CleanupKind } from '../text/cleanup-targets';
import { areSubtitlesShown, getCleanupTargets } from '../text/derived-text';
import { getTranscriptActions } from '../transcript-actions';
import { FloatingMenu, FloatingMenuDivider, FloatingMenuItem } from './floating-menu';
import styles from './transcript-text.module.css';

/**
 * `kind` is the key into the cleanup targets as well as the argument of the callbacks. `as const`
 * keeps its literal type, which both uses need.
 */
const CLEANUPS = [
  { kind: 'silence', label: 'Remove silences', icon: AudioLines },
  { kind: 'filler', label: 'Remove filler words', icon: MessageSquareOff },
] as const;

interface OptionsMenuProps {
  editor: Editor;
  /**
   * Null ends the preview. It can arrive several times in a row, because leaving an item and
   * closing the menu both send it.
   */
  onPreview(kind: CleanupKind | null): void;
  onCleanup(kind: CleanupKind): void;
}

export function OptionsMenu({ editor, onPreview, onCleanup }: OptionsMenuProps) {
  const actions = getTranscriptActions(editor);
  // A cleanup without any ranges is shown disabled, so its item can't start a preview either.
  const targets = useDocument(editor, getCleanupTargets);
  const subtitlesAvailable = useDocument(editor, isRecordingHeard);
  const showsSubtitles = useDocument(editor, areSubtitlesShown);
  // Decides whether removing the transcript needs a confirmation. Undo can't bring this work back,
  // because followTranscript clears it from all undo steps when the transcript changes.
  const hasWork = useDocument(
    editor,
    ({ transcriptWordEdits, deletedTranscriptMarkers }) =>
      deletedTranscriptMarkers.length > 0 || Object.keys(transcriptWordEdits).length > 0,
  );
  const [isAsking, setIsAsking] = useState(false);
  const menu = (
    <FloatingMenu
      trigger={
        <button type="button" className={styles.options}>
          Options
          <ChevronDown size={14} />
        </button>
      }
      onClose={() => onPreview(null)}
    >
      {subtitlesAvailable && (
        <>
          <FloatingMenuItem
            icon={Captions}
            label={showsSubtitles ? 'Customize captions' : 'Add subtitles'}
            onSelect={actions.openCaptionSettings}
          />
          <FloatingMenuDivider />
        </>
      )}
      {CLEANUPS.map(({ kind, label, icon }) => (
        <FloatingMenuItem
          key={kind}
          icon={icon}
          label={label}
          isDisabled={targets[kind].ranges.length === 0}
          onPreview={(isPreviewed) => onPreview(isPreviewed ? kind : null)}
          onSelect={() => onCleanup(kind)}
        />
      ))}
      <FloatingMenuDivider />
      {showsSubtitles && (
        <FloatingMenuItem
          icon={CaptionsOff}
          label="Remove subtitles"
          isDestructive
          onSelect={() => actions.setSubtitlesShown(false)}
        />
      )}
      <FloatingMenuItem
        icon={Trash2}
        label="Remove transcript"
        isDestructive
        onSelect={() => (hasWork ? setIsAsking(true) : actions.removeTranscript())}
      />
    </FloatingMenu>
  );
  // The dialog stands beside the menu and not inside it, because choosing an item closes the menu
  // and its contents disappear with it. For the same reason, `isAsking` is kept in this component.
  return (
    <>
      {menu}
      {isAsking && (
        <ConfirmDialog
          title="Remove transcript?"
          description="Your corrections will be lost, and deleted paragraphs can no longer be recovered. This action cannot be undone."
          confirmLabel="Remove"
          destructive
          onConfirm={actions.removeTranscript}
          onCancel={() => setIsAsking(false)}
        />
      )}
    </>
  );
}
