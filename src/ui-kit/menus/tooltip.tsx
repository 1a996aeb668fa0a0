import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';
import { stacking } from '../stacking';
import styles from './tooltip.module.css';

/** All triggers of a page share one tooltip: the first takes a moment, the next ones follow at once. */
const sharedTooltip = BaseTooltip.createHandle<ReactNode>();

interface TooltipProps {
  /** Without a text, the element stands alone. */
  text: ReactNode;
  children: ReactElement;
}

/** Explains an element while the pointer rests on it or the keyboard has reached it. It is no name for screen readers. */
export function Tooltip({ text, children }: TooltipProps) {
  if (!text) return children;
  return <BaseTooltip.Trigger handle={sharedTooltip} payload={text} render={children} />;
}

/**
 * Once a menu or dialog has closed, its button gets the focus back, from no other element. The person has just used it,
 * so it needs no explanation.
 */
const isFocusReturned = ({ reason, event }: BaseTooltip.Root.ChangeEventDetails): boolean =>
  reason === 'trigger-focus' && event instanceof FocusEvent && event.relatedTarget === null;

/** Where the tooltips of a page are drawn. */
export function TooltipLayer() {
  return (
    <BaseTooltip.Root
      handle={sharedTooltip}
      disableHoverablePopup
      onOpenChange={(isOpen, details) => {
        if (isOpen && isFocusReturned(details)) details.cancel();
      }}
    >
      {({ payload }) => (
        <BaseTooltip.Portal>
          <BaseTooltip.Positioner sideOffset={6} collisionPadding={8} style={{ zIndex: stacking.tooltip }}>
            <BaseTooltip.Popup className={styles.tooltip}>{payload}</BaseTooltip.Popup>
          </BaseTooltip.Positioner>
        </BaseTooltip.Portal>
      )}
    </BaseTooltip.Root>
  );
}
