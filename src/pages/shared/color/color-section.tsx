/*
 * Combines the controls for one colour: the picker area, a hex field, and optionally an opacity
 * strip, an opacity field and an eyedropper. The component keeps no colour itself; each control
 * reports to the caller and shows what comes back as props. The opacity field is the exception in
 * that it holds unfinished text until that text can be read as a number.
 */
import { hexToRgba } from '#render-model/base/colors';
import { clamp } from '#render-model/base/numbers';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { isComposing, toPlainNumber } from '#ui-kit/number-fields/typed-number.ts';
import styles from './color.module.css';
import { ColorPicker } from './color-picker';
import { ColorStrip } from './color-strip';
import { EyedropperButton } from './eyedropper-button';
import { HexField } from './hex-field';
import { hexToHsv, hsvToHex } from './hsv';
import { useTypedText } from './use-typed-text';

export interface ColorSectionProps {
  color: string;
  onColorChange: (color: string) => void;
  /** Opacity in percent, from 1 to 100. */
  opacity?: number | undefined;
  /** Called with the new opacity. Without this callback there are no opacity controls. */
  onOpacityChange?: ((opacity: number) => void) | undefined;
  showEyedropper?: boolean | undefined;
}

/**
 * Returns null for text without a number, so that an emptied field doesn't change the opacity.
 * Numbers are cut to whole ones and limited: 250 becomes 100, and 0 becomes 1.
 */
function readOpacity(text: string): number | null {
  const typed = Number.parseInt(toPlainNumber(text, false), 10);
  return Number.isNaN(typed) ? null : clamp(typed, 1, 100);
}

function OpacityField({ opacity, onChange }: { opacity: number; onChange: (opacity: number) => void }) {
  const [text, setText] = useTypedText(String(opacity));
  // Skips unreadable text and the value the caller already has, so leaving the field after an edit
  // doesn't report the same opacity twice.
  const report = (typed: number | null) => {
    if (typed !== null && typed !== opacity) onChange(typed);
  };
  return (
    <PanelSurface className={`${styles.field} ${styles.opacity}`}>
      <input
        className={styles.input}
        aria-label="Opacity percent"
        inputMode="numeric"
        value={text}
        data-holds-typing={text !== String(opacity)}
        onChange={({ target, nativeEvent }) => {
          // Keeps the raw text, not the limited number, so the user can clear the field and type
          // anew. While an input method is composing, the report waits for the end of the
          // composition.
          setText(target.value);
          if (!isComposing(nativeEvent)) report(readOpacity(target.value));
        }}
        onCompositionEnd={({ currentTarget }) => report(readOpacity(currentTarget.value))}
        onBlur={() => {
          // Leaving the field replaces the raw text with what was understood: "250" turns into
          // "100", and unreadable text into the current opacity.
          setText(String(readOpacity(text) ?? opacity));
          report(readOpacity(text));
        }}
      />
      <FieldLabel tone="subtle">%</FieldLabel>
    </PanelSurface>
  );
}

/** Controls for a single colour: a picker and a field for its hex digits. */
export function ColorSection({
  color,
  onColorChange,
  opacity = 100,
  onOpacityChange,
  showEyedropper,
}: ColorSectionProps) {
  // The opacity strip fades to the full hue instead of the chosen colour, so its ramp stays vivid
  // even if the colour is dark or pale.
  const pureHue = hsvToHex(hexToHsv(color).h, 1, 1);
  return (
    <div className={styles.picker}>
      <ColorPicker color={color} onChange={onColorChange} />
      {onOpacityChange && (
        <ColorStrip
          name="Opacity"
          value={opacity}
          min={1}
          max={100}
          onChange={onOpacityChange}
          ramp={`linear-gradient(to right, transparent, ${pureHue})`}
          knobColor={hexToRgba(pureHue, opacity)}
        />
      )}
      <div className={styles.row}>
        <HexField color={color} onChange={onColorChange}>
          {showEyedropper && <EyedropperButton embedded onPick={onColorChange} />}
        </HexField>
        {onOpacityChange && <OpacityField opacity={opacity} onChange={onOpacityChange} />}
      </div>
    </div>
  );
}
