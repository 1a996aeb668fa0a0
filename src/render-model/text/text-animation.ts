/*
 * Turns a text layer's stored animation into the look of one word or character at a moment. The
 * name selects a type, whose preset supplies what the stored settings lack. The text is split into
 * segments, and each state is then computed from the segment's index and the seconds since the
 * start and until the end. Leaving is the entrance run on the remaining time, and the more
 * transparent of the two states wins.
 */
import type { StoredTextAnimationSettings, TextAnimationUnit } from '#contracts/project/animation-settings';
import type { FillerTextLayer } from '#contracts/project/filler-block';
import { clamp, isFiniteNumber } from '../base/numbers';
import {
  type AnimationRenderState,
  chooseMoreTransparent,
  type EntranceSettings,
  type EntranceType,
  getEntranceState,
  resolveEntranceSettings,
} from '../overlays/entrance-animation';
import { hasJoinedLetters, splitCharacters } from './text-characters';

export type TextAnimationType = EntranceType;

export interface TextAnimationSettings extends EntranceSettings {
  type: TextAnimationType;
  /** The parts of a text that appear one after another, each `stagger` seconds after the previous one. */
  unit: TextAnimationUnit;
  stagger: number;
}

const still: EntranceSettings & { stagger: number } = {
  delay: 0,
  duration: 0.4,
  blur: 0,
  offsetY: 0,
  stagger: 0.04,
  scaleFrom: 1,
  shakeIntensity: 8,
  shakeFrequency: 4,
};

const presets: Readonly<Record<TextAnimationType, typeof still>> = {
  none: still,
  fade: { ...still, offsetY: 24 },
  blur: { ...still, duration: 0.45, blur: 12, offsetY: 24 },
  shake: { ...still, duration: 0.5, shakeIntensity: 10 },
  scale: { ...still, offsetY: 12, scaleFrom: 0.92 },
  stagger: { ...still, blur: 8, offsetY: 18, stagger: 0.05 },
};

/** Preset names in older projects. */
const legacyPresets: Readonly<Record<string, typeof still>> = {
  'fade-in': { ...presets.fade, offsetY: 0 },
  'slide-in': { ...presets.fade, offsetY: 36 },
};

/**
 * Uses `Object.hasOwn`, because a plain lookup would also find inherited members such as
 * "constructor". Unknown and empty names give "none".
 */
export const normalizeTextAnimationType = (name: string | null | undefined): TextAnimationType => {
  if (!name) return 'none';
  if (Object.hasOwn(legacyPresets, name)) return 'fade';
  return Object.hasOwn(presets, name) ? (name as TextAnimationType) : 'none';
};

type AnimatedText = Pick<FillerTextLayer, 'animation' | 'animationSettings' | 'animationDuration'>;
type StoredSettings = StoredTextAnimationSettings | null | undefined;

export const resolveTextAnimationSettings = (
  name: string | null | undefined,
  settings?: StoredSettings,
  legacyDuration?: number | null,
): TextAnimationSettings => {
  const type = normalizeTextAnimationType(name);
  // Looks the name up again, because "slide-in" and "fade-in" have both become "fade" by now. The
  // check of the type keeps inherited names away from this plain lookup.
  const preset = (type === 'fade' && legacyPresets[name ?? '']) || presets[type];
  // A missing or non-finite value falls back to the preset, while a stored 0 is raised to 0.01.
  const stagger = settings?.stagger;
  return {
    type,
    ...resolveEntranceSettings(preset, settings, legacyDuration),
    unit: settings?.unit === 'character' ? 'character' : 'word',
    stagger: clamp(isFiniteNumber(stagger) ? stagger : preset.stagger, 0.01, 0.5),
  };
};

/** A word, a character, or the space between them. Only those that aren't whitespace are animated. */
interface TextAnimationSegment {
  key: string;
  text: string;
  isWhitespace: boolean;
  isLineBreak: boolean;
}

export const splitTextForAnimation = (text: string, unit: TextAnimationUnit): TextAnimationSegment[] => {
  // Each line break is a part of its own, so "a\n\nb" gives four parts. Every character falls into
  // one part, so the joined parts equal the text; an empty text gives none.
  const words = text.match(/\n|[^\S\n]+|\S+/g) ?? [];
  const pieces =
    unit === 'character' ? words.flatMap((word) => (hasJoinedLetters(word) ? [word] : splitCharacters(word))) : words;
  const prefix = unit === 'character' ? 'char' : 'word';
  return pieces.map((piece, index) => {
    const isLineBreak = piece === '\n';
    // A line break isn't marked as whitespace, so callers must check both flags.
    return { key: `${prefix}-${index}`, text: piece, isWhitespace: !isLineBreak && !piece.trim(), isLineBreak };
  });
};

/** Returns the state of a word or character. With types other than "stagger", all have the same state. */
export const getFillerTextAnimationStateForSegment = (
  { animation, animationSettings, animationDuration }: AnimatedText,
  elapsed: number,
  remaining: number,
  { index, segmentCount }: { index: number; segmentCount: number },
): AnimationRenderState => {
  const settings = resolveTextAnimationSettings(animation, animationSettings, animationDuration);
  // Zero removes the index from the calculations below, so that all segments move together.
  const stagger = settings.type === 'stagger' ? settings.stagger : 0;
  const entrance = getEntranceState(settings, elapsed - index * stagger);
  // The time that all segments need to leave: five words with a duration of 0.4 and a stagger of
  // 0.05 need 0.6 seconds.
  const length = settings.duration + Math.max(0, segmentCount - 1) * stagger;
  if (!isFiniteNumber(remaining) || remaining >= length) return entrance;
  // The highest index has the least time left and leaves first. The delay is dropped, or else the
  // text would vanish that long before its end.
  return chooseMoreTransparent(entrance, getEntranceState({ ...settings, delay: 0 }, remaining - index * stagger));
};
