/*
 * Lays out the controls of the dock as a row of collapsible slots. All slots stay in the tree and
 * are only told whether to expand, so leaving the controls view collapses them instead of removing
 * them. The state of devices, popover and tooltips comes from the parent and is shared by the
 * slots.
 */
import { AlertDot } from '#ui-kit/icons/alert-dot.tsx';
import { CaptureTargetButtons } from './capture-target-buttons';
import styles from './controls-slots.module.css';
import { DeviceButtons } from './devices/device-buttons';
import type { DockDeviceChoice } from './devices/use-dock-devices';
import { DockCollapsible } from './dock-collapsible';
import { DockDivider } from './dock-divider';
import { PopoverButton } from './menus/popover-button';
import type { DockPopover } from './menus/use-dock-popover';
import type { RecordCaptureDockShellProps } from './record-capture-dock-shell';
import type { RowTooltips } from './use-row-tooltips';

interface ControlsSlotsProps {
  props: RecordCaptureDockShellProps;
  devices: DockDeviceChoice;
  popover: DockPopover;
  tooltips: RowTooltips;
  durationMs: number;
}

/** Controls for the capture target, the devices and the options. */
export function ControlsSlots({ props, devices, popover, tooltips, durationMs }: ControlsSlotsProps) {
  // A missing view counts as the controls view, so the slots are expanded by default.
  const { view = 'controls', intent, captureMode, onCaptureModeChange, showSettingsAlert } = props;
  const isShown = view === 'controls';
  // The ring around the alert dot has to blend into the button behind it, so its colour changes
  // while the options menu is requested.
  const ground = popover.requested === 'options' ? 'var(--surface-solid-hover)' : 'var(--surface-solid)';
  // The device slot also needs the intent to record. It contains its own divider, so that the line
  // disappears together with the device buttons and doesn't end up next to the other one.
  return (
    <>
      <DockCollapsible expanded={isShown} durationMs={durationMs}>
        <CaptureTargetButtons captureMode={captureMode} onCaptureModeChange={onCaptureModeChange} tooltips={tooltips} />
      </DockCollapsible>
      <DockCollapsible expanded={isShown} durationMs={durationMs}>
        <DockDivider />
      </DockCollapsible>
      <DockCollapsible expanded={isShown && intent === 'record'}>
        <DeviceButtons devices={devices} popover={popover} tooltips={tooltips} />
        <DockDivider />
      </DockCollapsible>
      <DockCollapsible expanded={isShown} durationMs={durationMs}>
        <PopoverButton name="options" popover={popover} className={styles.options}>
          <span className={styles.label}>
            Options
            {showSettingsAlert && <AlertDot ringColor={ground} />}
          </span>
        </PopoverButton>
      </DockCollapsible>
    </>
  );
}
