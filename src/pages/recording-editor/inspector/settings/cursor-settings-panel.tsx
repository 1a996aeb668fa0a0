/*
 * Edits cursor settings without storing them: values come in as a prop, are normalized for
 * display, and changes leave as partial patches. Apart from the mode switch, the controls are
 * rendered only in 'smooth' mode. Settings held as fractions pass through a percent conversion in
 * both directions, while the timed settings are edited directly in seconds. The style buttons and
 * the timed rows are generated from tables, so an entry added there brings its control with it.
 */
import { Fragment } from 'react';
import type { CursorSettings, CursorStyle } from '#contracts/project/cursor-settings';
import { getCursorPreviewDataUrl } from '#render-model/cursor/cursor-drawing';
import { CURSOR_MAX_SIZE, CURSOR_MIN_SIZE, normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { FieldRow, PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { SoftDivider } from '../inspector-panel';
import styles from './cursor-settings-panel.module.css';

const CURSOR_MODE_OPTIONS = listOptions<CursorSettings['mode']>({ smooth: 'Smooth', disable: 'Disable' });

/**
 * Crops each preview to the part of the image worth showing. '9 11 22 22' starts at (9, 11) in the
 * 32 by 32 image and spans 22 units, which the 28 pixel preview enlarges about 1.27 times. The
 * Record type demands an entry for each style, so a new style can't be forgotten here.
 */
const CURSOR_STYLE_VIEW_BOXES: Record<CursorStyle, string> = {
  default: '9 11 22 22',
  shadow: '10 11 22 22',
  soft: '11 10 23 23',
  contrast: '11 10.5 22 22',
};
/**
 * The order of the keys above is the order of the buttons. The cast is needed because Object.keys
 * returns plain strings.
 */
const CURSOR_STYLES = Object.keys(CURSOR_STYLE_VIEW_BOXES) as CursorStyle[];

/**
 * In each row, flag names the boolean setting and field names its duration in seconds. What
 * remains, such as min, max and maxDecimalPlaces, is spread into the slider. The const assertion
 * keeps the names literal, so TypeScript can check them as keys of the settings.
 */
const TIMED_ROWS = [
  { label: 'Hide Cursor When Typing', flag: 'hideWhenTyping', field: 'hideWhenTypingSeconds', min: 0, max: 3 },
  { label: 'Hide Cursor When Idle', flag: 'hideWhenIdle', field: 'hideWhenIdleSeconds', min: 0, max: 8 },
  {
    label: 'Loop Cursor Position',
    flag: 'loopCursorPosition',
    field: 'loopSeconds',
    min: 1,
    max: 8,
    maxDecimalPlaces: 2,
  },
  { label: 'Freeze Cursor At End', flag: 'freezeAtEnd', field: 'freezeSeconds', min: 1, max: 8, maxDecimalPlaces: 2 },
] as const;

const CursorStylePreview = ({ style }: { style: CursorStyle }) => (
  <svg aria-hidden className={styles.preview} width={28} height={28} viewBox={CURSOR_STYLE_VIEW_BOXES[style]}>
    <image href={getCursorPreviewDataUrl(style)} width={32} height={32} />
  </svg>
);

interface CursorSettingsPanelProps {
  /**
   * May be incomplete or out of range as far as this panel is concerned, since it is normalized
   * before use. The normalized result is only displayed and isn't sent back by itself.
   */
  cursorSettings: CursorSettings;
  onCursorSettingsChange: (patch: Partial<CursorSettings>) => void;
}

export function CursorSettingsPanel({ cursorSettings, onCursorSettingsChange: onChange }: CursorSettingsPanelProps) {
  const settings = normalizeCursorSettings(cursorSettings);
  // Builds the slider props for a setting stored as a fraction. Rounding hides floating point
  // noise: 0.29 times 100 is 28.999999999999996 and shows as 29. Moving the slider to 35 stores
  // 0.35. The size limits are multiplied by 100 below for the same reason, as the slider works in
  // percent.
  const asPercent = (field: 'size' | 'smoothing' | 'swayStrength') => ({
    unit: '%',
    value: Math.round(100 * settings[field]),
    onChange: (percent: number) => onChange({ [field]: percent / 100 }),
  });
  // Changing the mode also writes enabled, so that the two fields stay in step. Switching to
  // 'disable' patches nothing else, so style, size and the timed settings are still there when the
  // user returns to 'smooth'. Likewise, turning off a timed row changes its flag and keeps its
  // seconds.
  return (
    <PanelColumn>
      <Switcher
        options={CURSOR_MODE_OPTIONS}
        value={settings.mode}
        onChange={(mode) => onChange({ mode, enabled: mode === 'smooth' })}
      />
      {settings.mode === 'smooth' && (
        <>
          <FieldRow>
            {CURSOR_STYLES.map((style) => (
              <button
                key={style}
                type="button"
                className={styles.style}
                aria-label={`Cursor style ${style}`}
                aria-pressed={style === settings.style}
                onClick={() => onChange({ style })}
              >
                <CursorStylePreview style={style} />
              </button>
            ))}
          </FieldRow>
          <InputSlider
            {...asPercent('size')}
            label="Cursor Size"
            min={100 * CURSOR_MIN_SIZE}
            max={100 * CURSOR_MAX_SIZE}
          />
          <InputSlider {...asPercent('smoothing')} label="Cursor Smoothing" max={100} />
          <SoftDivider />
          <ToggleRow
            label="Cursor Sway"
            enabled={settings.swayEnabled}
            onToggle={() => onChange({ swayEnabled: !settings.swayEnabled })}
          >
            <InputSlider {...asPercent('swayStrength')} name="Cursor Sway" min={20} max={100} />
          </ToggleRow>
          {TIMED_ROWS.map(({ label, flag, field, ...range }) => (
            <Fragment key={flag}>
              <SoftDivider />
              <ToggleRow label={label} enabled={settings[flag]} onToggle={() => onChange({ [flag]: !settings[flag] })}>
                <InputSlider
                  {...range}
                  name={label}
                  unit="s"
                  value={settings[field]}
                  onChange={(seconds) => onChange({ [field]: seconds })}
                />
              </ToggleRow>
            </Fragment>
          ))}
        </>
      )}
    </PanelColumn>
  );
}
