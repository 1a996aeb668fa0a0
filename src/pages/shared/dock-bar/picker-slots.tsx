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

/** The first of the mode picker's two choices. The primary button is the other one. */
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
  onOpenLibrary?: (() => void) | undefined;
  onClose: () => void;
}

/** The mode picker's way to everything that was made before. */
export function DashboardSlot({ isShown, tooltips, onOpenLibrary, onClose }: DashboardSlotProps) {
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
