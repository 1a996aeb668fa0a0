import { Dialog } from '@base-ui/react/dialog';
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { clamp } from '#render-model/base/numbers';
import { stacking } from '../stacking';
import styles from './side-modal.module.css';
import { useDialogStack } from './use-dialog-stack';
import { useFocusReturn } from './use-focus-return';

export type AnchorRect = Pick<DOMRect, 'top' | 'left' | 'right' | 'height'>;

interface SideModalProps {
  /** Position of the control that opened the panel. */
  anchorRect: AnchorRect;
  /** Accessible name of the panel. */
  label: string;
  onClose: () => void;
  children: ReactNode;
  side?: 'left' | 'right' | undefined;
  zIndex?: number;
  gap?: number | undefined;
  /** True to align the panel with the control's top instead of its centre. */
  alignTop?: boolean | undefined;
}

const WINDOW_MARGIN_PX = 8;
const BOTTOM_BAR_PROPERTY = '--timeline-bottom-bar-height';

/** Returns the height at the bottom that no panel may cover. The recording editor sets it for its timeline. */
function readBottomReserve(): number {
  const declaring = document.querySelector<HTMLElement>(`[style*="${BOTTOM_BAR_PROPERTY}:"]`);
  return Number.parseInt(declaring?.style.getPropertyValue(BOTTOM_BAR_PROPERTY) ?? '', 10) || 0;
}

export const raiseAnchor = ({ top, left, right, height }: AnchorRect, distance: number): AnchorRect => ({
  top: top - distance,
  left,
  right,
  height,
});

/** A panel beside the control that opened it. A click outside or Escape closes it. */
export function SideModal({
  anchorRect: { top, left, right, height },
  label,
  onClose,
  children,
  side = 'right',
  zIndex = stacking.sideModal,
  gap = 28,
  alignTop = false,
}: SideModalProps) {
  const [sheet, setSheet] = useState<HTMLDivElement | null>(null);
  const { handleOpenChange } = useDialogStack({ zIndex, hasBackdrop: false, onClose });
  const { finalFocus } = useFocusReturn();

  useLayoutEffect(() => {
    if (!sheet) return;
    const place = () => {
      const { offsetWidth, offsetHeight } = sheet;
      const wantedTop = alignTop ? top : top + (height - offsetHeight) / 2;
      const wantedLeft = side === 'left' ? left - gap - offsetWidth : right + gap;
      const lowestTop = innerHeight - readBottomReserve() - WINDOW_MARGIN_PX - offsetHeight;
      sheet.style.top = `${clamp(wantedTop, WINDOW_MARGIN_PX, lowestTop)}px`;
      sheet.style.left = `${clamp(wantedLeft, WINDOW_MARGIN_PX, innerWidth - offsetWidth - WINDOW_MARGIN_PX)}px`;
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(sheet);
    addEventListener('resize', place);
    return () => {
      observer.disconnect();
      removeEventListener('resize', place);
    };
  }, [sheet, top, left, right, height, side, gap, alignTop]);

  return (
    <Dialog.Root open modal="trap-focus" disablePointerDismissal onOpenChange={handleOpenChange}>
      <Dialog.Portal>
        {/* Doesn't contain the sheet, so that a drag that leaves the sheet doesn't end as a click here. */}
        <Dialog.Backdrop forceRender className={styles.layer} style={{ zIndex }} onClick={() => onClose()} />
        <Dialog.Popup
          ref={setSheet}
          className={styles.sheet}
          style={{ zIndex }}
          aria-label={label}
          data-side-sheet
          initialFocus={() => sheet}
          finalFocus={finalFocus}
        >
          {children}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
