import { DimensionInput } from '#ui-kit/number-fields/dimension-input.tsx';
import styles from './color.module.css';
import { ColorField, type ColorFieldProps } from './color-field';

interface ColorOpacityRowProps extends ColorFieldProps {
  /** Percent. */
  opacity: number;
  onOpacityChange: (opacity: number) => void;
  /** What screen readers call the number. */
  opacityName: string;
  minOpacity?: number;
  /** The picker has opacity controls as well. */
  picksOpacity?: boolean;
}

/** A colour field with its opacity beside it. */
export function ColorOpacityRow({
  opacityName,
  minOpacity = 0,
  picksOpacity = false,
  onOpacityChange,
  ...field
}: ColorOpacityRowProps) {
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
