/*
 * Provides the two parts of the bar that belong to its first view. Both pass `isShown` on to a
 * `DockCollapsible` instead of leaving out their content, and both report presses through
 * callbacks without keeping state.
 */
import { DockButton } from './dock-button';
import { DockCollapsible } from './dock-collapsible';
import { DockDivider } from './dock-divider';
import { DashboardIcon } from './icons/dashboard-icon';
import { RecordIcon } from './icons/dock-icons';
import type { RowTooltips } from './use-row-tooltips';

interface RecordChoiceProps {
  isShown: boolean;
  durationMs: number;
  onSelect: () => void;
}

/** The "Record" button of the first view. The "Capture" button of that view is the `PrimaryButton`. */
export const RecordChoice = ({ isShown, durationMs, onSelect }: RecordChoiceProps) => (
  <DockCollapsible expanded={isShown} durationMs={durationMs}>
    <DockButton tone="choice" onClick={onSelect}>
      <RecordIcon size={20} />
      Record
    </DockButton>
  </DockCollapsible>
);

interface DashboardSlotProps {
  isShown: boolean;
  tooltips: RowTooltips;
  /**
   * Without it, the button stays in place but is disabled.
   */
  onOpenLibrary?: (() => void) | undefined;
  onClose: () => void;
}

/** Button of the first view that opens the library. */
export function DashboardSlot({ isShown, tooltips, onOpenLibrary, onClose }: DashboardSlotProps) {
  // Opens the library before closing the dock. The browser test checks this order, so the two
  // calls can't be swapped.
  const open = () => {
    onOpenLibrary?.();
    onClose();
  };
  return (
    <DockCollapsible expanded={isShown} marginLeft={8}>
      <DockDivider />
      <DockButton
        aria-label="Open dashboard"
        disabled={!onOpenLibrary}
        onClick={open}
        {...tooltips.anchor('dashboard')}
      >
        <DashboardIcon size={26} />
      </DockButton>
    </DockCollapsible>
  );
}
