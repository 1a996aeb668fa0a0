/** Media that is made from a recording to edit it faster. Each request has an id of the page's own. */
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
  /** 0 to 1. */
  progress: number;
}

export interface DerivedMediaCacheInfo {
  bytesUsed: number;
  byteLimit: number;
  activeJobs: number;
}
