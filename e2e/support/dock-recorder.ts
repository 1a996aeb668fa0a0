/*
 * Drives a recording by evaluating scripts in the dock's page, where requests go through
 * `pageBridge` and the global `testRecording` collects cursor points and status events. `start`
 * adds the listeners once per page and empties the collected data, so it has to run before the
 * other methods, which read that object. Pausing and resuming wait for the matching status event,
 * and `stop` joins the collected points with the recorder's result.
 */
import type { Rectangle } from '../../src/contracts/base/geometry';
import type { CursorPoint } from '../../src/contracts/capture/cursor-data';
import type { NativeRecordingConfig, NativeRecordingResult } from '../../src/contracts/capture/recording';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';

/** Records in the page everything that the dock stores about a recording. */
const LISTEN = `(() => {
  const recording = (window.testRecording ??= {});
  if (!recording.isListening) {
    pageBridge.onCursorPositionBatch((points) => recording.isPaused || recording.positions.push(...points));
    pageBridge.onSckStatus((event) => {
      recording.events.push(event);
      if (event.status === 'paused') recording.isPaused = true;
      if (event.status === 'resumed') recording.isPaused = false;
    });
  }
  Object.assign(recording, { isListening: true, isPaused: false, positions: [], events: [] });
})()`;

/**
 * Builds the source of a promise that checks every 4 ms for an event with this status. `seen`
 * holds the number of events at its creation, so an earlier pause doesn't count, but the promise
 * has to exist before the request that causes the event.
 */
const untilReported = (status: string) => `new Promise((resolve) => {
  const seen = testRecording.events.length;
  const timer = setInterval(() => {
    if (!testRecording.events.slice(seen).some((event) => event.status === '${status}')) return;
    clearInterval(timer);
    resolve();
  }, 4);
})`;

/** Records through the dock's page, with the same requests as the dock. */
export class DockRecorder {
  constructor(private readonly dock: RemoteWindow) {}

  /** Starts a recording. Resolves with the video's path. */
  async start(config: NativeRecordingConfig, captureRect: Rectangle | null = null): Promise<string> {
    await this.dock.evaluate(LISTEN);
    const call = `pageBridge.sckStart(${JSON.stringify(config)}).then(async ({ outputPath }) => {
      await pageBridge.startCursorTracking(${JSON.stringify(captureRect)});
      return outputPath;
    })`;
    return (await this.dock.evaluate(call)) as string;
  }

  async pause(): Promise<void> {
    await this.dock.evaluate(`(async () => {
      const paused = ${untilReported('paused')};
      await pageBridge.sckPause();
      await paused;
      await pageBridge.pauseCursorTracking();
    })()`);
  }

  async resume(): Promise<void> {
    // The listener clears `isPaused` on the `resumed` event. Cursor tracking resumes after that,
    // so its new points aren't dropped.
    await this.dock.evaluate(`(async () => {
      const resumed = ${untilReported('resumed')};
      await pageBridge.sckResume();
      await resumed;
      await pageBridge.resumeCursorTracking();
    })()`);
  }

  /** Counts the clicks in the cursor track that have both a press and a release. */
  countClicks = async () =>
    Number(
      await this.dock.evaluate(
        'testRecording.positions.filter(({ pressed }, index, all) => !pressed && all[index - 1]?.pressed).length',
      ),
    );

  async stop(): Promise<NativeRecordingResult & { positions: CursorPoint[] }> {
    // While the recording is paused, the tail is dropped, just as the listener drops batches that
    // arrive in a pause.
    return (await this.dock.evaluate(`(async () => {
      const tail = await pageBridge.stopCursorTracking();
      if (!testRecording.isPaused) testRecording.positions.push(...tail);
      return { ...(await pageBridge.sckStop()), positions: testRecording.positions };
    })()`)) as NativeRecordingResult & { positions: CursorPoint[] };
  }
}
