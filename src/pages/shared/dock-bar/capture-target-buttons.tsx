/*
 * Draws one dock button for each entry of captureTargets, in the order of that list. The pressed
 * state comes from captureMode, and a click only reports the mode, so the parent must pass the new
 * one back. The mode also identifies the button's tooltip.
 */
import type { CaptureMode } from '#contracts/capture/screenshot';
import styles from './capture-target-buttons.module.css';
import { captureTargets } from './capture-targets';
import { DockButton } from './dock-button';
import type { RowTooltips } from './use-row-tooltips';

interface CaptureTargetButtonsProps {
  captureMode: CaptureMode;
  onCaptureModeChange: (mode: CaptureMode) => void;
  tooltips: RowTooltips;
}

export function CaptureTargetButtons({ captureMode, onCaptureModeChange, tooltips }: CaptureTargetButtonsProps) {
  return captureTargets.map(({ mode, label, Icon }) => (
    <DockButton
      key={mode}
      className={styles.target}
      aria-label={label}
      aria-pressed={mode === captureMode}
      onClick={() => onCaptureModeChange(mode)}
      {...tooltips.anchor(mode)}
    >
      <Icon size={26} />
    </DockButton>
  ));
}
