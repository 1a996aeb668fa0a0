/*
 * Provides a colour palette and, built on it, the panel for the document's global colour. The
 * palette doesn't own the current colour: it shows the one passed in and reports a choice through
 * `onColorChange`, whether it comes from the picker, the hex field, the eyedropper or a swatch.
 * Saved colours belong to the document and change through `store.edit`. The only local state is
 * the swatch pressed last, which determines whether a saved colour can be deleted.
 */
import { Minus, PaintBucket, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '#page-services/store';
import { ColorPicker } from '#shared/color/color-picker.tsx';
import { EyedropperButton } from '#shared/color/eyedropper-button.tsx';
import { HexField } from '#shared/color/hex-field.tsx';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import {
  CAPTURE_SWATCH_COLORS,
  DEFAULT_CAPTURE_GLOBAL_COLOR,
  normalizeCaptureHexColor,
} from '../document/capture-defaults';
import { applyGlobalColorToAll } from '../document/layer-edits';
import { addSavedColor } from '../document/saved-colors';
import styles from './inspector.module.css';

interface ColorPaletteProps {
  editor: CaptureEditorHandle;
  color: string;
  onColorChange: (color: string) => void;
}

/** Colour picker with the built-in swatches and the document's saved colours. */
export function ColorPalette({ editor: { store }, color: storedColor, onColorChange }: ColorPaletteProps) {
  // The picker, the hex field and the button that saves a colour all use this normalized value,
  // not the stored one.
  const color = normalizeCaptureHexColor(storedColor, DEFAULT_CAPTURE_GLOBAL_COLOR);
  const savedColors = useStore(store, ({ data }) => data.savedColors);
  // Holds the colour instead of its index, so that the selection still points to the same colour
  // after the saved list has changed.
  const [pressedColor, setPressedColor] = useState<string | null>(null);
  // Stays -1 for a swatch that isn't saved, which hides the delete button and marks no swatch.
  // With two saved colours, pressing the second gives 1, and deleting keeps only index 0.
  const selectedIndex = pressedColor ? savedColors.indexOf(pressedColor) : -1;

  const deleteSelected = () => {
    store.edit((document) => ({
      ...document,
      savedColors: document.savedColors.filter((_, index) => index !== selectedIndex),
    }));
    // Otherwise, saving the same colour again would select it at once.
    setPressedColor(null);
  };

  // The `Set` below merges built-in and saved colours. A colour that is in both appears once, in
  // its built-in place, which also keeps the keys unique.
  return (
    <PanelColumn>
      <ColorPicker color={color} onChange={onColorChange} />
      <HexField showsHash color={color} onChange={onColorChange}>
        <FieldLabel tone="subtle" className={styles.colorModel}>
          rgb
        </FieldLabel>
        <EyedropperButton embedded onPick={onColorChange} />
      </HexField>
      <Divider tone="soft" />
      <div className={styles.saved}>
        <div className={styles.heading}>
          <FieldLabel tone="muted">Saved colors</FieldLabel>
          {selectedIndex >= 0 && (
            <IconButton title="Delete selected color" size={28} chromeOpacity={0.7} onClick={deleteSelected}>
              <Minus size={16} />
            </IconButton>
          )}
          <IconButton
            title="Save current color"
            size={28}
            chromeOpacity={0.7}
            onClick={() => store.edit((document) => addSavedColor(document, color))}
          >
            <Plus size={16} />
          </IconButton>
        </div>
        <div className={styles.swatches}>
          {[...new Set([...CAPTURE_SWATCH_COLORS, ...savedColors])].map((swatch) => (
            <button
              key={swatch}
              type="button"
              className={styles.swatch}
              style={{ background: swatch }}
              aria-label={`Use color ${swatch}`}
              data-selected={swatch === savedColors[selectedIndex] ? '' : undefined}
              onClick={() => {
                // Pressing a swatch that isn't saved also replaces the remembered colour, so that
                // a saved colour pressed earlier can no longer be deleted by mistake.
                setPressedColor(swatch);
                onColorChange(swatch);
              }}
            />
          ))}
        </div>
      </div>
    </PanelColumn>
  );
}

/** Panel for the colour of new layers. */
export function CaptureGlobalColorPanel({ editor }: { editor: CaptureEditorHandle }) {
  // Changes in the palette go through `changeGlobalColor`; the paint bucket is a separate edit
  // that applies the colour to the layers.
  const color = useStore(editor.store, ({ data }) => data.globalColor);
  return (
    <PanelColumn>
      <header className={styles.header}>
        <IconButton aria-label="Close global color" chromeOpacity={0.6} onClick={editor.toggleColorPanel}>
          <X size={20} />
        </IconButton>
        <FieldLabel>Global Color</FieldLabel>
        <IconButton
          aria-label="Apply color to all layers"
          title="Apply to all layers"
          chromeOpacity={0.6}
          onClick={() => editor.store.edit(applyGlobalColorToAll)}
        >
          <PaintBucket size={18} />
        </IconButton>
      </header>
      <Divider tone="soft" />
      <ColorPalette editor={editor} color={color} onColorChange={editor.changeGlobalColor} />
    </PanelColumn>
  );
}
