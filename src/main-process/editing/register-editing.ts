/*
 * Joins the editing modules to the rest of the main process in one call. It first hands their
 * shared objects and window functions to the common services, then runs the register function of
 * each editing area. It keeps no state and returns nothing.
 */
import { provideServices } from '../services';
import { registerCaptureEditor } from './capture-editor';
import { registerCaptureFileRequests } from './capture-files/capture-file-requests';
import { closeEditors, isEditorWindow } from './editor-windows';
import { derivedMediaManager } from './media/derived-media';
import { registerMediaRequests } from './media/media-requests';
import { editFinishedFile, showProjectInEditor } from './open-from-library';
import { registerOpenRecording } from './open-recording';
import { openScreenshot } from './open-screenshot';
import { openProjectBundle } from './project-bundle';
import { registerProjectRequests } from './projects/project-requests';
import { registerRecordingEditor } from './recording-editor';
import { editorRecovery, registerRecoveryRequests } from './recovery/recovery-requests';
import { continueRecoverySession } from './recovery/reopen-editor';
import { registerTranscriptRequests, transcripts } from './speech/transcript-requests';
import { maintenance } from './sweeps';

/** Registers the services and message channels for the editors. */
export function registerEditing(): void {
  // Code outside the editors can reach these entries through `services` without importing the
  // editing modules. `continueRecoverySession` can be called without an id: it then takes the
  // latest unsaved work, and returns false if there is none or its editor can't be opened.
  provideServices({
    derivedMedia: derivedMediaManager,
    editorRecovery,
    maintenance,
    transcripts,
    editorWindows: {
      openProjectBundle,
      showProjectInEditor,
      editFinishedFile,
      openScreenshot,
      continueRecoverySession,
      isEditorWindow,
      closeEditors,
    },
  });
  registerRecordingEditor();
  registerOpenRecording();
  registerCaptureEditor();
  registerCaptureFileRequests();
  registerRecoveryRequests();
  registerProjectRequests();
  registerMediaRequests();
  registerTranscriptRequests();
}
