/*
 * Draws the camera and microphone buttons of the dock from the current choice of devices. Each
 * opens its popover by name and passes a function that lists the devices as onOpen. The microphone
 * button also shows the live level, and is disabled where microphones aren't supported.
 */
import { CameraIcon, DropdownArrowIcon, MicrophoneIcon, NoCameraIcon, NoMicrophoneIcon } from '../icons/dock-icons';
import { PopoverButton } from '../menus/popover-button';
import type { DockPopover } from '../menus/use-dock-popover';
import type { RowTooltips } from '../use-row-tooltips';
import styles from './device-buttons.module.css';
import { LevelDots } from './level-dots';
import type { DockDeviceChoice } from './use-dock-devices';

interface DeviceButtonsProps {
  devices: DockDeviceChoice;
  popover: DockPopover;
  tooltips: RowTooltips;
}

/** Buttons for the camera and the microphone, which open a list of devices. */
export function DeviceButtons({ devices, popover, tooltips }: DeviceButtonsProps) {
  const { selectedCameraId, selectedMicId, microphoneSupported, microphoneLevel } = devices;
  // Only null stands for no device. An empty id would still count as a selected one, so a check
  // for truthiness would give a different result.
  const hasCamera = selectedCameraId !== null;
  const hasMicrophone = selectedMicId !== null;
  // The wrapper gets tooltip props only while the microphone is unsupported; otherwise false is
  // spread, which adds nothing. The level dots depend on the selection alone, so they go away when
  // no microphone is chosen.
  return (
    <>
      <PopoverButton
        name="camera"
        popover={popover}
        className={styles.button}
        aria-label={hasCamera ? 'Camera' : 'No camera'}
        onOpen={devices.listCameras}
      >
        {hasCamera ? <CameraIcon size={20} /> : <NoCameraIcon size={20} />}
        <DropdownArrowIcon size={8} />
      </PopoverButton>
      {/* The tooltip belongs to the wrapper, since a disabled button has no pointer events. */}
      <span {...(!microphoneSupported && tooltips.anchor('microphone'))}>
        <PopoverButton
          name="microphone"
          popover={popover}
          className={styles.button}
          aria-label={hasMicrophone ? 'Microphone' : 'No microphone'}
          disabled={!microphoneSupported}
          onOpen={devices.listMicrophones}
        >
          {hasMicrophone ? <MicrophoneIcon size={20} /> : <NoMicrophoneIcon size={20} />}
          <DropdownArrowIcon size={8} />
          {hasMicrophone && <LevelDots level={microphoneLevel} />}
        </PopoverButton>
      </span>
    </>
  );
}
