/*
 * Connects the app's pages to the native recorder: checks what a page sends, chooses the output
 * file and ties the recording to the life of the page that began it. A start request passes
 * through the settings check, then gets a file name, then reaches the recorder, with a watch on
 * the page from before the first wait. The recording itself is held by the recorder module; the
 * state kept here is the function that ends the current watch. Other parts of the main process use
 * the exported service, while pages use the registered channels.
 */
import type { WebContents } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import type { NativeCaptureCapabilities, NativeRecordingConfig, SCKStatusEvent } from '#contracts/capture/recording';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import type { ScreenRecorderService } from '../../services/recording';
import { normalizeRecordingResolution } from '../../shell/ipc/argument-validators';
import { onPageEnd } from '../../shell/ipc/on-page-end';
import { registerIpc, sendToPage } from '../../shell/ipc/register-ipc';
import { readRectangle } from '../desktop/read-rectangle';
import { getNativeMicrophoneDevices } from './microphone-devices';
import { nameRecordingFile } from './recordings-folder';
import {
  finishAbandonedRecording,
  getCurrentRecording,
  isSCKAvailable,
  pauseSCKRecording,
  resumeSCKRecording,
  setSCKStatusCallback,
  startSCKRecording,
  stopSCKRecording,
  terminateSCKRecording,
} from './sck-recorder';

const OLDEST_MACOS_WITH_MICROPHONE = 15;

/**
 * Compares the major version only: "15.1" gives 15 and passes, "14.7" gives 14 and doesn't. A text
 * without a leading number gives NaN, which fails the comparison.
 */
const isSCKMicrophoneAvailable = () =>
  isSCKAvailable() && Number.parseInt(process.getSystemVersion(), 10) >= OLDEST_MACOS_WITH_MICROPHONE;

const getNativeCaptureCapabilities = (): NativeCaptureCapabilities => ({
  sckAvailable: isSCKAvailable(),
  sckMicrophoneAvailable: isSCKMicrophoneAvailable(),
});

/**
 * Looks the dock up at each call, so a dock that was reopened during a recording gets the events
 * too. Without a live dock the event is dropped.
 */
function broadcastSCKStatus(event: SCKStatusEvent): void {
  const { dock } = appWindows;
  if (appState.isDev) console.log(`[sck-status] ${event.status}`, event.message ?? event.error ?? '');
  if (isLiveWindow(dock)) sendToPage(dock.webContents, 'sck:status', event);
}

const isAbsent = (value: unknown): value is null | undefined => value === null || value === undefined;

/**
 * Refuses NaN and infinity as well as texts like "60"; nothing is converted.
 */
function readNumber(config: Record<string, unknown>, name: 'windowId' | 'displayId' | 'fps'): number {
  const value = config[name];
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new Error(`The recording can't start: "${name}" must be a number, not ${JSON.stringify(value)}.`);
}

/** Checks the settings that a page has sent. Drops unknown fields and fields without a value. */
function readConfig(config: unknown): NativeRecordingConfig {
  if (!isJsonObject(config)) throw new Error("The recording can't start: its settings are missing.");
  const { type, resolution, cropRect, microphoneDeviceId } = config;
  const checkedResolution = normalizeRecordingResolution(resolution);
  if (type !== 'display' && type !== 'window')
    throw new Error(`"${type}" can't be recorded: only displays and windows.`);
  if (!checkedResolution) throw new Error(`The recording can't start: "${resolution}" is no resolution.`);
  if (!isAbsent(microphoneDeviceId) && typeof microphoneDeviceId !== 'string') {
    throw new Error("The recording can't start: the microphone must be named by its id.");
  }
  // A missing rectangle means no crop. One without an area, such as width 0, throws instead of
  // being ignored.
  const rectangle: Rectangle | null = isAbsent(cropRect) ? null : readRectangle(cropRect, 'cropRect');
  // Builds a new object from known fields, so an `outputPath` sent by a page can't get through.
  // Only the id that fits the type is read: a display recording drops a `windowId`. An empty
  // microphone id is left out like a missing one.
  return {
    type,
    ...(type === 'window' && { windowId: readNumber(config, 'windowId') }),
    ...(type === 'display' && { displayId: readNumber(config, 'displayId') }),
    ...(rectangle && { cropRect: rectangle }),
    fps: readNumber(config, 'fps'),
    resolution: checkedResolution,
    ...(microphoneDeviceId && { microphoneDeviceId }),
  };
}

/**
 * Ends the watch on the page of the latest successfully started recording. Does nothing before the
 * first.
 */
let forgetPage = () => {};

/** Starts a recording that ends with its page, because nothing else would stop it. */
async function startRecordingFor(page: WebContents, config: NativeRecordingConfig): Promise<{ outputPath: string }> {
  let isPageGone = false;
  // Watches before the first `await`, since the page can end while the file is being named. The
  // flag covers that time, when there is no recording to finish yet.
  const forget = onPageEnd(page, () => {
    isPageGone = true;
    void finishAbandonedRecording();
  });
  try {
    const outputPath = await nameRecordingFile('sck', 'mp4');
    if (isPageGone) throw new Error('The page has ended before its recording began.');
    await startSCKRecording({ ...config, outputPath });
    // Swaps the watches only after a successful start. If a second start is refused because a
    // recording is running, that recording keeps its own watch.
    forgetPage();
    forgetPage = forget;
    return { outputPath };
  } catch (error) {
    // A failed start drops only its own watch.
    forget();
    throw error;
  }
}

export const screenRecorder: ScreenRecorderService = {
  // A getter, so that readers see the present recording and not the one from when the module was
  // loaded.
  get recording() {
    return getCurrentRecording();
  },
  setSCKStatusCallback,
  broadcastSCKStatus,
  finishAbandonedRecording,
};

export function registerNativeRecording(): void {
  registerIpc('sck:available', isSCKAvailable);
  // The settings are checked before the page is watched or a file is named, so refused settings
  // leave nothing to undo.
  registerIpc('sck:start', ({ sender }, config) => startRecordingFor(sender, readConfig(config)));
  registerIpc('sck:stop', stopSCKRecording);
  registerIpc('sck:terminate', terminateSCKRecording);
  registerIpc('sck:pause', pauseSCKRecording);
  registerIpc('sck:resume', resumeSCKRecording);
  registerIpc('get-native-capture-capabilities', getNativeCaptureCapabilities);
  // Answers with an empty list where the recorder can't record a microphone, without running the
  // helper that lists them.
  registerIpc('get-native-microphone-devices', () => (isSCKMicrophoneAvailable() ? getNativeMicrophoneDevices() : []));
}
