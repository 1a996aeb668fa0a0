import type { OverlayKind } from '../document/overlay-edits';
import type { RecordingProjectState } from '../document/recording-project';
import type { EditorState } from '../editor/editor-state';
import { getSelectedOverlay } from '../editor/selection';

export type PanelName = 'crop' | 'zoom' | OverlayKind | 'card' | 'captions' | 'audio' | 'trim' | 'clip' | 'camera';

/** Whether a transcript can be created, which needs sound and a file on the disk. */
export const canTranscribe = ({ hasRecordedAudio, videoSourcePaths }: RecordingProjectState): boolean =>
  hasRecordedAudio && videoSourcePaths.some(Boolean);

/** Returns the panel for the right sidebar, with the id of the edited item. `name` is null for the overview. */
export function choosePanel({ document, selection, view }: EditorState): { name: PanelName | null; id: string } {
  const overlay = view.editedOverlayKind && getSelectedOverlay(selection);
  const byPriority: [PanelName, string | boolean | null][] = [
    ['crop', view.isCropMode],
    ['zoom', selection.selectedZoomId],
    ...(overlay ? [[overlay.kind, overlay.id] as [PanelName, string]] : []),
    ['card', selection.selectedFillerBlockId],
    ['captions', view.captionSettingsOpen && canTranscribe(document)],
    ['audio', selection.selectedAudioSegmentId],
    ['trim', view.pendingSegmentTrim?.segmentId ?? null],
    ['clip', selection.selectedSegmentId],
    ['camera', selection.selectedCameraSegmentId],
  ];
  const [name = null, subject] = byPriority.find(([, condition]) => condition) ?? [];
  return { name, id: typeof subject === 'string' ? subject : '' };
}
