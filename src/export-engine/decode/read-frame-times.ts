/*
 * Walks through the packets of a video's primary track without loading their data, and turns the
 * timestamps of those that aren't empty into sorted microseconds.
 */
import { ALL_FORMATS, EncodedPacketSink, Input } from 'mediabunny';
import { createRangedMediaSource } from '../sources/media-source';
import { toMicroseconds } from './sample-table';

/** Returns the sorted times at which the frames of a video begin, in microseconds. */
export async function readFrameTimes(url: string): Promise<readonly number[]> {
  const input = new Input({ source: createRangedMediaSource(url), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) return [];
    const frameTimesUs: number[] = [];
    const packets = new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true });
    for await (const { timestamp, byteLength } of packets) {
      if (byteLength > 0) frameTimesUs.push(toMicroseconds(timestamp));
    }
    // Packets come in decode order, which differs from the order of display when frames refer to
    // later ones.
    return frameTimesUs.sort((one, other) => one - other);
  } finally {
    input.dispose();
  }
}
