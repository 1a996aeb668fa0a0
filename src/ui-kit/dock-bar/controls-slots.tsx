/*
 * Lays out the part of the dock's bar that offers what to capture, the devices and the options.
 * The four groups are always in the tree, and `view` and `intent` only decide which of them are
 * expanded. State comes from the shell: the same `popover` and `tooltips` objects go to the
 * buttons here, so a press here and the popover outside the bar stay in step.
 */
import { AlertDot } from '../alert-dot';
import { CaptureTargetButtons } from './capture-target-buttons';
import styles from './controls-slots.module.css';
import { DeviceButtons } from './device-buttons';
import { DockCollapsible } from './dock-collapsible';
import { DockDivider } from './dock-divider';
import { PopoverButton } from './popover-button';
import type { RecordCaptureDockShellProps } from './record-capture-dock-shell';
import type { DockDeviceChoice } from './use-dock-devices';
import type { DockPopover } from './use-dock-popover';
import type { RowTooltips } from './use-row-tooltips';

interface ControlsSlotsProps {
  props: RecordCaptureDockShellProps;
  devices: DockDeviceChoice;
  popover: DockPopover;
  tooltips: RowTooltips;
  durationMs: number;
}

/** What to record or capture, with which devices and options. */
export function ControlsSlots({ props, devices, popover, tooltips, durationMs }: ControlsSlotsProps) {
  // The shell passes its props on unchanged, so its own default for `view` doesn't reach this
  // component and has to be repeated here.
  const { view = 'controls', intent, captureMode, onCaptureModeChange, showSettingsAlert } = props;
  const isShown = view === 'controls';
  // Colour for the ring of the alert dot. It changes to the hover surface as long as the options
  // popover is requested.
  const ground = popover.requested === 'options' ? 'var(--surface-solid-hover)' : 'var(--surface-solid)';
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
