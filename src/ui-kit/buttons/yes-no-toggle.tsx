/*
 * A switch without state of its own: a click reports the opposite of `value`, and the switch shows
 * it once the caller passes it back.
 */
import styles from './yes-no-toggle.module.css';

interface YesNoToggleProps {
  value: boolean;
  onChange: (value: boolean) => void;
  ariaLabel?: string | undefined;
  size?: 'md' | 'sm';
}

export function YesNoToggle({ value, onChange, ariaLabel, size = 'md' }: YesNoToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      className={styles.track}
      data-size={size}
      aria-checked={value}
      aria-label={ariaLabel}
      onClick={() => onChange(!value)}
    >
      <span className={styles.knob} />
    </button>
  );
}
