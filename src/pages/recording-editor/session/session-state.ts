import type { WaveformState } from '../timeline/waveform/waveform-artifact';

interface MediaDevice {
  deviceId: string;
  label: string;
}

/** Part of the editor's view state about loading, undo, media files and recording devices. */
export interface SessionViewState {
  readonly isOpeningMedia: boolean;
  /**
   * True if the editor couldn't load the work that it was opened with. The main process keeps that work until an editor
   * has loaded it.
   */
  readonly hasFailedToLaunch: boolean;
  /** Incremented when another recording or project is loaded. Jobs that started earlier then discard their results. */
  readonly loadGeneration: number;
  /** Value of `loadGeneration` for a new recording whose transcript is generated automatically, otherwise null. */
  readonly autoTranscriptGeneration: number | null;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /**
   * True if the editor was reopened after a crash. Playback proxies are then created only when the user asks for them.
   */
  readonly recoveryMode: boolean;
  readonly isImportingProjectClip: boolean;
  readonly pendingWaveformJobCount: number;
  /** Waveforms of the video's sound, by the index of the video file. */
  readonly audioWaveformStates: readonly WaveformState[];
  /** Waveforms of the voiceovers, by clip id. */
  readonly voiceoverWaveformStates: Readonly<Record<string, WaveformState>>;
  /**
   * URLs of the playback proxies, by the index of the video file. The preview plays these smaller copies instead of the
   * videos.
   */
  readonly proxyUrls: readonly (string | undefined)[];
  readonly microphones: readonly MediaDevice[];
  readonly cameras: readonly MediaDevice[];
  readonly isEnumeratingDevices: boolean;
  readonly selectedMicrophoneId: string | null;
  readonly selectedVoiceoverCameraId: string | null;
}

export const INITIAL_SESSION_VIEW_STATE: SessionViewState = {
  isOpeningMedia: true,
  hasFailedToLaunch: false,
  loadGeneration: 0,
  autoTranscriptGeneration: null,
  canUndo: false,
  canRedo: false,
  recoveryMode: false,
  isImportingProjectClip: false,
  pendingWaveformJobCount: 0,
  audioWaveformStates: [],
  voiceoverWaveformStates: {},
  proxyUrls: [],
  microphones: [],
  cameras: [],
  isEnumeratingDevices: false,
  selectedMicrophoneId: null,
  selectedVoiceoverCameraId: null,
};
