import { type ComponentProps, memo, type ReactNode } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import {
  BottomBarCropIcon,
  SplitIcon,
  TransportBackIcon,
  TransportForwardIcon,
  TransportPauseIcon,
  TransportPlayIcon,
  ZoomIcon,
} from '../timeline-icons';
import styles from './timeline-header.module.css';

/** The buttons that show on the rows what they would do. */
export type PreviewedAction = 'add-zoom' | 'split';

function BottomBarButton({ icon, label, ...rest }: ComponentProps<'button'> & { icon: ReactNode; label: string }) {
  return (
    <button type="button" className={styles.barButton} {...rest}>
      <span className={styles.icon}>{icon}</span>
      <span>{label}</span>
    </button>
  );
}

export const TransportButtons = memo(function TransportButtons(props: { isPlaying: boolean; isEmpty: boolean }) {
  const { getScene } = useTimelineInteractions();
  const round = { radius: '50%', disabled: props.isEmpty };
  return (
    <div className={styles.transport}>
      <IconButton title="Skip back" size={44} {...round} onClick={() => getScene().props.onSkipBack()}>
        <TransportBackIcon />
      </IconButton>
      <IconButton
        title={props.isPlaying ? 'Pause' : 'Play'}
        tone="overlay"
        size={48}
        {...round}
        onClick={() => getScene().props.onPlayPause()}
      >
        {props.isPlaying ? <TransportPauseIcon /> : <TransportPlayIcon />}
      </IconButton>
      <IconButton title="Skip forward" size={44} {...round} onClick={() => getScene().props.onSkipForward()}>
        <TransportForwardIcon />
      </IconButton>
    </div>
  );
});

interface EditButtonsProps {
  isEmpty: boolean;
  canAddZoom: boolean;
  onAddZoom: () => void;
  onPreview: (action: PreviewedAction | null) => void;
}

export const EditButtons = memo(function EditButtons({ isEmpty, canAddZoom, onAddZoom, onPreview }: EditButtonsProps) {
  const { getScene } = useTimelineInteractions();
  const previews = (action: PreviewedAction) => ({
    onPointerEnter: () => onPreview(action),
    onPointerLeave: () => onPreview(null),
  });
  return (
    <div className={styles.edits}>
      <BottomBarButton
        label="Add Zoom"
        icon={<ZoomIcon />}
        disabled={!canAddZoom}
        {...previews('add-zoom')}
        onClick={() => {
          onPreview(null);
          onAddZoom();
        }}
      />
      <hr className={styles.divider} />
      <BottomBarButton
        label="Split"
        icon={<SplitIcon />}
        disabled={isEmpty}
        {...previews('split')}
        onClick={() => getScene().props.onCutVideo()}
      />
      <hr className={styles.divider} />
      <BottomBarButton
        label="Crop"
        icon={<BottomBarCropIcon />}
        disabled={isEmpty}
        onClick={() => getScene().props.onToggleCrop()}
      />
    </div>
  );
});
