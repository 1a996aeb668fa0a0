/*
 * Builds a complete recording project in the browser, without any media files. Still pictures are
 * drawn on canvases and encoded to WebM, and the resulting object URLs become the sources of the
 * screen and the optional camera. The cursor track, the clip and the separately exported waveform
 * all take their length from the same constant, so that they line up on the timeline.
 */
import { BufferTarget, CanvasSource, Output, WebMOutputFormat } from 'mediabunny';
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { createRecordingProject, type RecordingProjectState } from '../document/recording-project';
import { layOutCamera } from '../session/launch/lay-out-recording';
import type { WaveformState } from '../timeline/waveform/waveform-artifact';

/**
 * Gives four frames of 12 seconds, 480 cursor points and 1536 waveform samples. It should stay a
 * multiple of 12: with 50, a fifth frame would start at 48 and make the video last 60 seconds.
 */
const SECONDS = 48;

/** Encodes a video that shows a single picture. */
async function encodeStill(canvas: OffscreenCanvas): Promise<string> {
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() });
  const source = new CanvasSource(canvas, { codec: 'vp8', bitrate: 8e6 });
  output.addVideoTrack(source);
  await output.start();
  for (let time = 0; time < SECONDS; time += 12) await source.add(time, 12);
  // The buffer is complete only after this call, so the blob must be created afterwards.
  await output.finalize();
  return URL.createObjectURL(new Blob([output.target.buffer!], { type: 'video/webm' }));
}

function drawSpeaker(): OffscreenCanvas {
  const context = new OffscreenCanvas(640, 480).getContext('2d')!;
  context.fillStyle = '#C9D3E6';
  context.fillRect(0, 0, 640, 480);
  context.fillStyle = '#56658A';
  context.ellipse(320, 200, 86, 100, 0, 0, 2 * Math.PI);
  // The second ellipse starts at its rightmost point, 320 + 200 = 520, so moving there begins a
  // separate shape without a line from the head. Its center lies below the canvas, which leaves
  // just the shoulders visible, from y = 320 down.
  context.moveTo(520, 500);
  context.ellipse(320, 500, 200, 180, 0, 0, 2 * Math.PI);
  context.fill();
  return context.canvas;
}

/** Creates a track on which the cursor rests, with two clicks at each of three places. */
const createCursorTrack = (): CursorPoint[] =>
  Array.from({ length: SECONDS * 10 }, (_, tenth) => ({
    x: 0.42 + 0.001 * Math.floor(tenth / 10),
    y: 0.5,
    timestamp: tenth * 100,
    pressed: [90, 110, 240, 262, 380, 398].includes(tenth),
  }));

/** Waveform that resembles spoken sentences. */
export const SAMPLE_WAVEFORM: WaveformState = {
  status: 'ready',
  artifact: {
    durationSeconds: SECONDS,
    levels: [
      {
        bucketSeconds: 1 / 32,
        samples: Float32Array.from(
          { length: SECONDS * 32 },
          (_, at) => 0.2 * Math.abs(Math.sin(at / 3.7) * Math.sin(at / 11)) * Math.max(0, Math.sin(at / 23) + 0.7),
        ),
      },
    ],
  },
};

/** Creates a new recording, as the editor opens it after the user has stopped recording. */
export async function createSampleRecording(hasCamera: boolean): Promise<RecordingProjectState> {
  const videoSrc = await encodeStill(await drawSampleScreen());
  const videoSegments = [{ id: 'whole', startTime: 0, endTime: SECONDS, speed: 1 }];
  // The speaker is drawn and encoded only when a camera is wanted, since encoding takes time.
  const cameraSegments = hasCamera ? layOutCamera(videoSegments, await encodeStill(drawSpeaker()), {}) : [];
  // The new project comes first, so that the sample's values replace its defaults and the other
  // fields keep theirs.
  return {
    ...createRecordingProject(),
    videoSrc,
    videoSources: [videoSrc],
    duration: SECONDS,
    videoSegments,
    cursorData: { positions: createCursorTrack(), screenWidth: 1920, screenHeight: 1080 },
    hasRecordedAudio: true,
    audioTrackEnabled: true,
    cameraSegments,
    cameraSettingsById: Object.fromEntries(cameraSegments.map(({ id }) => [id, DEFAULT_CAMERA_SETTINGS])),
  };
}
