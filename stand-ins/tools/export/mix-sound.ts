/** Mixes the sound one second at a time, so that memory doesn't grow with the video's length or number of cuts. */
import type { ExportScene } from '#contracts/export/export-scene';
import type { ExportAudioPlan } from '#contracts/export/native-export-manifest';
import { type AudioClip, planAudioClips } from '#export-engine/plan/audio-clips';
import { countOutputFrames, type RenderPlan } from '#export-engine/plan/render-plan';
import { clamp, lerp } from '#render-model/base/numbers';
import { asFile, feed, finish, type MediaProgram, probeMedia, startFfmpeg } from './ffmpeg';

const SAMPLE_RATE = 48_000;
const CHANNELS = 2;
const BYTES_PER_FRAME = CHANNELS * Float32Array.BYTES_PER_ELEMENT;
const RAW_SOUND = ['-f', 'f32le', '-ar', String(SAMPLE_RATE), '-ac', String(CHANNELS)];
const DEFAULT_BITRATE = 192_000;
/** Extra time to decode before a clip, because a decoder's first samples after a seek are too quiet. */
const MARGIN_SECONDS = 0.25;
/** Lowest speed that a single `atempo` filter supports. */
const SLOWEST_TEMPO = 0.5;

const toFrames = (seconds: number) => Math.round(seconds * SAMPLE_RATE);

const tempoFilters = (speed: number): string[] => {
  if (speed === 1) return [];
  return speed >= SLOWEST_TEMPO
    ? [`atempo=${speed}`]
    : [`atempo=${SLOWEST_TEMPO}`, ...tempoFilters(speed / SLOWEST_TEMPO)];
};

/**
 * Filters that convert to stereo. Surround sound is mixed with ffmpeg's default weights, which can exceed full scale.
 */
const toStereo = (channels: number): string[] =>
  channels > CHANNELS
    ? ['aformat=channel_layouts=stereo', 'alimiter=level=0:latency=1']
    : [`pan=stereo|c0=c0|c1=${channels > 1 ? 'c1' : 'c0'}`];

function startDecoder({ source, sourceStart, length, speed }: AudioClip, channels: number): MediaProgram {
  const lead = clamp(sourceStart, 0, MARGIN_SECONDS);
  const filters = [
    // Fills gaps in the sound with silence, also the one before sound that begins later than the picture.
    `aresample=${SAMPLE_RATE}:async=1:min_hard_comp=0.02:first_pts=0`,
    ...toStereo(channels),
    `atrim=start_sample=${toFrames(lead)}`,
    'asetpts=N/SR/TB',
    ...tempoFilters(speed),
    'apad',
    `atrim=end_sample=${toFrames(length) + 1}`,
  ];
  const seek = sourceStart > lead ? ['-ss', (sourceStart - lead).toFixed(6)] : [];
  return startFfmpeg(...seek, '-i', asFile(source), '-map', '0:a:0', '-af', filters.join(','), ...RAW_SOUND, 'pipe:1');
}

/** A clip that is being mixed. Positions count sample frames of the whole mix. */
class PlayingClip {
  private position: number;
  private readonly end: number;
  private readonly chunks: AsyncIterator<Buffer>;
  private unread: Buffer = Buffer.alloc(0);

  constructor(
    private readonly clip: AudioClip,
    private readonly decoder: MediaProgram,
  ) {
    this.position = toFrames(clip.start);
    this.end = toFrames(clip.start + clip.length);
    this.chunks = decoder.output[Symbol.asyncIterator]();
  }

  /** Adds the clip's samples to a block of the mix. Returns false after its last block. */
  async addTo(block: Float32Array, blockStart: number): Promise<boolean> {
    const until = Math.min(this.end, blockStart + block.length / CHANNELS);
    const bytes = await this.read((until - this.position) * BYTES_PER_FRAME);
    const samples = new Float32Array(new Uint8Array(bytes).buffer);
    const offset = (this.position - blockStart) * CHANNELS;
    const { gain, endGain, fadeSeconds } = this.clip;
    const fadeFrames = Math.max(1, toFrames(fadeSeconds));
    for (let index = 0; index < samples.length; index++) {
      const left = (this.end - this.position - Math.floor(index / CHANNELS)) / fadeFrames;
      block[offset + index]! += samples[index]! * (left < 1 ? lerp(endGain, gain, left) : gain);
    }
    this.position = until;
    if (until < this.end) return true;
    await this.decoder.ended;
    return false;
  }

  /** Reads samples. The decoder fills missing sound with silence, so it always delivers the clip's full length. */
  private async read(byteCount: number): Promise<Buffer> {
    while (this.unread.length < byteCount) {
      const { value, done } = await this.chunks.next();
      if (done) {
        await this.decoder.ended;
        throw new Error(`The sound of "${this.clip.source}" ended too early.`);
      }
      this.unread = Buffer.concat([this.unread, value]);
    }
    const bytes = this.unread.subarray(0, byteCount);
    this.unread = this.unread.subarray(byteCount);
    return bytes;
  }
}

/** Reads each clip's number of channels. A video without sound is silent, but a voiceover without sound is an error. */
async function countChannels(clips: readonly AudioClip[]): Promise<Map<string, number>> {
  const channels = new Map<string, number>();
  for (const { source, role, segmentId } of clips) {
    const probing = () => probeMedia(source).then((facts) => facts.channels);
    const count = channels.get(source) ?? (await (role === 'voiceover' ? probing().catch(() => 0) : probing()));
    if (count === 0 && role === 'voiceover')
      throw new Error(`Failed to decode voiceover audio for segment ${segmentId}.`);
    channels.set(source, count);
  }
  return channels;
}

/** Mixes all sound of an export and writes it as an AAC file of the video's length. */
export async function mixSound(
  scene: ExportScene,
  audioPlan: ExportAudioPlan,
  plan: RenderPlan,
  outputPath: string,
): Promise<void> {
  const clips = audioPlan.renderSilence ? [] : planAudioClips(scene, plan);
  const channels = await countChannels(clips);
  const waiting = clips.filter(({ source }) => channels.get(source));
  const encoder = startFfmpeg(
    ...['-xerror', ...RAW_SOUND, '-i', 'pipe:0', '-c:a', 'aac', '-aac_coder', 'fast'],
    ...[
      '-b:a',
      String(audioPlan.targetBitrate ?? DEFAULT_BITRATE),
      '-ar',
      String(audioPlan.targetSampleRate ?? SAMPLE_RATE),
    ],
    ...['-f', 'mp4', asFile(outputPath)],
  );
  const total = toFrames(countOutputFrames(plan) / plan.fps);
  const playing = new Set<PlayingClip>();
  for (let blockStart = 0; blockStart < total; blockStart += SAMPLE_RATE) {
    const blockEnd = Math.min(total, blockStart + SAMPLE_RATE);
    while (waiting[0] && toFrames(waiting[0].start) < blockEnd) {
      const clip = waiting.shift()!;
      playing.add(new PlayingClip(clip, startDecoder(clip, channels.get(clip.source)!)));
    }
    const block = new Float32Array((blockEnd - blockStart) * CHANNELS);
    for (const clip of playing) if (!(await clip.addTo(block, blockStart))) playing.delete(clip);
    await feed(encoder, new Uint8Array(block.buffer));
  }
  await finish(encoder);
}
