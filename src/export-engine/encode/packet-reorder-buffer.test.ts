/*
 * Feeds one-byte packets to the buffer and records what it passes on, without a real encoder or
 * muxer. The recorded error is also what the buffer reads back, so a failure stops it as in real
 * use.
 */
import { EncodedPacket } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import { createEncodedPacketMuxReorderBuffer } from './packet-reorder-buffer';

const CONFIGURED = { decoderConfig: { codec: 'avc1.42E028' } };

function createBuffer() {
  const seen = { packets: [] as string[], error: null as Error | null };
  const buffer = createEncodedPacketMuxReorderBuffer({
    // A plus sign marks a packet that came with metadata.
    queuePacketAdd: ({ type, timestamp }, metadata) => seen.packets.push(`${type} ${timestamp}${metadata ? '+' : ''}`),
    getPendingAddError: () => seen.error,
    setPendingAddError: (error) => {
      seen.error = error;
    },
    logTag: '[test]',
  });
  const add = (type: 'key' | 'delta', timestamp: number, metadata?: EncodedVideoChunkMetadata) =>
    buffer.enqueue(new EncodedPacket(new Uint8Array(1), type, timestamp, 1), metadata);
  return { seen, add, flushAll: buffer.flushAll };
}

test('a late configuration goes with the first packet, and a key packet may not go back in time', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { seen, add, flushAll } = createBuffer();
  add('key', 0);
  add('delta', 2, CONFIGURED);
  add('key', 1, CONFIGURED);
  // Brings the total to 25 packets, one more than the buffer holds back, so only the first is
  // released before the flush.
  for (let index = 3; index < 25; index++) add('key', index);
  expect(seen.packets).toEqual(['key 0+']);
  flushAll();
  // The packet at 1 follows the one at 2, so it has become a delta packet.
  expect(seen.packets.slice(0, 4)).toEqual(['key 0+', 'delta 2', 'delta 1', 'key 3']);
  expect(seen.packets).toHaveLength(25);
});

test('without any configuration, nothing reaches the muxer', () => {
  const { seen, add, flushAll } = createBuffer();
  add('key', 0);
  flushAll();
  expect(seen).toEqual({
    packets: [],
    error: new Error('WebCodecs did not provide decoderConfig before mux packet emission.'),
  });
});
