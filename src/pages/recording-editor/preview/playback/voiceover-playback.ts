import type { OutputTime } from '#contracts/base/time-axes';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import { clamp, lerp } from '#render-model/base/numbers';
import { SHORTEST_VOICEOVER_SECONDS } from '../../document/audio-edits';
import type { Editor } from '../../editor/editor';
import { hasAudioTrack, isVoiceoverRecording } from '../../editor/editor-state';
import { getSnapshotTimelineTime } from '../playback-store';
import { CATCH_UP_FACTOR, isCatchingUp } from './media-element';

const EDGE_SECONDS = 0.02;
const MAX_DRIFT_SECONDS = 0.08;
/**
 * Time by which the voice may get ahead while the picture stops, as it does for a moment at most cuts. The picture then
 * catches up, but not after a stop of 0.25 s or more, so this limit has to be clearly shorter.
 */
const MAX_LEAD_SECONDS = 0.15;
/**
 * Time that the playhead must have moved since a start or seek before `MAX_LEAD_SECONDS` applies. The picture doesn't
 * catch up with a voice that began before it.
 */
const STARTED_SECONDS = 0.1;
const REWOUND_SECONDS = 0.01;
/**
 * If the voice falls behind by more than this between two reports, the cause is a seek or a new setting, not slow
 * playback.
 */
const JUMP_SECONDS = 0.2;
/** Longest time that the playhead stands still while picture and sound get ready. */
const LONGEST_LEAD_SECONDS = 0.3;

export type VoiceoverElement = Pick<
  HTMLAudioElement,
  | 'src'
  | 'currentTime'
  | 'playbackRate'
  | 'volume'
  | 'paused'
  | 'ended'
  | 'seeking'
  | 'play'
  | 'pause'
  | 'load'
  | 'removeAttribute'
>;

const createAudioElement = (): VoiceoverElement => Object.assign(new Audio(), { preload: 'auto' });

interface Player {
  url: string;
  element: VoiceoverElement;
  /** Seconds that the voice was ahead of the playhead at the last report. */
  lead: number;
  /** Seconds from the start of the clip to the playhead at the last report. Negative before the clip. */
  elapsed: number;
  /** Seconds that the playhead has moved since the last start or seek. */
  moved: number;
}

function followClip(player: Player, clip: VoiceoverSegment, settings: AudioSettings, at: Playhead): void {
  const { element } = player;
  const length = Math.max(SHORTEST_VOICEOVER_SECONDS, clip.endTime - clip.startTime);
  const elapsed = at.time - clamp(settings.audioDelay ?? 0, 0, 1) - clip.startTime;
  const isInside = elapsed >= -EDGE_SECONDS && elapsed <= length + EDGE_SECONDS;
  const fileTime = (clip.sourceOffset ?? 0) + clamp(elapsed, 0, length);
  const lead = element.currentTime - fileTime;
  const isAudible = isInside && at.isSoundPlaying;
  const hasJumped = player.lead - lead > JUMP_SECONDS;
  const step = elapsed - player.elapsed;
  // A page that stalls reports a long step, too, but then the voice has played on.
  const isSeek = step < 0 || hasJumped || (element.paused && step > JUMP_SECONDS);
  player.moved = at.isSoundPlaying && !isSeek ? player.moved + step : 0;
  player.elapsed = elapsed;
  // Whether the voice is ahead because of a stop. After a start or seek, the picture doesn't catch up.
  const hasPlayedOn = isAudible && !element.paused && player.moved >= STARTED_SECONDS;
  const allowedLead = hasPlayedOn ? MAX_LEAD_SECONDS : MAX_DRIFT_SECONDS;
  // Whether the voice must wait for the picture. A seek back would repeat a part of the voice.
  const isWaiting = isAudible && lead > allowedLead && lead < LONGEST_LEAD_SECONDS;
  const isLate = isAudible && !hasJumped && isCatchingUp(element, 1, -lead, MAX_DRIFT_SECONDS);
  const allowedDrift = isInside ? (lead > 0 ? allowedLead : MAX_DRIFT_SECONDS) : REWOUND_SECONDS;
  const needsSeek = !isWaiting && !isLate && Math.abs(lead) > allowedDrift;
  player.lead = needsSeek ? 0 : lead;
  if (needsSeek && (isInside || elapsed < 0) && !element.seeking) element.currentTime = fileTime;

  // Whether the voice has reached the end of its clip before the picture. What follows may have been trimmed away.
  const hasPassedEnd = element.currentTime >= (clip.sourceOffset ?? 0) + length;
  if (!isAudible || isWaiting || hasPassedEnd) {
    if (!element.paused) element.pause();
    return;
  }
  const fadeSeconds = clamp(settings.fadeDuration, 0.001, length);
  const faded = settings.fadeOutEnabled ? clamp(1 - (length - elapsed) / fadeSeconds, 0, 1) : 0;
  element.volume = clamp(lerp(settings.volume, settings.endVolume, faded) / 100, 0, 1);
  const rate = isLate ? CATCH_UP_FACTOR : 1;
  if (element.playbackRate !== rate) element.playbackRate = rate;
  // Doesn't play a file that has ended, because it would start again. Ignores errors, because the next position report
  // tries again.
  if (element.paused && !element.ended) element.play().catch(() => {});
}

interface Playhead {
  time: OutputTime;
  isSoundPlaying: boolean;
}

/** Plays the voiceovers in sync with the playhead, one element for each clip. Returns a function that stops this. */
export function playVoiceovers(editor: Editor, createElement = createAudioElement): () => void {
  const players = new Map<string, Player>();

  function releaseAllBut(clips: readonly VoiceoverSegment[]): void {
    for (const [id, { url, element }] of players) {
      if (clips.some((clip) => clip.id === id && clip.audioUrl === url)) continue;
      element.pause();
      element.removeAttribute('src');
      element.load();
      players.delete(id);
    }
  }

  function follow(): void {
    const state = editor.getState();
    const { voiceoverSegments, audioTrackSettings } = state.document;
    releaseAllBut(voiceoverSegments);
    if (voiceoverSegments.length === 0) return;
    const snapshot = editor.store.getSnapshot();
    const playhead = {
      time: getSnapshotTimelineTime(snapshot, editor.getTimeMaps().videoToTimelineTime),
      isSoundPlaying: snapshot.isPlaying && hasAudioTrack(state) && !isVoiceoverRecording(state),
    };
    for (const clip of voiceoverSegments) {
      const url = clip.audioUrl;
      const player = players.get(clip.id) ?? {
        url,
        element: Object.assign(createElement(), { src: url }),
        lead: 0,
        elapsed: 0,
        moved: 0,
      };
      players.set(clip.id, player);
      followClip(player, clip, audioTrackSettings, playhead);
    }
  }

  const subscriptions = [editor.subscribe(follow), editor.store.subscribe(follow)];
  follow();
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    releaseAllBut([]);
  };
}
