import { type EncodedPacket, EncodedPacketSink, type InputVideoTrack } from 'mediabunny';
import { findFrameBefore, findFrameNear } from './frame-times';

interface Sample {
  timestampUs: number;
  durationUs: number;
  /** True if decoding can start at this sample. */
  isSync: boolean;
  isEmpty: boolean;
  /** True if the frame has transparent parts, which a decoder ignores. */
  hasAlpha: boolean;
}

export const toMicroseconds = (seconds: number): number => Math.round(seconds * 1_000_000);

async function describePacket(packet: EncodedPacket, track: InputVideoTrack, isVp9: boolean): Promise<Sample> {
  const isEmpty = packet.byteLength === 0;
  // Reads the frame type from the video data, because VP9 files often mark wrong key frames, or none.
  const typeInStream = isVp9 && !isEmpty ? await track.determinePacketType(packet).catch(() => null) : null;
  return {
    timestampUs: toMicroseconds(packet.timestamp),
    durationUs: toMicroseconds(packet.duration),
    isSync: !isEmpty && (typeInStream ?? packet.type) === 'key',
    isEmpty,
    hasAlpha: Boolean(packet.sideData.alphaByteLength),
  };
}

/** Times of a track's frames, and where decoding can start. Contains no picture data. */
export class SampleTable {
  private readonly frameTimesUs: number[];
  private readonly keyIndices: number[];
  private readonly keyTimesUs: number[];

  static async collect(track: InputVideoTrack, codec: string): Promise<SampleTable> {
    const isVp9 = codec.startsWith('vp09');
    const samples: Sample[] = [];
    for await (const packet of new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: !isVp9 })) {
      samples.push(await describePacket(packet, track, isVp9));
    }
    return new SampleTable(samples);
  }

  /** The samples must be in decode order. */
  constructor(readonly samples: readonly Sample[]) {
    this.frameTimesUs = samples.flatMap((sample) => (sample.isEmpty ? [] : sample.timestampUs)).sort((a, b) => a - b);
    this.keyIndices = samples.flatMap((sample, index) => (sample.isSync ? index : []));
    this.keyTimesUs = this.keyIndices.map((index) => samples[index]!.timestampUs);
  }

  get hasFrames(): boolean {
    return this.frameTimesUs.length > 0;
  }

  get isTransparent(): boolean {
    return this.samples.some(({ hasAlpha }) => hasAlpha);
  }

  /** Returns the timestamp of the frame to show at a time. Frames from `endUs` on belong to another clip. */
  findFrameTimeUs(targetUs: number, endUs: number): number {
    return findFrameNear(this.frameTimesUs, targetUs, endUs);
  }

  /** Returns the sample at which decoding must start to reach the frame with this timestamp. */
  findKeyframeIndex(timestampUs: number): number {
    return this.keyIndices[Math.max(0, findFrameBefore(this.keyTimesUs, timestampUs))] ?? 0;
  }

  /** Returns a later key frame, counted from the given one, or undefined after the last. */
  findKeyframeAfter(keyIndex: number, count: number): number | undefined {
    return this.keyIndices[this.keyIndices.indexOf(keyIndex) + count];
  }

  describe() {
    const last = this.samples.reduce((latest, sample) => (sample.timestampUs > latest.timestampUs ? sample : latest));
    const gapsMs = this.keyTimesUs.slice(1).map((time, index) => Math.max(0, time - this.keyTimesUs[index]!) / 1000);
    const hasGaps = gapsMs.length > 0;
    return {
      sampleCount: this.samples.length,
      keyframeCount: this.keyIndices.length,
      durationMs: (last.timestampUs + Math.max(0, last.durationUs) - this.frameTimesUs[0]!) / 1000,
      averageKeyframeIntervalMs: hasGaps ? gapsMs.reduce((sum, gap) => sum + gap) / gapsMs.length : null,
      maxKeyframeIntervalMs: hasGaps ? gapsMs.reduce((longest, gap) => Math.max(longest, gap)) : null,
    };
  }
}
