import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getActions } from '../actions/editor-actions';
import { listenForEditorKeys } from '../actions/editor-keys';
import { editorWith } from '../transcript/testing/transcripts';
import { VoiceoverOverlays } from './voiceover-overlays';
import { createVoiceoverRecorder } from './voiceover-recorder';

afterEach(() => {
  vi.restoreAllMocks();
});

test('Escape ends the countdown to a take, and nothing else', async () => {
  const editor = editorWith(null, { hasRecordedAudio: false });
  const stopListening = listenForEditorKeys(editor, { undo() {}, redo() {}, save() {} });
  const { start, stop } = createVoiceoverRecorder(editor, async () => {});
  await render(<VoiceoverOverlays editor={editor} onStop={stop} />);
  editor.selection.selectSegment('whole');
  start(2);
  const countdown = page.getByRole('timer');
  await expect.element(countdown).toBeVisible();

  await userEvent.keyboard('{Escape}');
  await expect.element(countdown).not.toBeInTheDocument();
  expect(editor.getView().voiceover.phase).toBe('idle');
  expect(editor.getSelection().selectedSegmentId).toBe('whole');
  expect(getActions(editor).transport.getPlayheadOutputTime()).toBe(2);
  stopListening();
});

test('a camera that can not be opened is reported during the countdown', async () => {
  const editor = editorWith(null, { hasRecordedAudio: false });
  editor.setView({ selectedVoiceoverCameraId: 'gone' });
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'OverconstrainedError'));
  const { start, stop } = createVoiceoverRecorder(editor, async () => {});
  await render(<VoiceoverOverlays editor={editor} onStop={stop} />);
  start(2);
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent("Recording without the camera. The camera could not be opened. It isn't connected.");
  expect(editor.getView().voiceover.phase).toBe('countdown');
  stop();
});
