import { ChevronDown, SlidersHorizontal } from 'lucide-react';
import { type MouseEvent, useRef } from 'react';
import { IconButton } from '../buttons/icon-button';
import { PanelSurface } from '../layout/panel-surface';
import { type FieldOption, OptionList } from '../menus/option-list';
import styles from './select-field.module.css';

export interface SelectFieldProps<Value extends string | number> {
  value: Value | undefined;
  options: readonly FieldOption<Value>[];
  onChange: (value: Value) => void;
  disabled?: boolean;
  /** Accessible name; by default the selected option. */
  name?: string;
}

/** A field that opens a list of options. */
export function SelectField<Value extends string | number>({
  value,
  options,
  onChange,
  disabled = false,
  name,
}: SelectFieldProps<Value>) {
  const label = options.find((option) => String(option.value) === String(value))?.label ?? '';
  return (
    <PanelSurface className={styles.field} data-disabled={disabled ? '' : undefined}>
      <span className={styles.text}>{label}</span>
      <ChevronDown size={14} className={styles.chevron} />
      <OptionList name={name ?? label} options={options} value={value} onChange={onChange} disabled={disabled} />
    </PanelSurface>
  );
}

interface SelectFieldWithActionProps<Value extends string | number> extends SelectFieldProps<Value> {
  /** Called with the field's position in the window, so that a panel can open beside it. */
  onActionClick?: ((fieldRectangle: DOMRect, click: MouseEvent) => void) | undefined;
  showAction?: boolean;
}

/** A field that opens a list of options, with a button at its end for the settings of the selected option. */
export function SelectFieldWithAction<Value extends string | number>({
  onActionClick,
  showAction = false,
  ...field
}: SelectFieldWithActionProps<Value>) {
  const rowRef = useRef<HTMLDivElement>(null);
  return (
    <div ref={rowRef} className={styles.row}>
      <SelectField {...field} />
      {showAction && onActionClick && (
        <IconButton
          tone="overlay"
          title="Open animation settings"
          onClick={(click) => rowRef.current && onActionClick(rowRef.current.getBoundingClientRect(), click)}
        >
          <SlidersHorizontal size={16} />
        </IconButton>
      )}
    </div>
  );
}
