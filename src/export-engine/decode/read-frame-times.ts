import { ALL_FORMATS, EncodedPacketSink, Input } from 'mediabunny';
import { createRangedMediaSource } from '../sources/media-source';
import { yieldToMacroTask } from '../waiting';
import { toMicroseconds } from './sample-table';

/** Number of frames after which pending events run. A long recording has hundreds of thousands. */
const FRAMES_PER_TASK = 1000;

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
      if (frameTimesUs.length % FRAMES_PER_TASK === 0) await yieldToMacroTask();
    }
    return frameTimesUs.sort((one, other) => one - other);
  } finally {
    input.dispose();
  }
}
