/*
 * Turns one recorded blob into an MP4 container in memory, re-encoding the one kind of track that
 * the helper needs and discarding the other. The track options are settled first, because they are
 * awaited while the arguments of the conversion are built. The conversion then runs until it ends,
 * fails or is aborted, and the bytes are taken from the output's buffer.
 */
import { ALL_FORMATS, BlobSource, Conversion, type ConversionOptions, canEncodeVideo, Input } from 'mediabunny';
import { abortable, throwIfAborted } from '../abort';
import { AAC_BITRATE, ensureAacEncoder } from '../audio/aac-encoder';
import { HELPER_MEDIA_EXTENSIONS, type HelperMediaKind } from './helper-media-kinds';
import { createMp4Output } from './mp4-video-encoder';

const CAMERA_FRAME_RATE = 30;

async function chooseTracks(kind: HelperMediaKind): Promise<Pick<ConversionOptions, 'video' | 'audio'>> {
  if (kind === 'voiceover-audio') {
    // Must finish before the conversion is initialised, which checks whether the chosen codec can
    // be encoded.
    await ensureAacEncoder();
    return { video: { discard: true }, audio: { codec: 'aac', bitrate: AAC_BITRATE, forceTranscode: true } };
  }
  const hasHardwareEncoder = await canEncodeVideo('avc', { hardwareAcceleration: 'prefer-hardware' });
  const hardwareAcceleration = hasHardwareEncoder ? 'prefer-hardware' : 'no-preference';
  return {
    video: { codec: 'avc', frameRate: CAMERA_FRAME_RATE, hardwareAcceleration, forceTranscode: true },
    audio: { discard: true },
  };
}

/** Converts a camera clip into H.264 without sound, or a voiceover into AAC. */
export async function convertHelperMedia(
  kind: HelperMediaKind,
  media: Blob,
  signal?: AbortSignal,
  onProgress?: (fraction: number) => void,
): Promise<ArrayBuffer> {
  const input = new Input({ source: new BlobSource(media), formats: ALL_FORMATS });
  const output = createMp4Output();
  try {
    const conversion = await Conversion.init({
      input,
      output,
      ...(await chooseTracks(kind)),
      // Keeps the time before a late first frame. By default, the clip would start with that frame and run ahead of the
      // recording.
      trim: { start: 0 },
      showWarnings: false,
    });
    if (!conversion.isValid) throw new Error(`The ${kind} source cannot be decoded or encoded on this system.`);
    // Clamps the fraction, so a value such as 1.02 reaches the caller as 1.
    conversion.onProgress = (fraction) => onProgress?.(Math.min(1, Math.max(0, fraction)));
    throwIfAborted(signal);
    // Cancels the conversion after an abort or a failure, and waits for that before the input is
    // disposed. The caller gets the original error.
    await abortable(conversion.execute(), signal).catch(async (error) => {
      await conversion.cancel();
      throw error;
    });
  } finally {
    input.dispose();
  }
  const bytes = output.target.buffer;
  if (!bytes?.byteLength) throw new Error(`Media normalization produced no ${HELPER_MEDIA_EXTENSIONS[kind]} data.`);
  return bytes;
}
