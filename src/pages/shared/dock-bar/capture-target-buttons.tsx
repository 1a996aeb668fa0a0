import type { ComponentType } from 'react';
import type { CaptureMode } from '#contracts/capture/screenshot';
import styles from './capture-target-buttons.module.css';
import { DockButton } from './dock-button';
import { AreaIcon, type DockIconProps, FullScreenIcon, WindowIcon } from './icons/dock-icons';
import type { RowTooltips } from './use-row-tooltips';

interface CaptureTarget {
  mode: CaptureMode;
  label: string;
  Icon: ComponentType<DockIconProps>;
}

const targets: CaptureTarget[] = [
  { mode: 'full-screen', label: 'Display', Icon: FullScreenIcon },
  { mode: 'window', label: 'Window', Icon: WindowIcon },
  { mode: 'area', label: 'Area', Icon: AreaIcon },
];

export interface CaptureTargetButtonsProps {
  captureMode: CaptureMode;
  onCaptureModeChange: (mode: CaptureMode) => void;
  tooltips: RowTooltips;
}

export function CaptureTargetButtons({ captureMode, onCaptureModeChange, tooltips }: CaptureTargetButtonsProps) {
  return targets.map(({ mode, label, Icon }) => (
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
