/*
 * Builds small video files in memory for tests by writing placeholder packets straight into a
 * container, without an encoder. The tracks have to be added before the output starts, the packets
 * follow, and finalizing completes the buffer that is returned.
 */
import {
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  MovOutputFormat,
  Mp4OutputFormat,
  Output,
  WebMOutputFormat,
} from 'mediabunny';

const formats = { mov: MovOutputFormat, mp4: Mp4OutputFormat, webm: WebMOutputFormat };

/** Creates a video file whose tracks and times are correct, but whose frames can't be decoded. */
export async function makeVideo(
  extension: keyof typeof formats,
  { hasSound = false, frameTimesMs = [0] } = {},
): Promise<Buffer> {
  const output = new Output({ format: new formats[extension](), target: new BufferTarget() });
  const pictures = new EncodedVideoPacketSource('vp8');
  const sound = new EncodedAudioPacketSource('opus');
  output.addVideoTrack(pictures);
  if (hasSound) output.addAudioTrack(sound);
  await output.start();
  const content = new Uint8Array(9);
  for (const timeMs of frameTimesMs) {
    // Packet times are in seconds: a frame at 500 ms gets the timestamp 0.5 and lasts 0.04 s.
    const packet = new EncodedPacket(content, 'key', timeMs / 1000, 0.04);
    await pictures.add(packet, { decoderConfig: { codec: 'vp8', codedWidth: 64, codedHeight: 36 } });
  }
  if (hasSound) {
    const packet = new EncodedPacket(content, 'key', 0, 0.04);
    await sound.add(packet, { decoderConfig: { codec: 'opus', sampleRate: 48_000, numberOfChannels: 1 } });
  }
  await output.finalize();
  // The target has no buffer until the output is finalized.
  return Buffer.from(output.target.buffer!);
}
