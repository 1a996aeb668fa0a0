/*
 * Renders a labelled switch with an info icon, whose tooltip explains the setting. It keeps no
 * state: the value comes from the caller, and each change goes straight back through `onChange`.
 */
import { Tooltip } from '@base-ui/react/tooltip';
import { Info } from 'lucide-react';
import { useRef } from 'react';
import { YesNoToggle } from '#ui-kit/buttons/yes-no-toggle.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './background.module.css';

/**
 * Serves both as the text of the tooltip and as the description of its trigger for screen readers,
 * so the two can't drift apart.
 */
const EXPLANATION = 'Automatically centers your capture by evening out the space around it.';

interface BalanceRowProps {
  /**
   * Hiding the row neither unmounts it nor changes `enabled`. It becomes inert instead, so that
   * focus and clicks can't reach the collapsed switch.
   */
  isShown: boolean;
  enabled: boolean;
  onChange: (enabled: boolean) => void;
}

/** Switch for the balance, a crop to equal margins. Collapses while the crop isn't available. */
export function BalanceRow({ isShown, enabled, onChange }: BalanceRowProps) {
  // Anchors the tooltip to the whole row, so that it lines up with the row's start instead of the
  // small icon.
  const row = useRef<HTMLDivElement>(null);
  return (
    <div className={styles.folding} inert={!isShown}>
      <div>
        <Divider tone="soft" className={styles.balanceDivider} />
        <div ref={row} className={styles.balance}>
          <FieldLabel>Balance</FieldLabel>
          <Tooltip.Root disableHoverablePopup>
            <Tooltip.Trigger
              className={styles.info}
              delay={300}
              aria-label="More information"
              aria-description={EXPLANATION}
            >
              <Info size={14} />
            </Tooltip.Trigger>
            <Tooltip.Portal>
              <Tooltip.Positioner
                anchor={row}
                side="bottom"
                align="start"
                sideOffset={8}
                collisionPadding={8}
                style={{ zIndex: stacking.tooltip }}
              >
                <Tooltip.Popup className={styles.explanation}>
                  <img src="/balance-tooltip.png" alt="" width={242} height={150} />
                  {EXPLANATION}
                </Tooltip.Popup>
              </Tooltip.Positioner>
            </Tooltip.Portal>
          </Tooltip.Root>
          <YesNoToggle ariaLabel="Balance" value={enabled} onChange={onChange} />
        </div>
      </div>
    </div>
  );
}
