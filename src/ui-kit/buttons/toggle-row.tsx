import { Minus, Plus } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { FieldLabel } from '../fields/field-label';
import styles from './toggle-row.module.css';

interface ToggleRowProps {
  label: ReactNode;
  enabled: boolean;
  onToggle: () => void;
  /** The icon, with a size of 16 px. */
  icon?: ReactNode;
  labelColor?: string | undefined;
  style?: CSSProperties;
  /** Controls of the feature, shown while it is on. */
  children?: ReactNode;
}

/** A row with a switch that turns a feature on and off. */
export function ToggleRow({ label, enabled, onToggle, icon, labelColor, style, children }: ToggleRowProps) {
  const Sign = enabled ? Minus : Plus;
  return (
    <div className={styles.row} style={style}>
      <button type="button" className={styles.head} aria-expanded={enabled} onClick={() => onToggle()}>
        {icon && <span className={styles.icon}>{icon}</span>}
        <FieldLabel color={labelColor}>{label}</FieldLabel>
        <Sign size={16} className={styles.sign} />
      </button>
      {enabled && children}
    </div>
  );
}
