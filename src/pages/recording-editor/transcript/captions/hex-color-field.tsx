/*
 * Keeps the typed text apart from the applied colour, so that a half-typed value can stand in the
 * field without reaching the parent. Text is reduced to hex digits, normalized and reported if the
 * colour differs, whereas the picker reports straight to the parent.
 */
import { useRef, useState } from 'react';
import { normalizeHexColor } from '#render-model/base/colors';
import { CustomColorPicker } from '#shared/color/custom-color-picker.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import styles from './captions.module.css';

interface HexColorFieldProps {
  /** Title of the picker, and name of the text field for screen readers. */
  title: string;
  color: string;
  onChange(color: string): void;
  unit?: string;
}

/**
 * Text field for a colour, with a swatch that opens the picker. A colour with three digits is applied when the field
 * loses the focus.
 */
export function HexColorField({ title, color, onChange, unit }: HexColorFieldProps) {
  const fieldRef = useRef<HTMLDivElement>(null);
  // Holds both whether the picker is open (null is closed) and where it is anchored, as measured
  // at the click.
  const [anchorRect, setAnchorRect] = useState<AnchorRect | null>(null);
  // Null means that nothing is being typed and the field shows the applied colour. An empty string
  // is a cleared field, which is why the value is chosen with ?? and not ||.
  const [typed, setTyped] = useState<string | null>(null);
  // Drops the "#" and other characters, then cuts to six digits, so "#1a2b3c80" becomes "1a2b3c".
  const digitsOf = (text: string) => text.replace(/[^\da-f]/gi, '').slice(0, 6);
  const report = (digits: string) => {
    const next = normalizeHexColor(digits, color);
    if (next !== color) onChange(next);
  };

  return (
    <PanelSurface ref={fieldRef} className={styles.colorField}>
      <button
        type="button"
        className={styles.colorSwatch}
        style={{ background: color }}
        aria-label={`Pick ${title.toLowerCase()}`}
        aria-haspopup="dialog"
        onClick={() => setAnchorRect(fieldRef.current!.getBoundingClientRect())}
      />
      <input
        className={styles.colorInput}
        aria-label={title}
        autoComplete="off"
        spellCheck={false}
        value={typed ?? color.toUpperCase()}
        onChange={({ target }) => {
          setTyped(target.value);
          // Shorter input waits for the blur, because "fff" may be the start of "fff000" and would
          // briefly apply another colour.
          if (digitsOf(target.value).length === 6) report(digitsOf(target.value));
        }}
        onBlur={() => {
          if (typed !== null) report(digitsOf(typed));
          setTyped(null);
        }}
      />
      {unit && <FieldLabel tone="subtle">{unit}</FieldLabel>}
      {anchorRect && (
        <CustomColorPicker
          variant="color-only"
          title={title}
          side="left"
          anchorRect={anchorRect}
          color={color}
          onColorChange={onChange}
          onClose={() => setAnchorRect(null)}
        />
      )}
    </PanelSurface>
  );
}
