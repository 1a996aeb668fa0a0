import { expect, test } from 'vitest';
import type { RecordingProjectState } from '../../document/recording-project';
import { createSampleEditor } from '../../testing/sample-editor';
import { playVoiceovers, type VoiceoverElement } from './voiceover-playback';

function setUp(pieces: Partial<RecordingProjectState>) {
  const { editor, audio } = createSampleEditor([[0, 20]], pieces);
  const element = {
    src: '',
    currentTime: 0,
    playbackRate: 1,
    volume: 1,
    paused: true,
    ended: false,
    seeking: false,
    play: async () => void Object.assign(element, { paused: false }),
    pause: () => void Object.assign(element, { paused: true }),
    removeAttribute: () => void Object.assign(element, { src: '' }),
    load() {},
  };
  playVoiceovers(editor, (): VoiceoverElement => element);
  const at = (currentTime: number, isPlaying = true) => {
    editor.store.patch({ currentTime, isPlaying });
    return element;
  };
  return { audio, element, at };
}

test('a voiceover sounds from its offset, after its delay, fades, and is released with its clip', () => {
  const { audio, element, at } = setUp({
    voiceoverSegments: [{ id: 'voice', audioUrl: 'voice.webm', startTime: 4, endTime: 6, sourceOffset: 1 }],
    audioTrackSettings: { volume: 80, endVolume: 0, fadeOutEnabled: true, fadeDuration: 3, audioDelay: 0.5 },
  });
  expect(at(4.2)).toMatchObject({ src: 'voice.webm', paused: true, currentTime: 1 });
  expect(at(5.5)).toMatchObject({ paused: false, currentTime: 2, volume: 0.4 });
  // A small drift isn't corrected, because a seek is audible.
  expect(at(5.55).currentTime).toBe(2);
  // The voice began late and would do so again after a seek, so it plays faster.
  expect(at(5.65)).toMatchObject({ currentTime: 2, playbackRate: 1.05 });
  element.currentTime = 2.12;
  expect(at(5.66).playbackRate).toBe(1.05);
  element.currentTime = 2.16;
  expect(at(5.67).playbackRate).toBe(1);
  // The picture has stopped for a moment and will catch up, so the voice doesn't pause.
  element.currentTime = 2.3;
  expect(at(5.675)).toMatchObject({ paused: false, currentTime: 2.3 });
  // Moves the voice ahead, as if it had continued while the picture was still loading.
  element.currentTime = 2.35;
  expect(at(5.68)).toMatchObject({ paused: true, currentTime: 2.35 });
  expect(at(5.8)).toMatchObject({ paused: false, currentTime: 2.35 });
  // The voice follows a jump of the playhead with a seek.
  expect(at(6.1)).toMatchObject({ currentTime: expect.closeTo(2.6), playbackRate: 1 });
  expect(at(6.4).currentTime).toBeCloseTo(2.9);
  // The picture doesn't catch up with a voice that is ahead because of a longer delay.
  audio.updateSettings({ audioDelay: 0.6 });
  expect(element.paused).toBe(true);
  audio.updateSettings({ audioDelay: 0.5 });
  expect(element.paused).toBe(false);
  // A voice that is ahead of the picture stops at the end of its clip, too.
  element.currentTime = 3;
  expect(at(6.41).paused).toBe(true);
  element.currentTime = 2.9;
  Object.assign(element, { paused: true, ended: true });
  expect(at(6.45).paused).toBe(true);
  element.ended = false;
  expect(at(6.46).paused).toBe(false);
  expect(at(7).paused).toBe(true);
  // Soon after a seek, the voice doesn't pause for a short stop either.
  at(5);
  element.currentTime = 1.77;
  expect(at(5.15).paused).toBe(false);
  audio.remove('voice');
  expect(element).toMatchObject({ src: '', paused: true });
});

test.each([
  ['a start', 6, false],
  ['a seek back', 8, true],
  ['a seek ahead', 3, true],
])('after %s, a voice that began before the picture waits for it', (_what, before, wasPlaying) => {
  const { element, at } = setUp({
    voiceoverSegments: [{ id: 'voice', audioUrl: 'voice.webm', startTime: 6, endTime: 12 }],
  });
  at(before - 0.15, wasPlaying);
  at(before, wasPlaying);
  expect(at(6).paused).toBe(false);
  element.currentTime = 0.12;
  expect(at(6.01).paused).toBe(true);
  expect(at(6.05).paused).toBe(false);
});

test('a voice doesn’t pause for a short stop after the page has stalled', () => {
  const { element, at } = setUp({
    voiceoverSegments: [{ id: 'voice', audioUrl: 'voice.webm', startTime: 6, endTime: 12 }],
  });
  // Picture and voice play on while the page stalls for 0.25 s. Then the picture stops for 0.12 s.
  for (const [voice, playhead] of [
    [0, 6],
    [0.15, 6.15],
    [0.4, 6.4],
    [0.54, 6.42],
  ] as const) {
    element.currentTime = voice;
    expect(at(playhead).paused).toBe(false);
  }
});
