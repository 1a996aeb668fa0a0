import { defineIncoming, definePushes, everyRole, signature } from './define';

export const mediaIncoming = defineIncoming({
  'media:ensure-audio-waveform': { member: 'ensureAudioWaveform', call: signature<(input: unknown) => unknown>(1) },
  'media:ensure-playback-proxy': { member: 'ensurePlaybackProxy', call: signature<(input: unknown) => unknown>(1) },
  'media:cancel-derived-job': { member: 'cancelDerivedMediaJob', call: signature<(requestId: string) => unknown>(1) },
  'media:derived-cache-info': { member: 'getDerivedMediaCacheInfo', call: signature<() => unknown>() },
  'media:clear-derived-cache': { member: 'clearDerivedMediaCache', call: signature<() => unknown>() },
  'media-server:get-origin': { member: 'getMediaServerOrigin', call: signature<() => unknown>() },
  'media:extract-transcript-audio': {
    member: 'extractTranscriptAudio',
    ...everyRole,
    call: signature<(inputPath: string) => unknown>(1),
  },
  'transcript:generate': {
    member: 'transcriptGenerate',
    ...everyRole,
    call: signature<(wavPaths: string[]) => unknown>(1),
  },
  'transcript:cancel': { member: 'transcriptCancel', call: signature<() => unknown>() },
  'transcript:installed': { member: 'transcriptInstalled', call: signature<() => unknown>() },
});

export const mediaPushes = definePushes({
  'media:derived-progress': { member: 'onDerivedMediaProgress', call: signature<(progress: unknown) => void>(1) },
  'transcript:progress': { member: 'onTranscriptProgress', call: signature<(progress: unknown) => void>(1) },
});
