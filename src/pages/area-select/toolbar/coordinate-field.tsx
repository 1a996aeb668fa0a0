/*
 * Shows one coordinate of the selection and sends edits to the overlay store. While the store's
 * typed entry names this field, its raw text is shown, so clamping doesn't rewrite a half-typed
 * number; otherwise the rounded coordinate is shown. Enter only removes the focus, so it ends an
 * edit through the same blur handler.
 */
import type { DisplayRectangle } from '#contracts/base/geometry';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { type AreaOverlay, type CoordinateName, useAreaOverlayState } from '../area-overlay-store';
import styles from './coordinate-field.module.css';
import { leaveCoordinate, limitsOf, typeCoordinate } from './edit-coordinates';

interface CoordinateFieldProps {
  overlay: AreaOverlay;
  name: CoordinateName;
  /** "X", "Y", "W" or "H". */
  label: string;
  area: DisplayRectangle;
}

/** Number field for one coordinate of the selection. */
export function CoordinateField({ overlay, name, label, area }: CoordinateFieldProps) {
  const { typed } = useAreaOverlayState(overlay);
  // With a display 1440 wide and an area 400 wide, x may go up to 1040.
  const { min, max } = limitsOf(overlay, area)[name];
  return (
    <Tooltip text="Display coordinates">
      <label className={styles.field}>
        <span className={styles.label}>{label}</span>
        <input
          type="number"
          className={styles.input}
          aria-label={`${label} in display coordinates`}
          min={min}
          max={max}
          step="any"
          value={typed?.name === name ? typed.text : Math.round(area[name])}
          onChange={({ target }) => typeCoordinate(overlay, name, target.value)}
          onBlur={() => leaveCoordinate(overlay, name)}
          onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
        />
      </label>
    </Tooltip>
  );
}
