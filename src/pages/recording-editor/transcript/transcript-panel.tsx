/*
 * Picks one of four views from the editor's state: caption settings, generation progress, the
 * transcript, or the prompt to generate one. The order of the checks decides which wins when
 * several apply. The name of a changed caption style is kept here, so it outlives the settings
 * view.
 */
import { useState } from 'react';
import type { Editor } from '../editor/editor';
import { useDocument, useView } from '../editor/use-editor-state';
import type { SubtitlePresets } from '../presets/use-subtitle-presets';
import { CaptionSettings } from './captions/caption-settings';
import { GeneratePrompt } from './panel/generate-prompt';
import { GeneratingView } from './panel/generating-view';
import { TranscriptText } from './panel/transcript-text';
import { getTranscriptView } from './text/derived-text';
import { getTranscriptActions } from './transcript-actions';

interface TranscriptPanelProps {
  editor: Editor;
  savedPresets: SubtitlePresets;
}

/** Panel in which the user edits a recording by its words, or styles its captions. */
export function TranscriptPanel({ editor, savedPresets }: TranscriptPanelProps) {
  const actions = getTranscriptActions(editor);
  const view = useDocument(editor, getTranscriptView);
  const showsCaptionSettings = useView(editor, (state) => state.captionSettingsOpen);
  const progress = useView(editor, (state) => state.transcriptProgress);
  const isInstalled = useView(editor, (state) => state.transcriptInstalled);
  /** Name for a changed caption style, or null if the style is that of a preset. */
  const [draftName, setDraftName] = useState<string | null>(null);

  // Comes first, so open settings stay in place even while a transcript is being generated.
  if (showsCaptionSettings) {
    return (
      <CaptionSettings editor={editor} saved={savedPresets} draftName={draftName} onDraftNameChange={setDraftName} />
    );
  }
  if (progress) return <GeneratingView progress={progress} onCancel={actions.cancelGeneration} />;
  // The key makes React build a fresh component for another transcript, so no local state carries
  // over.
  if (view) return <TranscriptText key={view.transcriptId} editor={editor} view={view} />;
  return <GeneratePrompt isInstalled={isInstalled} onGenerate={actions.generate} />;
}
