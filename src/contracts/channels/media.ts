/*
 * Declares the calls that derive waveforms, playback proxies and transcripts from media files, and
 * the events that report their progress. A request's result comes back as the return value of its
 * call, while progress arrives separately through the pushes. Derived jobs are cancelled by
 * request id, but `transcript:cancel` takes no argument and so can't name one transcript among
 * several.
 */
import type { LocalMediaServerInfo } from '../application/media-server';
import type {
  DerivedMediaCacheInfo,
  DerivedMediaProgress,
  PlaybackProxy,
  PlaybackProxyRequest,
  Waveform,
  WaveformRequest,
} from '../editing/derived-media';
import type { TranscriptProgress } from '../project/transcript';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/**
 * A transcript takes two steps: `media:extract-transcript-audio` turns one input path into another
 * path, and `transcript:generate` takes a list of such WAV paths. The answer is bytes, so the
 * caller has to decode them to text and then parse the JSON.
 */
export const mediaIncoming = defineIncoming({
  'media:ensure-audio-waveform': {
    member: 'ensureAudioWaveform',
    call: signature<(request: WaveformRequest) => Waveform>(1),
  },
  'media:ensure-playback-proxy': {
    member: 'ensurePlaybackProxy',
    call: signature<(request: PlaybackProxyRequest) => PlaybackProxy>(1),
  },
  /** Makes a video that the user has chosen readable for pages. Returns its path, or that of a copy. */
  'media:import-video': { member: 'importVideoFile', call: signature<(filePath: string) => string>(1) },
  'media:cancel-derived-job': { member: 'cancelDerivedMediaJob', call: signature<(requestId: string) => void>(1) },
  'media:derived-cache-info': { member: 'getDerivedMediaCacheInfo', call: signature<() => DerivedMediaCacheInfo>() },
  'media:clear-derived-cache': { member: 'clearDerivedMediaCache', call: signature<() => void>() },
  'media-server:get-origin': { member: 'getMediaServerOrigin', call: signature<() => LocalMediaServerInfo>() },
  'media:extract-transcript-audio': {
    member: 'extractTranscriptAudio',
    ...everyRole,
    call: signature<(inputPath: string) => string>(1),
  },
  /** Returns a `TranscriptResult` as JSON, which the main process doesn't parse. */
  'transcript:generate': {
    member: 'transcriptGenerate',
    ...everyRole,
    call: signature<(wavPaths: string[]) => Uint8Array>(1),
  },
  'transcript:cancel': { member: 'transcriptCancel', call: signature<() => void>() },
  'transcript:installed': { member: 'transcriptInstalled', call: signature<() => boolean>() },
});

/**
 * Both events go through one member each, whatever job they concern, so a listener has to tell
 * jobs apart by what the progress object holds.
 */
export const mediaPushes = definePushes({
  'media:derived-progress': {
    member: 'onDerivedMediaProgress',
    call: signature<(progress: DerivedMediaProgress) => void>(1),
  },
  'transcript:progress': { member: 'onTranscriptProgress', call: signature<(progress: TranscriptProgress) => void>(1) },
});
