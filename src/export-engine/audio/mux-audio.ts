/*
 * Combines a finished video with its mixed sound in a new MP4. The video's packets go from the
 * input to the output without being decoded, while the sound is encoded to AAC alongside.
 * Cancelling or failing on the way cancels the output, and the input is released in either case.
 */
import {
  ALL_FORMATS,
  AudioBufferSource,
  BufferSource,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
} from 'mediabunny';
import { abortable, throwIfAborted } from '../abort';
import { createMp4Output } from '../encode/mp4-video-encoder';
import { AAC_BITRATE, ensureAacEncoder } from './aac-encoder';
import { AUDIO_CANCELLED } from './audio-format';

async function copyPackets(
  from: EncodedPacketSink,
  to: EncodedVideoPacketSource,
  decoderConfig: VideoDecoderConfig,
  signal: AbortSignal | undefined,
): Promise<void> {
  let count = 0;
  for await (const packet of from.packets()) {
    throwIfAborted(signal, AUDIO_CANCELLED);
    // Only the first packet carries the decoder configuration, which describes the whole track.
    await to.add(packet, count++ === 0 ? { decoderConfig } : undefined);
  }
  if (count === 0) throw new Error('Rendered export contains no video packets.');
}

/** Writes a new MP4 with the video's packets unchanged and the sound as AAC. */
export async function muxExportAudio(
  video: ArrayBuffer,
  sound: AudioBuffer,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  throwIfAborted(signal, AUDIO_CANCELLED);
  const input = new Input({ source: new BufferSource(video), formats: ALL_FORMATS });
  const output = createMp4Output();
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error('Rendered export contains no video track.');
    const [codec, decoderConfig] = [await track.getCodec(), await track.getDecoderConfig()];
    if (!codec || !decoderConfig) throw new Error('Rendered export video decoder configuration is unavailable.');

    // The encoder must be registered before the sound is added, since the platform may have none
    // for AAC.
    await ensureAacEncoder();
    const videoTrack = new EncodedVideoPacketSource(codec);
    const audioTrack = new AudioBufferSource({ codec: 'aac', bitrate: AAC_BITRATE });
    output.addVideoTrack(videoTrack);
    output.addAudioTrack(audioTrack);
    await output.start();
    // Not awaited here, so that both tracks are filled at the same time.
    const copying = copyPackets(new EncodedPacketSink(track), videoTrack, decoderConfig, signal);
    await abortable(Promise.all([copying, audioTrack.add(sound)]), signal, AUDIO_CANCELLED);
    await output.finalize();
  } catch (error) {
    // Ignores a failure to cancel, so that the caller gets the original error.
    await output.cancel().catch(() => {});
    throw error;
  } finally {
    input.dispose();
  }
  if (!output.target.buffer?.byteLength) throw new Error('MP4 muxing produced no output.');
  return output.target.buffer;
}
