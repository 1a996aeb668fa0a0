/*
 * Joins a side modal, which gets the anchor and the placement, with a modal shell, which draws the
 * title and the content. The placement props are a type of their own, so that a picker can accept
 * them and pass them on.
 */
import type { ReactNode, Ref } from 'react';
import { ModalShell } from '#ui-kit/dialogs/modal-shell.tsx';
import { type AnchorRect, SideModal } from '#ui-kit/dialogs/side-modal.tsx';
import { stacking } from '#ui-kit/stacking.ts';

export interface PickerPlacement {
  anchorRect: AnchorRect;
  onClose: () => void;
  side?: 'left' | 'right' | undefined;
  sideGap?: number | undefined;
  sideAlignTop?: boolean | undefined;
}

interface PickerSheetProps extends PickerPlacement {
  title: string;
  className?: string | undefined;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** A titled sheet next to the field that opened it. */
export function PickerSheet({ title, anchorRect, onClose, side, sideGap, sideAlignTop, ...shell }: PickerSheetProps) {
  // The title also labels the modal, and both layers get the same onClose. The remaining props,
  // className, ref and children, go to the shell.
  return (
    <SideModal
      label={title}
      anchorRect={anchorRect}
      side={side}
      gap={sideGap}
      alignTop={sideAlignTop}
      zIndex={stacking.picker}
      onClose={onClose}
    >
      <ModalShell title={title} onClose={onClose} {...shell} />
    </SideModal>
  );
}
