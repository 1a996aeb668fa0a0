import type { ComponentType } from 'react';
import { CheckIcon, type DockIconProps } from '../icons/dock-icons';
import { DockMenu } from '../menus/dock-menu';
import styles from './device-picker.module.css';

export interface DockDeviceOption {
  id: string;
  /** Name of the device. May be empty. */
  label: string;
}

const ROW_HEIGHT = 44;
const ROW_GAP = 4;
const MAX_VISIBLE_ROWS = 3;

interface DevicePickerProps {
  /** "Camera" or "Microphone". */
  kind: string;
  Icon: ComponentType<DockIconProps>;
  /** Icon for the choice of no device. */
  NoneIcon: ComponentType<DockIconProps>;
  devices: DockDeviceOption[];
  isLoading: boolean;
  selectedId: string | null;
  onSelect: (id: string | null) => void;
}

/** List of cameras or microphones, with a choice for no device. */
export function DevicePicker({ kind, Icon, NoneIcon, devices, isLoading, selectedId, onSelect }: DevicePickerProps) {
  const rows = [
    { id: null, label: `No ${kind}`, RowIcon: NoneIcon },
    ...(isLoading ? [] : devices).map(({ id, label }, index) => ({
      id,
      label: label || `${kind} ${index + 1}`,
      RowIcon: Icon,
    })),
  ];
  const visibleRows = isLoading ? 2 : Math.min(rows.length, MAX_VISIBLE_ROWS);
  const height = ROW_HEIGHT * visibleRows + ROW_GAP * (visibleRows - 1);

  return (
    <DockMenu className={styles.picker} aria-label={kind} aria-busy={isLoading} style={{ height }}>
      {rows.map(({ id, label, RowIcon }) => (
        <button
          key={id}
          type="button"
          role="menuitemradio"
          className={styles.row}
          aria-checked={id === selectedId}
          title={label}
          // Reports no device even if it is selected, because one that is enabled by default may be found later.
          onClick={() => (id !== selectedId || id === null) && onSelect(id)}
        >
          <RowIcon size={20} />
          <span className={styles.label}>{label}</span>
          {id === selectedId && <CheckIcon size={16} />}
        </button>
      ))}
      {isLoading && <div className={styles.placeholder} />}
    </DockMenu>
  );
}
