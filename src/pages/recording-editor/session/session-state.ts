import type { WaveformState } from '../timeline/waveform/waveform-artifact';

interface MediaDevice {
  deviceId: string;
  label: string;
}

/** The part of the editor's view state that its session keeps. */
export interface SessionViewState {
  readonly isOpeningMedia: boolean;
  /** The editor couldn't load the work that it was opened with. The main process keeps that until an editor shows it. */
  readonly hasFailedToLaunch: boolean;
  /** Grows whenever another recording or project is loaded. Work that began under an older one drops its result. */
  readonly loadGeneration: number;
  /** The load generation of a fresh recording whose transcript is to be made without being asked for. */
  readonly autoTranscriptGeneration: number | null;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** The editor was reopened after a crash. It makes no playback proxies until the user asks for them. */
  readonly recoveryMode: boolean;
  readonly isImportingProjectClip: boolean;
  readonly pendingWaveformJobCount: number;
  /** For each source. */
  readonly audioWaveformStates: readonly WaveformState[];
  /** By clip id. */
  readonly voiceoverWaveformStates: Readonly<Record<string, WaveformState>>;
  /** For each source, a lighter copy of its pictures that the preview plays in its place. */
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
