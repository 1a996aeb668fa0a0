import { type EncodedPacket, EncodedPacketSink, type InputVideoTrack } from 'mediabunny';

interface Sample {
  timestampUs: number;
  durationUs: number;
  /** Decoding can start here. */
  isSync: boolean;
  isEmpty: boolean;
}

/**
 * How early a frame may be shown because it is the nearest: just under half a frame at 30 a second. A screen recording
 * has no frames while nothing moves, and the nearest one would show a change seconds before it happens.
 */
const MAX_LEAD_US = 16_000;

export const toMicroseconds = (seconds: number): number => Math.round(seconds * 1_000_000);

async function describePacket(packet: EncodedPacket, track: InputVideoTrack, isVp9: boolean): Promise<Sample> {
  const isEmpty = packet.byteLength === 0;
  // Containers of VP9 often mark the wrong key frames, or none.
  const typeInStream = isVp9 && !isEmpty ? await track.determinePacketType(packet).catch(() => null) : null;
  return {
    timestampUs: toMicroseconds(packet.timestamp),
    durationUs: toMicroseconds(packet.duration),
    isSync: !isEmpty && (typeInStream ?? packet.type) === 'key',
    isEmpty,
  };
}

/** The index of the last time that is not after the given one; -1 when all are. */
function findLastAtOrBefore(sortedTimes: readonly number[], time: number): number {
  let [low, high] = [0, sortedTimes.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (sortedTimes[middle]! <= time) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** When each frame of a track is shown, and where decoding can start. It holds no picture data. */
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

  /** Takes the samples in decode order. */
  constructor(readonly samples: readonly Sample[]) {
    this.frameTimesUs = samples.flatMap((sample) => (sample.isEmpty ? [] : sample.timestampUs)).sort((a, b) => a - b);
    this.keyIndices = samples.flatMap((sample, index) => (sample.isSync ? index : []));
    this.keyTimesUs = this.keyIndices.map((index) => samples[index]!.timestampUs);
  }

  get hasFrames(): boolean {
    return this.frameTimesUs.length > 0;
  }

  /** The timestamp of the frame to show at a time, in a clip that ends before the frames from `endUs` on. */
  findFrameTimeUs(targetUs: number, endUs: number): number {
    // Timestamps are rounded: one that is a microsecond early can be that of the first frame after the cut.
    const lastIndex = findLastAtOrBefore(this.frameTimesUs, endUs - 2);
    const index = Math.min(findLastAtOrBefore(this.frameTimesUs, targetUs), lastIndex);
    const before = this.frameTimesUs[index];
    const after = this.frameTimesUs[index + 1];
    if (before === undefined || after === undefined) return before ?? after!;
    if (index === lastIndex) return before;
    // Timestamps are rounded: a time halfway between two frames must not fall now on one, now on the other.
    return after - targetUs < Math.min(targetUs - before - 2, MAX_LEAD_US) ? after : before;
  }

  /** The sample at which decoding starts for the frame of this timestamp. */
  findKeyframeIndex(timestampUs: number): number {
    return this.keyIndices[Math.max(0, findLastAtOrBefore(this.keyTimesUs, timestampUs))] ?? 0;
  }

  /** The key frame this many key frames after the one at an index; undefined past the last. */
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
