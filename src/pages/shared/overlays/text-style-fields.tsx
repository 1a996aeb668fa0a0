/*
 * Provides the fields with which the user edits a text: its content, wrapping width, font, colour,
 * alignment and background. The components take their values from props and report changes through
 * callbacks, mostly as patches with a single field. Missing or unusable style values are replaced
 * for display only, so opening a panel doesn't alter a layer. Only the width field keeps a draft
 * of its own, since half-typed text isn't yet a valid width.
 */
import { useEffect, useRef } from 'react';
import type { HorizontalAlignment } from '#contracts/base/geometry';
import { normalizeHexColor } from '#render-model/base/colors';
import { clamp, isFiniteNumber } from '#render-model/base/numbers';
import { DEFAULT_TEXT_FONT_FAMILY, TEXT_FONT_FAMILIES } from '#render-model/text/text-fonts';
import {
  MAX_TEXT_FONT_SIZE,
  MIN_TEXT_FONT_SIZE,
  normalizeTextAlign,
  normalizeTextFontSize,
  normalizeTextFontWeight,
  TEXT_FONT_SIZE_OPTIONS,
  TEXT_FONT_WEIGHT_OPTIONS,
} from '#render-model/text/text-layout';
import { TEXT_OVERLAY_PLACEHOLDER } from '#render-model/text/text-overlay-style';
import { AlignmentButtons } from '#ui-kit/buttons/alignment-buttons.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { SelectField } from '#ui-kit/fields/select-field.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import { useTypingHistory } from '#ui-kit/fields/use-typing-history.ts';
import { TextAlignCenterIcon, TextAlignLeftIcon, TextAlignRightIcon } from '#ui-kit/icons/editor-icons.tsx';
import { EditableNumberDropdownField } from '#ui-kit/number-fields/editable-number-dropdown-field.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { isComposing, toPlainNumber } from '#ui-kit/number-fields/typed-number.ts';
import { ColorOpacityRow } from '../color/color-opacity-row';
import { useTypedText } from '../color/use-typed-text';
import styles from './overlays.module.css';

/** Style settings for the texts of screenshots, recordings and title cards. */
interface TextStyle {
  fontFamily: string;
  fontWeight: number;
  fontSize: number;
  color: string;
  /**
   * Whole percent from 0 to 100 as shown by the fields, not a fraction of 1.
   */
  opacity: number;
  textAlign: HorizontalAlignment;
  backgroundEnabled: boolean;
  backgroundColor: string;
  backgroundOpacity: number;
  backgroundRadius: number;
  backgroundPadding: number;
}

interface TextStyleFieldsProps {
  /**
   * Fields may be absent or undefined, for which the components below show a fallback. Changes go
   * out through the narrower type in onChange.
   */
  style: { [Field in keyof TextStyle]?: TextStyle[Field] | undefined };
  onChange: (change: Partial<TextStyle>) => void;
}

const DEFAULT_FONT_SIZE = 56;
const WIDEST_TEXT_PX = 7680;
const FIRST_FIXED_WIDTH_PX = 300;
const LARGEST_BACKGROUND_LENGTH_PX = 120;

const TEXT_ALIGNMENTS = [
  { value: 'left', icon: () => <TextAlignLeftIcon size={20} /> },
  { value: 'center', icon: () => <TextAlignCenterIcon size={20} /> },
  { value: 'right', icon: () => <TextAlignRightIcon size={20} /> },
] as const;

/**
 * The mode isn't stored separately: a width of null means "fit" and a number means "fixed".
 */
const WIDTH_MODES = [
  { value: 'fit', label: 'Fit' },
  { value: 'fixed', label: 'Fixed' },
] as const;

/**
 * Prepares a stored number for a whole-number control. With a highest value of 120, 130 becomes
 * 120, 11.6 becomes 12 and a negative number becomes 0, while a missing or non-finite value gives
 * the fallback, which isn't limited.
 */
const wholeUpTo = (highest: number, value: number | undefined, fallback: number) =>
  isFiniteNumber(value) ? clamp(Math.round(value), 0, highest) : fallback;

/** Field for the width at which a text wraps, or null for none. Collapses while there is no such width. */
export function TextWidthRow({
  width,
  onChange,
}: {
  width: number | null | undefined;
  onChange: (width: number | null) => void;
}) {
  // Null, undefined and non-finite numbers all count as having no width.
  const isFixed = isFiniteNumber(width);
  const shown = isFixed ? String(Math.round(width)) : '';
  // The draft can differ from the stored width while the user types, for example when the field is
  // emptied. Leaving the field sets it back to the stored width.
  const [text, setText] = useTypedText(shown);
  function report(typedText: string): void {
    const typed = Number.parseInt(toPlainNumber(typedText, false), 10);
    // The comparison is also false for NaN, so empty text, words and 0 report nothing and the last
    // valid width stays in force. A typed 9000 is reported as 7680.
    if (typed > 0) onChange(Math.min(typed, WIDEST_TEXT_PX));
  }
  // The content stays mounted while folded, so inert is needed to keep it out of reach of focus
  // and clicks.
  return (
    <div className={styles.folding} inert={!isFixed}>
      <div>
        <FieldGroup label="Width">
          <div className={styles.width}>
            <TextField
              aria-label="Width"
              inputMode="numeric"
              placeholder="auto"
              value={text}
              onChange={({ target, nativeEvent }) => {
                setText(target.value);
                // While an input method is composing, the text is displayed but not reported; the
                // end of the composition reports the result. Enter is ignored during composition
                // for the same reason, as it then confirms the composed text rather than the
                // field.
                if (!isComposing(nativeEvent)) report(target.value);
              }}
              onCompositionEnd={({ currentTarget }) => report(currentTarget.value)}
              onBlur={() => setText(shown)}
              onKeyDown={({ key, currentTarget, nativeEvent }) =>
                key === 'Enter' && !nativeEvent.isComposing && currentTarget.blur()
              }
            />
            <FieldLabel tone="subtle" className={styles.unit}>
              px
            </FieldLabel>
            <SelectField
              name="Width mode"
              options={WIDTH_MODES}
              value={isFixed ? 'fixed' : 'fit'}
              onChange={(mode) => onChange(mode === 'fixed' ? (width ?? FIRST_FIXED_WIDTH_PX) : null)}
            />
          </div>
        </FieldGroup>
      </div>
    </div>
  );
}

interface TextContentFieldProps {
  /** Accessible name of the field. */
  name?: string;
  text: string;
  onChange: (text: string) => void;
  /** Whether the text has just been added, so that typing replaces it. */
  isNew?: boolean;
}

export function TextContentField({ name = 'Content', text, onChange, isNew }: TextContentFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useTypingHistory(field);
  // Runs after mounting and whenever isNew changes, so ordinary edits of the text don't select it
  // again. The textarea is rendered unconditionally, hence the ref is set by then. Focusing
  // without scrolling keeps the surrounding page in place.
  useEffect(() => {
    if (!isNew) return;
    field.current!.focus({ preventScroll: true });
    field.current!.select();
  }, [isNew]);
  // Content is reported on every change, so Escape only leaves the field and discards nothing.
  // During composition Escape belongs to the input method and is left alone.
  return (
    <FieldGroup label="Content">
      <textarea
        ref={field}
        className={styles.content}
        aria-label={name}
        placeholder="Type your text..."
        value={text}
        // Typing replaces the text of a new layer.
        onFocus={({ target }) => target.value === TEXT_OVERLAY_PLACEHOLDER && target.select()}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={({ key, currentTarget, nativeEvent }) =>
          key === 'Escape' && !nativeEvent.isComposing && currentTarget.blur()
        }
      />
    </FieldGroup>
  );
}

interface FontFieldsProps {
  style: Pick<TextStyleFieldsProps['style'], 'fontFamily' | 'fontWeight' | 'fontSize'>;
  onChange: (change: Partial<Pick<TextStyle, 'fontFamily' | 'fontWeight' | 'fontSize'>>) => void;
  /** Weight to show if the current one isn't in the list. */
  defaultWeight?: number | undefined;
}

/**
 * Fields for the font. A value that isn't in a list is displayed as another one, but kept until the user changes it.
 */
export function FontFields({ style, onChange, defaultWeight }: FontFieldsProps) {
  // A family of only spaces also falls back to the default.
  const family = style.fontFamily?.trim() || DEFAULT_TEXT_FONT_FAMILY;
  const size = normalizeTextFontSize(style.fontSize, DEFAULT_FONT_SIZE);
  // An unlisted family or size is added to its list so that the field can show it, and the Set
  // prevents a duplicate if it is listed already. Sizes need a numeric comparison, since the
  // default sort compares text and would put 100 before 24.
  return (
    <>
      <SelectField
        name="Font family"
        options={[...new Set([...TEXT_FONT_FAMILIES, family])].map((value) => ({ value, label: value }))}
        value={family}
        onChange={(fontFamily) => onChange({ fontFamily })}
      />
      <div className={styles.withNarrowField}>
        <SelectField
          name="Font weight"
          options={TEXT_FONT_WEIGHT_OPTIONS}
          value={normalizeTextFontWeight(style.fontWeight, defaultWeight)}
          onChange={(fontWeight) => onChange({ fontWeight })}
        />
        <EditableNumberDropdownField
          options={[...new Set([...TEXT_FONT_SIZE_OPTIONS, size])].sort((a, b) => a - b)}
          min={MIN_TEXT_FONT_SIZE}
          max={MAX_TEXT_FONT_SIZE}
          value={size}
          onChange={(fontSize) => onChange({ fontSize })}
        />
      </div>
    </>
  );
}

export function TextStyleFields({
  style,
  onChange,
  defaultWeight,
}: TextStyleFieldsProps & Pick<FontFieldsProps, 'defaultWeight'>) {
  // This colour also serves as the fallback for a picked one, so an unusable pick leaves the shown
  // colour in place.
  const color = normalizeHexColor(style.color, '#FFFFFF');
  return (
    <FieldGroup label="Text">
      <FontFields style={style} onChange={onChange} defaultWeight={defaultWeight} />
      <ColorOpacityRow
        title="Text color"
        side="left"
        color={color}
        onColorChange={(picked) => onChange({ color: normalizeHexColor(picked, color) })}
        opacityName="Text opacity"
        opacity={wholeUpTo(100, style.opacity, 100)}
        onOpacityChange={(opacity) => onChange({ opacity })}
      />
      <AlignmentButtons
        options={TEXT_ALIGNMENTS}
        value={normalizeTextAlign(style.textAlign)}
        onChange={(textAlign) => onChange({ textAlign })}
      />
    </FieldGroup>
  );
}

/**
 * A missing backgroundEnabled counts as off, and the first toggle then sends true. Radius and
 * padding show 12 if they are missing, but that 12 isn't written to the style by switching the
 * background on.
 */
export function TextBackgroundRow({ style, onChange }: TextStyleFieldsProps) {
  const color = normalizeHexColor(style.backgroundColor, '#000000');
  // Both lengths share the same range and fallback, so only the label and the patched field vary.
  const lengthSlider = (label: string, field: 'backgroundRadius' | 'backgroundPadding') => (
    <InputSlider
      label={label}
      max={LARGEST_BACKGROUND_LENGTH_PX}
      value={wholeUpTo(LARGEST_BACKGROUND_LENGTH_PX, style[field], 12)}
      onChange={(length) => onChange({ [field]: Math.round(length) })}
    />
  );
  return (
    <ToggleRow
      label="Background"
      enabled={style.backgroundEnabled === true}
      onToggle={() => onChange({ backgroundEnabled: !style.backgroundEnabled })}
    >
      <ColorOpacityRow
        title="Background color"
        side="left"
        color={color}
        onColorChange={(picked) => onChange({ backgroundColor: normalizeHexColor(picked, color) })}
        opacityName="Background opacity"
        opacity={wholeUpTo(100, style.backgroundOpacity, 100)}
        onOpacityChange={(backgroundOpacity) => onChange({ backgroundOpacity })}
      />
      {lengthSlider('Radius', 'backgroundRadius')}
      {lengthSlider('Padding', 'backgroundPadding')}
    </ToggleRow>
  );
}
