/*
 * Holds the one built-in caption style, offered as a read-only list and as a fresh copy for
 * callers that edit it.
 */
import type { SubtitlePreset } from '#contracts/project/subtitles';

/**
 * `fontSize`, `strokeWidth` and `maxWidth` are pixels at a frame height of 1080, while
 * `letterSpacing` and `lineHeight` are multiples of the font size.
 */
const defaultPreset: SubtitlePreset = {
  id: 'default',
  name: 'Default',
  fontSize: 48,
  fontFamily: 'Inter',
  fontWeight: 700,
  color: '#FFFFFF',
  uppercase: false,
  highlightEnabled: true,
  highlightMode: 'progressive',
  highlightColor: '#FFD60A',
  strokeEnabled: true,
  strokeWidth: 3,
  strokeColor: '#000000',
  bottomMargin: 0.05,
  backgroundEnabled: false,
  backgroundColor: '#000000',
  backgroundOpacity: 32,
  maxWidth: 360,
  letterSpacing: 0.02,
  lineHeight: 1.1,
  maxWordsPerCaption: 5,
  pauseBreakGap: 0.3,
  lingerSeconds: 0.5,
  pauseHoldSeconds: 0.5,
};

export const SUBTITLE_PRESETS: readonly SubtitlePreset[] = [defaultPreset];

/** Returns a new copy, which the caller may change. */
export const getDefaultPreset = (): SubtitlePreset => ({ ...defaultPreset });
