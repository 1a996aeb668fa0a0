/*
 * Pairs a colour button and its picker with a number field for the opacity. The caller holds the
 * value, and edits in either place go to the same callback.
 */
import { DimensionInput } from '#ui-kit/number-fields/dimension-input.tsx';
import styles from './color.module.css';
import { ColorField, type ColorFieldProps } from './color-field';

interface ColorOpacityRowProps extends ColorFieldProps {
  /** Opacity in percent. */
  opacity: number;
  onOpacityChange: (opacity: number) => void;
  /** Accessible name of the opacity field. */
  opacityName: string;
  /**
   * Lower limit of the number field alone; it isn't passed on to the picker.
   */
  minOpacity?: number;
  /** Whether the picker has opacity controls, too. */
  picksOpacity?: boolean;
}

export function ColorOpacityRow({
  opacityName,
  minOpacity = 0,
  picksOpacity = false,
  onOpacityChange,
  ...field
}: ColorOpacityRowProps) {
  // `opacity` stays in `field` and so reaches the picker too, but the picker shows its opacity
  // controls only if it also gets the callback.
  return (
    <div className={styles.withOpacity}>
      <ColorField {...field} onOpacityChange={picksOpacity ? onOpacityChange : undefined} />
      <DimensionInput
        name={opacityName}
        value={field.opacity}
        unit="%"
        min={minOpacity}
        max={100}
        onChange={onOpacityChange}
      />
    </div>
  );
}
