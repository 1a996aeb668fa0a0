/*
 * Lets the user choose a colour by hue, saturation and value while the caller stores plain hex.
 * Drags and arrow keys go through `change`, which places the knobs and reports the hex colour. The
 * caller's new `color` then comes back as a prop and is compared with the placed knobs.
 */
import { useState } from 'react';
import { clamp } from '#render-model/base/numbers';
import styles from './color.module.css';
import { ColorStrip } from './color-strip';
import { type Hsv, hexToHsv, hexToHsvKeepingHue, hsvToHex } from './hsv';
import { onArrowKeys, useAreaDrag } from './strip-input';

interface ColorPickerProps {
  color: string;
  onChange: (color: string) => void;
}

/**
 * Red stands at both ends because the hue is a circle: 0 and 360 degrees are the same colour.
 */
const HUE_RAMP = 'linear-gradient(to right, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00)';

const hexOf = ({ h, s, v }: Hsv) => hsvToHex(h, s, v);
const percent = (fraction: number) => `${Math.round(fraction * 100)}%`;

/** Colour picker with an area for saturation and value, and a slider for the hue. */
export function ColorPicker({ color, onChange }: ColorPickerProps) {
  // Position of the knobs. Many positions have the same hex colour, so the knobs only move when the colour changes.
  const [placed, setPlaced] = useState(() => hexToHsv(color));
  // With a value of 0, each hue and saturation gives #000000. The stored position therefore stays
  // while it still yields `color`, or the knobs would jump on black and grey.
  const hsv = hexOf(placed) === color.toLowerCase() ? placed : hexToHsvKeepingHue(color, placed.h);
  // Remembers the hue for a later grey, which has none of its own. Saturation and value needn't be
  // stored, as they are derived again from `color`.
  if (hsv.h !== placed.h) setPlaced(hsv);

  const change = (part: Partial<Hsv>) => {
    const next = { ...hsv, ...part };
    setPlaced(next);
    onChange(hexOf(next));
  };
  // The vertical axis is flipped, since full value is at the top: a pointer at a quarter of the
  // height gives a value of 0.75.
  const startDrag = useAreaDrag({ x: hsv.s, y: 1 - hsv.v }, ({ x, y }) => change({ s: x, v: 1 - y }));
  const pureHue = hsvToHex(hsv.h, 1, 1);

  return (
    <div className={styles.picker}>
      <div
        className={styles.area}
        style={{ backgroundColor: pureHue }}
        role="slider"
        tabIndex={0}
        aria-label="Saturation and brightness"
        aria-valuenow={Math.round(hsv.s * 100)}
        aria-valuetext={`Saturation ${percent(hsv.s)}, brightness ${percent(hsv.v)}`}
        onPointerDown={startDrag}
        onKeyDown={onArrowKeys(({ x, y }) =>
          change({ s: clamp(hsv.s + x / 100, 0, 1), v: clamp(hsv.v - y / 100, 0, 1) }),
        )}
      >
        <div
          className={styles.knob}
          style={{ left: `${hsv.s * 100}%`, top: `${(1 - hsv.v) * 100}%`, background: color }}
        />
      </div>
      <ColorStrip
        name="Hue"
        value={Math.round(hsv.h * 360)}
        min={0}
        max={360}
        onChange={(degrees) => change({ h: degrees / 360 })}
        ramp={HUE_RAMP}
        knobColor={pureHue}
      />
    </div>
  );
}
