import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';
import { stacking } from '../stacking';
import styles from './tooltip.module.css';

/** The tooltip that all elements of a page share. The first one appears after a delay, later ones at once. */
const sharedTooltip = BaseTooltip.createHandle<ReactNode>();

interface TooltipProps {
  /** Text of the tooltip. Without one, only the element is rendered. */
  text: ReactNode;
  children: ReactElement;
}

/**
 * Shows an explanation while the pointer rests on an element or the keyboard has focused it. Screen readers don't use
 * it as a name.
 */
export function Tooltip({ text, children }: TooltipProps) {
  if (!text) return children;
  return <BaseTooltip.Trigger handle={sharedTooltip} payload={text} render={children} />;
}

/**
 * Whether a button got the focus back after its menu or dialog closed. It needs no tooltip then, since the person has
 * just used it.
 */
const isFocusReturned = ({ reason, event }: BaseTooltip.Root.ChangeEventDetails): boolean =>
  reason === 'trigger-focus' && event instanceof FocusEvent && event.relatedTarget === null;

/** Renders the page's tooltip. */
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
