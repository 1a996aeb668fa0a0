import type { OutputTime } from '#contracts/base/time-axes';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { describeCameraError } from '#page-services/media/describe-camera-error';
import { createManagedObjectUrl } from '#page-services/media/managed-object-urls';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getActions } from '../actions/editor-actions';
import { overlapsAny } from '../document/pieces';
import type { Editor } from '../editor/editor';
import { getAudioTrackMode, getVoiceoverEndLimit, hasAudioTrack } from '../editor/editor-state';
import { addVoiceover, findFreeStart, fitTake, LEAST_ROOM_SECONDS } from './place-take';
import { openCamera, openMicrophone, type TakeRecorder } from './take-recorder';

const COUNTDOWN = [3, 2, 1];
/** Longest time that the recording waits for the video to start playing. */
const LONGEST_ARMING_MS = 400;

const NOTICES = {
  ownSound: "Delete the recording's own audio from the timeline to add a voiceover.",
  noSpace: 'No space to add voiceover at this timestamp.',
  noMicrophone: 'Microphone unavailable. Allow Lumarek to use it in System Settings, under Privacy & Security.',
  microphoneStopped: 'Microphone stopped before voiceover recording could start.',
  cameraLost: 'The camera was disconnected. What the camera has recorded until now is kept.',
  overlap: 'Voiceover clip overlaps an existing clip and was discarded.',
  notOnDisk: "The voiceover couldn't be written to disk. Free some space, then save the project.",
};

/** A take: one recording of a voiceover, from its countdown until its clip is on the track. */
interface Take {
  /** Aborted when the recording of a voiceover ends for any reason. All opened devices are then closed. */
  signal: AbortSignal;
  abandon(): void;
  mediaStarted: PromiseWithResolvers<void>;
  stopped: PromiseWithResolvers<void>;
}

interface RecordedClip extends Span<OutputTime> {
  id: string;
  /** Time after which the camera was disconnected, or Infinity. */
  cameraSeconds: number;
}

const delay = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

function onTakeEnd({ signal }: Take, release: () => void): void {
  if (signal.aborted) release();
  else signal.addEventListener('abort', release);
}

/**
 * Waits for a device, and closes it when the voiceover's recording ends. Returns null if the device can't be opened, and
 * then calls `onFailure` if the recording still wants it.
 */
async function openForTake(
  take: Take,
  opening: Promise<TakeRecorder>,
  onFailure: (error: unknown) => void,
): Promise<TakeRecorder | null> {
  try {
    const recorder = await opening;
    onTakeEnd(take, recorder.stop);
    return recorder;
  } catch (error) {
    console.warn('[voiceover] A device could not be opened:', error);
    if (!take.signal.aborted) onFailure(error);
    return null;
  }
}

/** @param writeMediaFiles writes recordings that exist only in the page's memory to files, which survive a crash. */
export function createVoiceoverRecorder(editor: Editor, writeMediaFiles: () => Promise<unknown>) {
  const { store } = editor;
  const { transport } = getActions(editor);
  let current: Take | null = null;

  const showNotice = (voiceoverNotice: string | null) => editor.setView({ voiceoverNotice });
  const reportLostCamera = (reason: string) => showNotice(`Recording without the camera. ${reason}`);
  const getLimit = (startTime: OutputTime) => getVoiceoverEndLimit(editor.getDocument(), startTime);
  const moveTo = (time: OutputTime) => {
    transport.seekFromTimeline(editor.getTimeMaps().timelineToSourceTime(time), { timelineTime: time });
    transport.endHover();
  };

  /**
   * Plays the video and records until the user stops, the free time ends or the microphone is disconnected. Returns
   * null if the recording never started.
   */
  async function record(
    take: Take,
    startTime: OutputTime,
    microphone: TakeRecorder,
    camera: TakeRecorder | null,
  ): Promise<RecordedClip | null> {
    moveTo(startTime);
    editor.selection.resetAllSelections();
    let clip = { id: crypto.randomUUID(), startTime, endTime: startTime };
    let cameraSeconds = Infinity;
    editor.setView({ voiceover: { phase: 'recording', clip } });
    store.setIsPlaying(true);

    const extendClip = () => {
      const limit = getLimit(startTime);
      const time = transport.getPlayheadOutputTime();
      const isAtLimit = time >= limit - TIME_TOLERANCE_SECONDS;
      clip = { ...clip, endTime: isAtLimit ? limit : clamp(time, clip.endTime, limit) };
      editor.setView({ voiceover: { phase: 'recording', clip } });
      if (isAtLimit || !store.getSnapshot().isPlaying) take.stopped.resolve();
    };
    const stopExtending = store.subscribe(extendClip);
    onTakeEnd(take, stopExtending);

    await Promise.race([take.mediaStarted.promise, take.stopped.promise, delay(LONGEST_ARMING_MS)]);
    if (take.signal.aborted) return null;
    const hasBegun = microphone.start();
    if (hasBegun) {
      if (camera?.start()) {
        void camera.recording.then(() => {
          if (editor.getView().voiceover.phase !== 'recording') return;
          cameraSeconds = clip.endTime - startTime;
          showNotice(NOTICES.cameraLost);
        });
      } else if (camera) {
        camera.stop();
        reportLostCamera('The camera delivers no picture.');
      }
      await Promise.race([take.stopped.promise, microphone.recording]);
      if (take.signal.aborted) return null;
    }
    // Pausing reports the exact time of the last frame, which becomes the end of the clip.
    store.setIsPlaying(false);
    stopExtending();
    microphone.stop();
    camera?.stop();
    editor.setView({ voiceover: { phase: 'saving', clip } });
    if (!hasBegun) showNotice(NOTICES.microphoneStopped);
    return hasBegun ? { ...clip, cameraSeconds } : null;
  }

  function addRecordedClip(recorded: RecordedClip, sound: Blob, video: Blob | null): void {
    const span = fitTake(editor.getDocument(), recorded);
    if (!span) return;
    if (overlapsAny(span, editor.getDocument().voiceoverSegments)) {
      showNotice(NOTICES.overlap);
      return;
    }
    const clip = { id: recorded.id, ...span, audioUrl: createManagedObjectUrl(sound) };
    const cameraUrl = video && createManagedObjectUrl(video);
    editor.edit((document) => addVoiceover(document, clip, cameraUrl, recorded.cameraSeconds), {
      history: 'immediate',
    });
    trackEvent('recording_voiceover_added');
    writeMediaFiles().catch((error) => {
      console.error('Failed to persist voiceover for native waveform extraction:', error);
      showNotice(NOTICES.notOnDisk);
    });
  }

  async function recordVoiceover(take: Take, startTime: OutputTime): Promise<void> {
    // Opens the camera before the countdown, because cameras need some seconds to adjust.
    const cameraId = editor.getView().selectedVoiceoverCameraId;
    const openingCamera =
      cameraId === null
        ? null
        : openForTake(take, openCamera(cameraId), (error) => reportLostCamera(describeCameraError(error)));
    for (const count of COUNTDOWN) {
      editor.setView({ voiceover: { phase: 'countdown', count } });
      await delay(1000);
      if (take.signal.aborted) return;
    }
    const openingMicrophone = openMicrophone(editor.getView().selectedMicrophoneId);
    const microphone = await openForTake(take, openingMicrophone, () => showNotice(NOTICES.noMicrophone));
    const camera = microphone && (await openingCamera);
    if (!microphone || take.signal.aborted) return;

    const clip = await record(take, startTime, microphone, camera);
    if (!clip) return;
    const [sound, video = null] = await Promise.all([microphone.recording, camera?.recording]);
    if (sound && !take.signal.aborted) addRecordedClip(clip, sound, video);
  }

  function beginTake(): Take {
    const controller = new AbortController();
    const take: Take = {
      signal: controller.signal,
      abandon: () => controller.abort(),
      mediaStarted: Promise.withResolvers(),
      stopped: Promise.withResolvers(),
    };
    const { loadGeneration } = editor.getView();
    onTakeEnd(
      take,
      editor.subscribe(() => editor.getView().loadGeneration !== loadGeneration && take.abandon()),
    );
    onTakeEnd(take, () => {
      current = null;
      take.stopped.resolve();
      editor.setView({ voiceover: { phase: 'idle' } });
    });
    return take;
  }

  return {
    /** Counts down, then records from the given time. The default is the playhead. */
    start(time?: OutputTime): void {
      if (current || editor.getDocument().videoSrc === null) return;
      editor.finishPendingWork();
      const state = editor.getState();
      const startTime = findFreeStart(state.document, time ?? transport.getPlayheadOutputTime());
      if (getAudioTrackMode(state) === 'video' && hasAudioTrack(state)) showNotice(NOTICES.ownSound);
      else if (getLimit(startTime) - startTime < LEAST_ROOM_SECONDS) showNotice(NOTICES.noSpace);
      else {
        trackEvent('recording_voiceover_started');
        showNotice(null);
        moveTo(startTime);
        current = beginTake();
        void recordVoiceover(current, startTime).finally(current.abandon);
      }
    },

    /** Ends the recording and keeps it. During the countdown, there is nothing to keep. */
    stop(): void {
      if (editor.getView().voiceover.phase === 'countdown') current?.abandon();
      else current?.stopped.resolve();
    },
    /** Closes the devices and discards the recording. */
    abandon: (): void => current?.abandon(),

    onPlaybackMediaStarted(): void {
      if (editor.getView().voiceover.phase === 'recording') current?.mediaStarted.resolve();
    },
  };
}
