import { clsx } from 'clsx';
import { clamp } from '#render-model/base/numbers';
import styles from './color.module.css';
import { knobLeft, onArrowKeys, useAreaDrag } from './strip-input';

interface ColorStripProps {
  name: string;
  value: number;
  min: number;
  max: number;
  /** Called with whole numbers only. */
  onChange: (value: number) => void;
  /** CSS background of the strip, drawn over a checkerboard. */
  ramp: string;
  knobColor: string;
}

/** A slider with a coloured track, for a hue or an opacity. */
export function ColorStrip({ name, value, min, max, onChange, ramp, knobColor }: ColorStripProps) {
  const fraction = (value - min) / (max - min);
  const startDrag = useAreaDrag({ x: fraction, y: 0 }, ({ x }) => onChange(min + Math.round(x * (max - min))));
  return (
    <div
      className={clsx(styles.strip, styles.checkered)}
      role="slider"
      tabIndex={0}
      aria-label={name}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      onPointerDown={startDrag}
      onKeyDown={onArrowKeys(({ x, y }) => onChange(clamp(value + x - y, min, max)))}
    >
      <div className={styles.paint} style={{ background: ramp }} />
      <div className={styles.knob} style={{ left: knobLeft(fraction, 9), background: knobColor }} />
    </div>
  );
}
