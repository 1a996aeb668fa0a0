import { Popover } from '@base-ui/react/popover';
import { Settings } from 'lucide-react';
import { type ComponentProps, memo, useState } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { AddAssetButtonIcon } from '../timeline-icons';
import type { TimelineProps } from '../timeline-props';
import { AssetMenuItem, NewAssetIcon } from './asset-menu-item';
import styles from './menus.module.css';
import { useAddingMenu } from './use-adding-menu';
import { VoiceoverDevicesMenu } from './voiceover-devices-menu';

const iconOf = (name: ComponentProps<typeof NewAssetIcon>['name']) => <NewAssetIcon name={name} opacity={0.8} />;

interface AssetListProps {
  timeline: TimelineProps;
  /** Closes the list before the action. */
  closing: (action: () => void) => () => void;
}

function AssetList({ timeline, closing }: AssetListProps) {
  const { getScene } = useTimelineInteractions();
  const [showsDevices, setShowsDevices] = useState(false);
  const { isImportingProjectClip: isImporting, onImportProjectAsClip } = timeline;
  return (
    <>
      <AssetMenuItem
        icon={iconOf('transition')}
        label="Transition"
        onClick={closing(timeline.onAddTextBlockAtPlayhead)}
      />
      <AssetMenuItem
        icon={iconOf('blur')}
        label="Blur Overlay"
        onClick={closing(timeline.blurOverlay.onAddAtPlayhead)}
      />
      <AssetMenuItem
        icon={iconOf('image')}
        label="Image Overlay"
        onClick={closing(timeline.imageOverlay.onAddAtPlayhead)}
      />
      <AssetMenuItem
        icon={iconOf('text')}
        label="Text Overlay"
        onClick={closing(timeline.textOverlay.onAddAtPlayhead)}
      />
      <hr className={styles.divider} />
      <AssetMenuItem
        icon={iconOf('video-clip')}
        label={isImporting ? 'Importing Video Clip…' : 'Video Clip'}
        disabled={isImporting || !onImportProjectAsClip}
        onClick={onImportProjectAsClip && closing(onImportProjectAsClip)}
      />
      <div className={styles.rowWithButton}>
        <AssetMenuItem
          icon={iconOf('microphone')}
          label="Voiceover"
          disabled={timeline.hasAudioTrack && timeline.audioTrackMode !== 'voiceover'}
          onClick={closing(() => timeline.onStartVoiceoverRecording(getScene().props.timelineTime))}
        />
        <IconButton
          title="Microphone settings"
          size={28}
          radius={8}
          chromeOpacity={0.5}
          aria-expanded={showsDevices}
          onClick={() => {
            setShowsDevices(!showsDevices);
            timeline.onRequestMicrophones();
          }}
        >
          <Settings size={16} />
        </IconButton>
      </div>
      <AssetMenuItem icon={iconOf('soundtrack')} label="Soundtrack" disabled>
        <span className={styles.badge}>soon</span>
      </AssetMenuItem>
      {showsDevices && <VoiceoverDevicesMenu timeline={timeline} onChosen={() => setShowsDevices(false)} />}
    </>
  );
}

/** The system draws the window's buttons over the page. */
const BELOW_WINDOW_BUTTONS = { top: 44, right: 8, bottom: 8, left: 8 };

export const AddAssetMenu = memo(function AddAssetMenu({ timeline }: { timeline: TimelineProps }) {
  const { isOpen, setOpen, returnsFocus, closing } = useAddingMenu();
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger className={styles.addButton}>
        <AddAssetButtonIcon />
        Add new asset
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner
          side="top"
          align="start"
          sideOffset={8}
          collisionPadding={BELOW_WINDOW_BUTTONS}
          style={{ zIndex: stacking.libraryMenu }}
        >
          <Popover.Popup className={styles.assets} aria-label="Add new asset" finalFocus={returnsFocus}>
            <AssetList timeline={timeline} closing={closing} />
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
});
