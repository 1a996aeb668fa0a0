export const SAMPLE_RATE = 48_000;
export const CHANNEL_COUNT = 2;

/** Message of the abort error of the audio stage. */
export const AUDIO_CANCELLED = 'Export cancelled.';

export const createOfflineContext = (seconds: number): OfflineAudioContext =>
  new OfflineAudioContext(CHANNEL_COUNT, Math.max(1, Math.ceil(SAMPLE_RATE * seconds - 1e-6)), SAMPLE_RATE);
