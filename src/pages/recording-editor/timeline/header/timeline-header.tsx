/*
 * Draws the transport buttons and the edit buttons of the timeline, whose clicks run the editor's
 * actions from getActions. The transport buttons follow the playback state, while the edit buttons
 * add a zoom, split or toggle the crop. When the pointer enters Add Zoom or Split, a
 * PreviewedAction goes to the parent through onPreview, and null follows when it leaves, so the
 * parent holds the preview and these components keep no state for it.
 */
import { type ComponentProps, memo, type ReactNode } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { usePlayback } from '../../editor/use-editor-state';
import type { TimelineLayout } from '../geometry/timeline-layout';
import {
  BottomBarCropIcon,
  SplitIcon,
  TransportBackIcon,
  TransportForwardIcon,
  TransportPauseIcon,
  TransportPlayIcon,
  ZoomIcon,
} from '../timeline-icons';
import { useZoomCandidate } from '../use-zoom-candidate';
import styles from './timeline-header.module.css';

/** Buttons whose effect is previewed on the rows while the pointer is on them. */
export type PreviewedAction = 'add-zoom' | 'split';

/**
 * The remaining props are spread last, so a className or type from the caller would replace the
 * one set here.
 */
function BottomBarButton({ icon, label, ...rest }: ComponentProps<'button'> & { icon: ReactNode; label: string }) {
  return (
    <button type="button" className={styles.barButton} {...rest}>
      <span className={styles.icon}>{icon}</span>
      <span>{label}</span>
    </button>
  );
}

export const TransportButtons = memo(function TransportButtons(props: { editor: Editor; isEmpty: boolean }) {
  const { jumpToStart, togglePlay, jumpToEnd } = getActions(props.editor).transport;
  const isPlaying = usePlayback(props.editor, (snapshot) => snapshot.isPlaying);
  // Shared by the three buttons, so an empty timeline disables them together.
  const round = { radius: '50%', disabled: props.isEmpty };
  return (
    <div className={styles.transport}>
      <IconButton title="Skip back" size={44} {...round} onClick={jumpToStart}>
        <TransportBackIcon />
      </IconButton>
      <IconButton title={isPlaying ? 'Pause' : 'Play'} tone="overlay" size={48} {...round} onClick={togglePlay}>
        {isPlaying ? <TransportPauseIcon /> : <TransportPlayIcon />}
      </IconButton>
      <IconButton title="Skip forward" size={44} {...round} onClick={jumpToEnd}>
        <TransportForwardIcon />
      </IconButton>
    </div>
  );
});

interface EditButtonsProps {
  editor: Editor;
  layout: TimelineLayout;
  isEmpty: boolean;
  canAddZoom: boolean;
  onPreview: (action: PreviewedAction | null) => void;
}

type AddZoomButtonProps = Omit<EditButtonsProps, 'isEmpty'>;

/** A component of its own, because the place of the next zoom changes during playback. */
function AddZoomButton({ editor, layout, canAddZoom, onPreview }: AddZoomButtonProps) {
  // The same candidate enables the button and is what a click adds. Without one, there is no place
  // for a zoom and the button is disabled.
  const candidate = useZoomCandidate(editor, layout, canAddZoom);
  return (
    <BottomBarButton
      label="Add Zoom"
      icon={<ZoomIcon />}
      disabled={!candidate}
      onPointerEnter={() => onPreview('add-zoom')}
      onPointerLeave={() => onPreview(null)}
      onClick={() => {
        // Clears the preview first, because the pointer is still on the button after a click and
        // no leave event has ended it.
        onPreview(null);
        getActions(editor).zooms.add(candidate);
      }}
    />
  );
}

/**
 * Takes isEmpty out of the props because Add Zoom doesn't use it: that button goes by its
 * candidate, while Split and Crop are disabled on an empty timeline.
 */
export function EditButtons({ isEmpty, ...props }: EditButtonsProps) {
  const { editor, onPreview } = props;
  const { segments, crop } = getActions(editor);
  return (
    <div className={styles.edits}>
      <AddZoomButton {...props} />
      <hr className={styles.divider} />
      <BottomBarButton
        label="Split"
        icon={<SplitIcon />}
        disabled={isEmpty}
        onPointerEnter={() => onPreview('split')}
        onPointerLeave={() => onPreview(null)}
        onClick={segments.splitAtPlayhead}
      />
      <hr className={styles.divider} />
      <BottomBarButton label="Crop" icon={<BottomBarCropIcon />} disabled={isEmpty} onClick={crop.toggle} />
    </div>
  );
}
