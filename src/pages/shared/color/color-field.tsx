import { useState } from 'react';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import type { ColorSectionProps } from './color-section';
import { CustomColorButton, type CustomColorButtonProps } from './custom-color-button';
import { CustomColorPicker } from './custom-color-picker';

export interface ColorFieldProps extends ColorSectionProps, Pick<CustomColorButtonProps, 'trailingAction'> {
  /** Title of the picker and accessible name of the button. */
  title: string;
  /** Whether no colour is chosen. The button then shows "Select...", and the picker starts with `color`. */
  isEmpty?: boolean;
  /** Side on which the picker opens: "left" for panels in a right sidebar. */
  side?: 'left' | 'right';
  onOpen?: (() => void) | undefined;
}

/** A colour button with its picker. */
export function ColorField({ title, isEmpty = false, trailingAction, onOpen, ...picker }: ColorFieldProps) {
  const [anchorRect, setAnchorRect] = useState<AnchorRect | null>(null);
  return (
    <>
      <CustomColorButton
        name={title}
        snapshot={isEmpty ? null : { color: picker.color }}
        trailingAction={trailingAction}
        onOpen={(rectangle) => {
          onOpen?.();
          setAnchorRect(rectangle);
        }}
      />
      {anchorRect && (
        <CustomColorPicker
          {...picker}
          variant="color-only"
          title={title}
          anchorRect={anchorRect}
          onClose={() => setAnchorRect(null)}
        />
      )}
    </>
  );
}
