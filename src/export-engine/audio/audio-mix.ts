import { lerp } from '#render-model/base/numbers';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { abortable, throwIfAborted } from '../abort';
import type { AudioClip } from '../plan/audio-clips';
import { fetchExportAudioSource } from '../sources/fetch-source';
import { AUDIO_CANCELLED, createOfflineContext } from './audio-format';
import { mixToStereo } from './mix-to-stereo';
import { findSoundStretches, restoreSilence } from './sound-timeline';
import { stretchClip } from './time-stretch';

/** Decodes each source once. A video without sound is left out, but a voiceover without sound is an error. */
async function decodeExportAudioSources(
  context: BaseAudioContext,
  clips: readonly AudioClip[],
  signal: AbortSignal | undefined,
): Promise<Map<string, AudioBuffer>> {
  const requests = new Map<string, AudioClip>();
  for (const clip of clips)
    if (clip.role === 'voiceover' || !requests.has(clip.source)) requests.set(clip.source, clip);
  const sounds = new Map<string, AudioBuffer>();
  async function decode({ source, role, segmentId }: AudioClip): Promise<void> {
    const bytes = await fetchExportAudioSource(source, signal);
    // Searches for gaps in the sound before decoding, because decoding detaches the buffer.
    const stretches = await findSoundStretches(bytes);
    try {
      sounds.set(source, restoreSilence(mixToStereo(await context.decodeAudioData(bytes)), stretches));
    } catch (cause) {
      if (role === 'voiceover')
        throw new Error(`Failed to decode voiceover audio for segment ${segmentId}.`, { cause });
      const warning = '[video-encoder] Source video has no decodable audio track; exporting silence for that source.';
      console.warn(warning, source, cause);
    }
  }
  await Promise.all([...requests.values()].filter(({ source }) => source).map(decode));
  return sounds;
}

/** Length of a short fade. Sound that starts or stops at full volume clicks. */
const EDGE_FADE_SECONDS = 0.002;

const isSameMoment = (a: number, b: number) => Math.abs(a - b) <= TIME_TOLERANCE_SECONDS;

/**
 * Whether a clip continues the sound of the previous clip without a gap. Clips with another speed don't, since they are
 * stretched separately.
 */
const continuesSound = (before: AudioClip | undefined, after: AudioClip | undefined): boolean =>
  before !== undefined &&
  after !== undefined &&
  before.source === after.source &&
  before.speed === 1 &&
  after.speed === 1 &&
  before.endGain === after.gain &&
  isSameMoment(before.start + before.length, after.start) &&
  isSameMoment(before.sourceStart + before.length, after.sourceStart);

interface Neighbours {
  before: AudioClip | undefined;
  after: AudioClip | undefined;
}

function shapeVolume(volume: AudioParam, clip: AudioClip, length: number, { before, after }: Neighbours): void {
  const { start, gain, endGain, fadeSeconds } = clip;
  const fadeStart = Math.max(0, length - fadeSeconds);
  const gainAt = (seconds: number) =>
    seconds <= fadeStart ? gain : lerp(gain, endGain, (seconds - fadeStart) / (length - fadeStart));
  const edge = Math.min(EDGE_FADE_SECONDS, length / 2);
  const points = [edge, fadeStart, length - edge]
    .filter((seconds) => seconds >= edge && seconds <= length - edge)
    .sort((a, b) => a - b);
  const startGain = continuesSound(before, clip) ? gain : 0;
  // Sets the volume for the sample before `start`, too, because the player may already start there.
  volume.value = startGain;
  volume.setValueAtTime(startGain, start);
  for (const seconds of points) volume.linearRampToValueAtTime(gainAt(seconds), start + seconds);
  volume.linearRampToValueAtTime(continuesSound(clip, after) ? endGain : 0, start + length);
}

async function addClip(
  context: OfflineAudioContext,
  clip: AudioClip,
  sound: AudioBuffer,
  neighbours: Neighbours,
): Promise<void> {
  const available = sound.duration - clip.sourceStart;
  if (!(available > 0)) return;
  // Plays a voiceover that is shorter than its place on the timeline only to its own end, where it fades out.
  const length = clip.role === 'voiceover' ? Math.min(clip.length, available) : clip.length;
  const { buffer, offset } =
    clip.speed === 1 ? { buffer: sound, offset: Math.max(0, clip.sourceStart) } : await stretchClip(sound, clip);
  const player = new AudioBufferSourceNode(context, { buffer });
  const volume = new GainNode(context);
  shapeVolume(volume.gain, clip, length, neighbours);
  player.connect(volume).connect(context.destination);
  // Rounds to whole samples. Otherwise the player would interpolate between samples and dull the sound.
  const onSample = (seconds: number) => Math.round(seconds * context.sampleRate) / context.sampleRate;
  player.start(onSample(clip.start), onSample(offset));
  player.stop(onSample(clip.start + length));
}

async function mix(clips: readonly AudioClip[], seconds: number, signal: AbortSignal | undefined) {
  const context = createOfflineContext(seconds);
  const sounds = await decodeExportAudioSources(context, clips, signal);
  for (const [index, clip] of clips.entries()) {
    throwIfAborted(signal, AUDIO_CANCELLED);
    const sound = sounds.get(clip.source);
    const neighbours = { before: clips[index - 1], after: clips[index + 1] };
    if (sound) await addClip(context, clip, sound, neighbours);
    else if (clip.role === 'voiceover')
      throw new Error(`Missing decoded voiceover audio for segment ${clip.segmentId}.`);
  }
  return context.startRendering();
}

/** Mixes all sound of an export in stereo. The clips' sources must be URLs that can be fetched. */
export function buildExportAudioMix(
  clips: readonly AudioClip[],
  durationSeconds: number,
  signal?: AbortSignal,
): Promise<AudioBuffer> {
  return abortable(mix(clips, durationSeconds, signal), signal, AUDIO_CANCELLED);
}
