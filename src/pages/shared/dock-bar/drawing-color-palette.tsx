/*
 * Shows a row of color buttons while the user is drawing. The parent owns both the mode and the
 * color, and this component only remembers whether the palette is still on screen, so that it can
 * animate out before it is removed.
 */
import { clsx } from 'clsx';
import { useEffect, useState } from 'react';
import panelStyles from './bar-panel.module.css';
import styles from './drawing-color-palette.module.css';

/**
 * The pressed state compares strings exactly, so `drawingColor` must use the same uppercase form.
 * With `#ffffff`, no swatch would appear pressed.
 */
const COLORS = ['#FF0000', '#0090FF', '#FFE600', '#000000', '#FFFFFF'];
/** Duration of the closing animation. */
const LEAVE_MS = 180;

interface DrawingColorPaletteProps {
  isDrawing: boolean;
  drawingColor: string;
  onDrawingColorChange: (color: string) => void;
}

export function DrawingColorPalette({ isDrawing, drawingColor, onDrawingColorChange }: DrawingColorPaletteProps) {
  const [isPresent, setPresent] = useState(isDrawing);
  // Setting the state during rendering shows the palette at once, without first committing an
  // empty frame.
  if (isDrawing && !isPresent) setPresent(true);

  useEffect(() => {
    if (isDrawing) return;
    const end = setTimeout(setPresent, LEAVE_MS, false);
    // Drawing again within the 180 ms cancels the removal, so the palette stays.
    return () => clearTimeout(end);
  }, [isDrawing]);

  if (!isPresent) return null;
  return (
    // The dock's page looks for `data-dock-color-palette` when it measures the dock's content.
    <fieldset
      className={clsx(panelStyles.panel, styles.tray)}
      data-dock-color-palette
      data-motion={isDrawing ? 'entering' : 'leaving'}
      aria-label="Drawing color"
      inert={!isDrawing}
    >
      {COLORS.map((color) => (
        <button
          key={color}
          type="button"
          className={styles.swatch}
          style={{ background: color }}
          data-color={color}
          aria-label={`Select drawing color ${color}`}
          aria-pressed={color === drawingColor}
          onClick={() => onDrawingColorChange(color)}
        />
      ))}
    </fieldset>
  );
}
