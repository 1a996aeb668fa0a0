/*
 * Holds packets in a queue and passes them on in the order they arrived, once more than 24 are
 * waiting or the caller flushes. The delay gives the decoder configuration time to arrive before
 * the first packet leaves. Errors are kept by the caller, and a pending one stops the queue.
 */
import type { EncodedPacket } from 'mediabunny';

const WEBCODECS_PACKET_REORDER_LOOKAHEAD = 24;
const TIMESTAMP_TOLERANCE_SECONDS = 1e-6;
const MAX_LOGGED_DOWNGRADES = 5;

interface ReorderBufferOptions {
  queuePacketAdd(packet: EncodedPacket, metadata: EncodedVideoChunkMetadata | undefined): void;
  getPendingAddError(): Error | null;
  setPendingAddError(error: Error): void;
  logTag: string;
}

/**
 * Delays packets between the encoder and the muxer. The muxer needs the decoder configuration with the first packet,
 * which some encoders deliver late, and rejects a key packet with an earlier timestamp.
 */
export function createEncodedPacketMuxReorderBuffer(options: ReorderBufferOptions) {
  const held: EncodedPacket[] = [];
  let decoderConfig: VideoDecoderConfig | undefined;
  // Latest timestamp released so far. Null means that no packet has been released, which also
  // decides who gets the configuration.
  let previousMaxTimestamp: number | null = null;
  let downgradedBackwardKeyPacketCount = 0;

  function downgradeBackwardKey(packet: EncodedPacket): EncodedPacket {
    if (packet.type !== 'key' || previousMaxTimestamp === null) return packet;
    // Timestamps are in seconds, so the tolerance of a microsecond absorbs rounding between equal
    // times.
    if (packet.timestamp >= previousMaxTimestamp - TIMESTAMP_TOLERANCE_SECONDS) return packet;
    if (++downgradedBackwardKeyPacketCount <= MAX_LOGGED_DOWNGRADES) {
      console.warn(`${options.logTag} Downgraded a key packet with a backward timestamp.`, {
        packetTimestamp: packet.timestamp,
        previousMaxTimestamp,
        downgradedBackwardKeyPacketCount,
      });
    }
    return packet.clone({ type: 'delta' });
  }

  function release(packet: EncodedPacket): void {
    if (!decoderConfig) {
      options.setPendingAddError(new Error('WebCodecs did not provide decoderConfig before mux packet emission.'));
      return;
    }
    // Must run before the maximum is updated: the first packet is recognised by the null, and a
    // key packet is compared with earlier packets only.
    options.queuePacketAdd(downgradeBackwardKey(packet), previousMaxTimestamp === null ? { decoderConfig } : undefined);
    previousMaxTimestamp = Math.max(previousMaxTimestamp ?? packet.timestamp, packet.timestamp);
  }

  function drain(keptCount: number): void {
    // Checks for an error before each packet, because a release can itself report one. The
    // remaining packets then stay in the queue.
    while (held.length > keptCount && !options.getPendingAddError()) release(held.shift()!);
  }

  return {
    enqueue(packet: EncodedPacket, metadata: EncodedVideoChunkMetadata | undefined): void {
      // Keeps the first configuration, whichever packet brings it.
      decoderConfig ??= metadata?.decoderConfig;
      held.push(packet);
      drain(WEBCODECS_PACKET_REORDER_LOOKAHEAD);
    },
    flushAll: (): void => drain(0),
  };
}
