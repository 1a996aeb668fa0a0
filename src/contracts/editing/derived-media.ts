/** A request for a recording's waveform, which the timeline draws. The page chooses the id. */
export interface WaveformRequest {
  requestId: string;
  sourcePath: string;
}

export interface PlaybackProxyRequest extends WaveformRequest {
  durationSeconds: number;
}

export interface Waveform {
  artifactPath: string;
  cacheHit: boolean;
}

export interface PlaybackProxy {
  proxyPath: string;
  playbackUrl: string;
  cacheHit: boolean;
}

export interface DerivedMediaProgress {
  requestId: string;
  kind: 'waveform' | 'proxy';
  phase: string;
  /** Progress from 0 to 1. */
  progress: number;
}

export interface DerivedMediaCacheInfo {
  bytesUsed: number;
  byteLimit: number;
  activeJobs: number;
}
