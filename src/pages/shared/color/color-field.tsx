import { useState } from 'react';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import type { ColorSectionProps } from './color-section';
import { CustomColorButton, type CustomColorButtonProps } from './custom-color-button';
import { CustomColorPicker } from './custom-color-picker';

export interface ColorFieldProps extends ColorSectionProps, Pick<CustomColorButtonProps, 'trailingAction'> {
  /** Of the picker; screen readers hear it on the button too. */
  title: string;
  /** The button reads "Select...", and the picker starts at `color`. */
  isEmpty?: boolean;
  /** Where the picker opens: "left" for the panels of a right sidebar. */
  side?: 'left' | 'right';
  onOpen?: (() => void) | undefined;
}

/** A colour button together with the picker that it opens. */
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
