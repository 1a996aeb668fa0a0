import { provideServices } from '../services';
import { createCaptureEditorWindow, getOpenCapture, registerCaptureEditor } from './capture-editor';
import { derivedMedia } from './derived-media';
import { editorRecovery } from './editor-recovery';
import { openProjectBundle } from './project-bundle';
import { registerRecordingEditor } from './recording-editor';
import { maintenance } from './sweeps';
import { transcripts } from './transcripts';

/** Provides this area's services to the others and answers its channels. */
export function registerEditing(): void {
  provideServices({
    derivedMedia,
    editorRecovery,
    maintenance,
    transcripts,
    editorWindows: {
      openProjectBundle,
      createCaptureEditorWindow,
      // There are no recovery sessions yet.
      continueRecoverySession: async () => false,
      get captureManifestPath() {
        return getOpenCapture()?.manifestPath ?? null;
      },
    },
  });
  registerRecordingEditor();
  registerCaptureEditor();
}
