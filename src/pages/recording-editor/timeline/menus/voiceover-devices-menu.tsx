/*
 * Lists the microphones and cameras for a voiceover and stores the user's choice in the editor's
 * view state. The devices, the loading flag and the selected ids are all read from that state, so
 * the component keeps none itself. A click on a choice writes its patch with setView and then
 * calls onChosen, so the parent can fold the list.
 */
import { VideoOff } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';
import type { EditorViewState } from '../../editor/view-state';
import { SelectedCheckIcon } from '../timeline-icons';
import { AssetMenuItem, NewAssetIcon } from './asset-menu-item';
import styles from './menus.module.css';

const microphoneIcon = <NewAssetIcon name="microphone" opacity={0.8} />;

/** Menu for the microphone and camera that record a voiceover. */
export function VoiceoverDevicesMenu({ editor, onChosen }: { editor: Editor; onChosen: () => void }) {
  // Until a microphone is chosen, the first one listed is shown as selected, without being written
  // to the state. The camera has no such default: null stands for "No camera".
  const { microphones, cameras, isEnumeratingDevices, ...selected } = useShallowEditorState(editor, ({ view }) => ({
    microphones: view.microphones,
    cameras: view.cameras,
    isEnumeratingDevices: view.isEnumeratingDevices,
    microphoneId: view.selectedMicrophoneId ?? view.microphones[0]?.deviceId,
    cameraId: view.selectedVoiceoverCameraId,
  }));

  // Builds the row for one choice. The device id in the patch is also the row's React key.
  const choice = (icon: ReactNode, label: string, isChosen: boolean, patch: Partial<EditorViewState>) => (
    <AssetMenuItem
      key={patch.selectedMicrophoneId ?? patch.selectedVoiceoverCameraId}
      icon={icon}
      label={label}
      isChosen={isChosen}
      opacity={isChosen ? 1 : 0.5}
      onClick={() => {
        editor.setView(patch);
        onChosen();
      }}
    >
      {isChosen && <SelectedCheckIcon />}
    </AssetMenuItem>
  );

  // Without microphones, a disabled row tells whether devices are still loading. The "No camera"
  // row is there even if no camera is listed.
  return (
    <section className={styles.devices} aria-label="Voiceover devices">
      <div className={styles.microphones}>
        {microphones.map(({ deviceId, label }) =>
          choice(microphoneIcon, label, deviceId === selected.microphoneId, { selectedMicrophoneId: deviceId }),
        )}
        {microphones.length === 0 && (
          <AssetMenuItem
            icon={microphoneIcon}
            label={isEnumeratingDevices ? 'Loading devices...' : 'No input devices'}
            disabled
          />
        )}
      </div>
      <hr className={styles.divider} />
      {choice(<VideoOff size={20} strokeWidth={1.7} opacity={0.8} />, 'No camera', selected.cameraId === null, {
        selectedVoiceoverCameraId: null,
      })}
      {cameras.map(({ deviceId, label }) =>
        choice(<NewAssetIcon name="camera" opacity={0.8} />, label, deviceId === selected.cameraId, {
          selectedVoiceoverCameraId: deviceId,
        }),
      )}
    </section>
  );
}
