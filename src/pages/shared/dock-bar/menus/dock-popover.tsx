/*
 * Renders the popover that the dock's bar has open: a camera picker, a microphone picker or a
 * settings menu. The state lives in the `popover` object, which says what to show, where, and in
 * which phase of its animation. Choices go straight to the callbacks in `devices` and `settings`,
 * and the content asks the popover to leave when it is done.
 */
import { clsx } from 'clsx';
import type { DockIntent } from '#contracts/capture/dock';
import panelStyles from '../bar-panel.module.css';
import { DevicePicker } from '../devices/device-picker';
import type { DockDeviceChoice } from '../devices/use-dock-devices';
import { CameraIcon, MicrophoneIcon, NoCameraIcon, NoMicrophoneIcon } from '../icons/dock-icons';
import styles from './dock-popover.module.css';
import { RecordSettingsMenu } from './record-settings-menu';
import { captureSettings, type DockSettings } from './settings-groups';
import { SettingsMenu } from './settings-menu';
import type { DockPopover as PopoverState } from './use-dock-popover';

interface DockPopoverProps {
  popover: PopoverState;
  intent: DockIntent;
  devices: DockDeviceChoice;
  settings: DockSettings;
}

function PopoverContent({ popover, intent, devices, settings }: DockPopoverProps) {
  // Reports the choice, then closes the popover only if it differs from the current one. With
  // camera `a` selected, clicking `a` calls `choose` but leaves the picker open, while `b` or null
  // closes it.
  const chooseWith = (selectedId: string | null, choose: (id: string | null) => void) => (id: string | null) => {
    choose(id);
    if (id !== selectedId) popover.leave();
  };
  if (popover.shown === 'camera') {
    return (
      <DevicePicker
        kind="Camera"
        Icon={CameraIcon}
        NoneIcon={NoCameraIcon}
        {...devices.cameras}
        selectedId={devices.selectedCameraId}
        onSelect={chooseWith(devices.selectedCameraId, devices.onSelectedCameraIdChange)}
      />
    );
  }
  if (popover.shown === 'microphone') {
    return (
      <DevicePicker
        kind="Microphone"
        Icon={MicrophoneIcon}
        NoneIcon={NoMicrophoneIcon}
        {...devices.microphones}
        selectedId={devices.selectedMicId}
        onSelect={chooseWith(devices.selectedMicId, devices.onSelectedMicIdChange)}
      />
    );
  }
  // Uses two components, so that switching between recording and screenshot returns to the menu's first page.
  return intent === 'record' ? (
    <RecordSettingsMenu settings={settings} onClose={popover.leave} />
  ) : (
    <SettingsMenu groups={captureSettings(settings)} onClose={popover.leave} />
  );
}

/** The popover above the bar, centred on the button that opened it. */
export function DockPopover(props: DockPopoverProps) {
  // `shown` stays set while the popover is leaving. The content is still rendered then, but
  // `inert` keeps it from being used.
  const { shown, motion, left, slideMs, endMotion } = props.popover;
  if (!shown) return null;
  // The outer element persists when another popover is chosen, so it can slide to the new `left`.
  // The key on the content replaces everything inside, so no state carries over.
  return (
    <div
      className={clsx(panelStyles.panel, styles.popover)}
      data-dock-popover={shown}
      data-motion={motion}
      inert={motion === 'leaving'}
      style={{ left, transitionDuration: `${slideMs}ms` }}
      onAnimationEnd={endMotion}
    >
      <PopoverContent key={shown} {...props} />
    </div>
  );
}
