/*
 * Renders a short sample word in a preset's colours, font and background, with the first letter in
 * the highlight colour. The font size is fixed, so the stroke is scaled down to match it.
 */
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { hexToRgba, normalizeHexColor } from '#render-model/base/colors';
import { DEFAULT_TEXT_FONT_FAMILY, normalizeFontFamily } from '#render-model/text/text-fonts';
import styles from './captions.module.css';

const FONT_SIZE_PX = 16;

/**
 * Returns red, green and blue from 0 to 255, so "#FF8000" gives [255, 128, 0]. The indexes skip
 * the "#" and rely on a normalized colour with six digits.
 */
const channelsOf = (color: string) =>
  [1, 3, 5].map((index) => Number.parseInt(normalizeHexColor(color, '#000000').slice(index, index + 2), 16));

function getOutline({ strokeEnabled, strokeWidth, strokeColor, fontSize, color }: SubtitlePreset): string {
  const hasStroke = strokeEnabled !== false && strokeWidth > 0;
  // A red stroke does not count as dark, since one channel is 255, so white letters with it get
  // the grey outline.
  const hasDarkStroke = hasStroke && channelsOf(strokeColor).every((channel) => channel < 100);
  // Outlines light letters, which would be invisible on the white tile.
  if (!hasDarkStroke && channelsOf(color).every((channel) => channel > 200)) return '1px #666666';
  // A stroke of 6 at font size 48 becomes 6 * 16 / 48 = 2px. A stroke of 1 would give 0.33px and
  // is raised to 0.5px to stay visible. The lower limit of 12 also prevents a division by zero.
  return hasStroke ? `${Math.max(0.5, (strokeWidth * FONT_SIZE_PX) / Math.max(12, fontSize))}px ${strokeColor}` : '0';
}

/** Shows a word in the style of a caption preset. */
export function CaptionPresetSwatch({ preset }: { preset: SubtitlePreset }) {
  const family = normalizeFontFamily(preset.fontFamily);
  return (
    <span className={styles.swatch} aria-hidden>
      <span
        style={{
          color: preset.color,
          fontSize: FONT_SIZE_PX,
          fontFamily: family === DEFAULT_TEXT_FONT_FAMILY ? undefined : family,
          fontWeight: Math.max(preset.fontWeight ?? 700, 600),
          WebkitTextStroke: getOutline(preset),
          background: preset.backgroundEnabled
            ? hexToRgba(preset.backgroundColor, preset.backgroundOpacity ?? 50, '#000000')
            : undefined,
        }}
      >
        <span style={{ color: preset.highlightEnabled === false ? undefined : preset.highlightColor }}>H</span>ey
      </span>
    </span>
  );
}
