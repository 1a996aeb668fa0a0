import { type EncodedPacket, EncodedPacketSink, type InputVideoTrack } from 'mediabunny';
import { type SampleTable, toMicroseconds } from './sample-table';

/** Reads a track's packets in decode order, starting at any sample. */
export class PacketReader {
  /** Index of the next sample to read. */
  index = 0;
  private readonly sink: EncodedPacketSink;
  private previous: EncodedPacket | null = null;

  constructor(
    track: InputVideoTrack,
    private readonly table: SampleTable,
  ) {
    this.sink = new EncodedPacketSink(track);
  }

  get hasEnded(): boolean {
    return this.index >= this.table.samples.length;
  }

  moveTo(index: number): void {
    this.index = index;
    this.previous = null;
  }

  async next(): Promise<EncodedPacket> {
    const packet = await (this.previous ? this.sink.getNextPacket(this.previous) : this.findStart());
    if (!packet) throw new Error('[VideoDecoderSource] reached end of packet stream unexpectedly');
    this.previous = packet;
    this.index++;
    return packet;
  }

  private async findStart(): Promise<EncodedPacket> {
    if (this.index === 0) {
      const first = await this.sink.getFirstPacket();
      if (!first) throw new Error('[VideoDecoderSource] unable to retrieve first packet for iterator reset');
      return first;
    }
    const { timestampUs } = this.table.samples[this.index]!;
    // Accepts any packet, because containers don't mark all key frames. The added microsecond compensates for rounded
    // timestamps.
    const packet = await this.sink.getPacket((timestampUs + 1) / 1_000_000);
    if (!packet || toMicroseconds(packet.timestamp) !== timestampUs) {
      throw new Error('[VideoDecoderSource] unable to retrieve keyframe packet for iterator reset');
    }
    return packet;
  }
}
