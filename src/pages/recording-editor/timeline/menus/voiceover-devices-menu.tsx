import { VideoOff } from 'lucide-react';
import type { ReactNode } from 'react';
import { SelectedCheckIcon } from '../timeline-icons';
import type { TimelineProps } from '../timeline-props';
import { AssetMenuItem, NewAssetIcon } from './asset-menu-item';
import styles from './menus.module.css';

const microphoneIcon = <NewAssetIcon name="microphone" opacity={0.8} />;

/** The microphone and the camera that a voiceover is recorded with. */
export function VoiceoverDevicesMenu({ timeline, onChosen }: { timeline: TimelineProps; onChosen: () => void }) {
  const { availableMicrophones: microphones, selectedVoiceoverCameraId: cameraId } = timeline;
  const microphoneId = timeline.selectedMicrophoneId ?? microphones[0]?.deviceId;

  const choice = (key: string, icon: ReactNode, label: string, isChosen: boolean, choose: () => void) => (
    <AssetMenuItem
      key={key}
      icon={icon}
      label={label}
      isChosen={isChosen}
      opacity={isChosen ? 1 : 0.5}
      onClick={() => {
        choose();
        onChosen();
      }}
    >
      {isChosen && <SelectedCheckIcon />}
    </AssetMenuItem>
  );

  return (
    <section className={styles.devices} aria-label="Voiceover devices">
      <div className={styles.microphones}>
        {microphones.map(({ deviceId, label }) =>
          choice(deviceId, microphoneIcon, label, deviceId === microphoneId, () =>
            timeline.onSelectMicrophone(deviceId),
          ),
        )}
        {microphones.length === 0 && (
          <AssetMenuItem
            icon={microphoneIcon}
            label={timeline.isLoadingMicrophones ? 'Loading devices...' : 'No input devices'}
            disabled
          />
        )}
      </div>
      <hr className={styles.divider} />
      {choice('none', <VideoOff size={20} strokeWidth={1.7} opacity={0.8} />, 'No camera', cameraId === null, () =>
        timeline.onSelectVoiceoverCamera(null),
      )}
      {timeline.availableCameras.map(({ deviceId, label }) =>
        choice(deviceId, <NewAssetIcon name="camera" opacity={0.8} />, label, deviceId === cameraId, () =>
          timeline.onSelectVoiceoverCamera(deviceId),
        ),
      )}
    </section>
  );
}
