/*
 * Runs the voiceover recorder together with its overlays in a real browser. Each test starts a
 * take at 2 seconds, after a real countdown, and then checks what the user sees and what the
 * editor holds. Devices are replaced at `getUserMedia`, so the recorder's own opening, recording
 * and closing code still runs.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getActions } from '../actions/editor-actions';
import { listenForEditorKeys } from '../actions/editor-keys';
import { rangesOf } from '../testing/sample-editor';
import { editorWith } from '../transcript/testing/transcripts';
import { VoiceoverOverlays } from './voiceover-overlays';
import { createVoiceoverRecorder } from './voiceover-recorder';

// The spies sit on objects that the whole page shares, so they would otherwise carry over into the
// next test.
afterEach(() => {
  vi.restoreAllMocks();
});

test('Escape ends the countdown to a take, and nothing else', async () => {
  const editor = editorWith(null, { hasRecordedAudio: false });
  // The editor's own shortcuts listen as well, so the test can show that Escape reaches the
  // countdown without also clearing the selection.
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
  // The camera is requested before the countdown and the microphone only after it, so during the
  // countdown this rejection concerns the camera alone.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'OverconstrainedError'));
  const { start, stop } = createVoiceoverRecorder(editor, async () => {});
  await render(<VoiceoverOverlays editor={editor} onStop={stop} />);
  start(2);
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent("Recording without the camera. The camera could not be opened. It isn't connected.");
  // A missing camera does not end the take, which goes on with sound only.
  expect(editor.getView().voiceover.phase).toBe('countdown');
  // Stopping during the countdown abandons the take, so it does not go on to open the microphone.
  stop();
});

/** Creates a moving picture and a tone, as a fake camera and microphone. */
function openDevices() {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d')!;
  // A canvas stream delivers new frames only when something is drawn, so the drawing has to go on
  // for as long as the camera is in use.
  const drawing = setInterval(() => context.fillRect(0, 0, Math.random() * 100, 100), 20);
  onTestFinished(() => clearInterval(drawing));
  const sound = new AudioContext();
  const microphone = sound.createMediaStreamDestination();
  const tone = new OscillatorNode(sound);
  tone.connect(microphone);
  tone.start();
  return { camera: canvas.captureStream(), microphone: microphone.stream };
}

/**
 * Waits until the recorder has handed out some data. It was started without a time slice and would
 * deliver nothing before it stops, hence the repeated `requestData`. The added listener works
 * beside the recorder's own handler, which still collects the same chunks.
 */
async function untilRecorded(recorder: MediaRecorder): Promise<void> {
  let bytes = 0;
  recorder.addEventListener('dataavailable', ({ data }) => {
    bytes += data.size;
  });
  await vi.waitFor(() => {
    recorder.requestData();
    expect(bytes).toBeGreaterThan(0);
  });
}

test('a camera that is unplugged during a take is reported, and shown until then', async () => {
  const editor = editorWith(null, { hasRecordedAudio: false });
  editor.setView({ selectedVoiceoverCameraId: 'camera' });
  const { camera, microphone } = openDevices();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (wanted) =>
    wanted?.video ? camera : microphone,
  );
  // The spy lets the real `start` run and only collects the recorders it is called on, in a list
  // that fills up later.
  const recorders = vi.spyOn(MediaRecorder.prototype, 'start').mock.contexts as MediaRecorder[];
  const { start, stop, onPlaybackMediaStarted } = createVoiceoverRecorder(editor, async () => {});
  await render(<VoiceoverOverlays editor={editor} onStop={stop} />);
  start(2);
  // The countdown alone takes three seconds, so the wait needs a longer limit than the default.
  await vi.waitFor(() => expect(editor.getView().voiceover.phase).toBe('recording'), 10_000);
  // Ignored before the recording phase, so it has to come after the wait above. It lets the
  // recorders start without waiting for the arming time to pass.
  onPlaybackMediaStarted();
  await vi.waitFor(() => expect(recorders).toHaveLength(2));
  // Both need data before the camera is cut off, because a recorder without chunks yields null and
  // the clip would have no camera.
  await Promise.all(recorders.map(untilRecorded));

  // Moves the end of the clip to 5, so the camera is lost three seconds after the start at 2.
  editor.store.seekCurrentTime(5);
  for (const track of camera.getTracks()) track.stop();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The camera was disconnected.');
  editor.store.seekCurrentTime(9);
  stop();
  // The voice goes on to 9, while the camera keeps only its first three seconds, 2 to 5.
  await vi.waitFor(() => expect(rangesOf(editor.getDocument().voiceoverSegments)).toEqual([[2, 9]]));
  expect(rangesOf(editor.getDocument().cameraSegments)).toEqual([[2, 5]]);
});
