/*
 * Shows the button that opens a popover of things to add to the timeline, such as overlays, a
 * video clip or a voiceover. AddAssetMenu gets the popover's state from useAddingMenu and hands
 * closeThen to AssetList, which wraps the adding actions in it, so the popover is closed before
 * they run. The microphone settings button doesn't use closeThen: it leaves the popover open and
 * unfolds VoiceoverDevicesMenu inside it.
 */
import { Popover } from '@base-ui/react/popover';
import { Settings } from 'lucide-react';
import { type ComponentProps, memo, useState } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { getAudioTrackMode, hasAudioTrack, isVoiceoverRecording } from '../../editor/editor-state';
import { useEditorState, useView } from '../../editor/use-editor-state';
import type { EditorSession } from '../../session/editor-session';
import { AddAssetButtonIcon } from '../timeline-icons';
import { AssetMenuItem, NewAssetIcon } from './asset-menu-item';
import styles from './menus.module.css';
import { useAddingMenu } from './use-adding-menu';
import { VoiceoverDevicesMenu } from './voiceover-devices-menu';

/**
 * Takes the type of the name from NewAssetIcon, so a name without an entry in its list fails to
 * compile.
 */
const iconOf = (name: ComponentProps<typeof NewAssetIcon>['name']) => <NewAssetIcon name={name} opacity={0.8} />;

export interface AddAssetMenuProps {
  editor: Editor;
  /**
   * Asks for just the two session members used here, so any object that has them will do.
   */
  session: Pick<EditorSession, 'listMediaDevices' | 'importProjectAsClip'>;
  onStartVoiceover: () => void;
}

interface AssetListProps extends AddAssetMenuProps {
  /** Returns a click handler that closes the list before it runs the action. */
  closeThen: (action: () => void) => () => void;
}

/**
 * Calling closeThen during render only builds a click handler. The action later runs without
 * arguments and detached from its object, so members such as cards.addAtPlayhead and
 * session.importProjectAsClip must not rely on a click event or on their receiver.
 */
function AssetList({ editor, session, onStartVoiceover, closeThen }: AssetListProps) {
  const { cards, overlays } = getActions(editor);
  // Belongs to the popover's content, which is unmounted on closing, so the device list is folded
  // again at the next opening.
  const [showsDevices, setShowsDevices] = useState(false);
  const isImporting = useView(editor, (view) => view.isImportingProjectClip);
  // Disables the Video Clip row together with isImporting, so this menu can't start an import
  // during another import or during a voiceover recording.
  const isRecording = useEditorState(editor, isVoiceoverRecording);
  // The mode is read only if there is an audio track. Without a track the result is false and the
  // Voiceover row stays enabled.
  const showsVideoSound = useEditorState(
    editor,
    (state) => hasAudioTrack(state) && getAudioTrackMode(state) === 'video',
  );
  return (
    <>
      <AssetMenuItem icon={iconOf('transition')} label="Transition" onClick={closeThen(cards.addAtPlayhead)} />
      <AssetMenuItem icon={iconOf('blur')} label="Blur Overlay" onClick={closeThen(overlays.blur.addAtPlayhead)} />
      <AssetMenuItem icon={iconOf('image')} label="Image Overlay" onClick={closeThen(overlays.image.addAtPlayhead)} />
      <AssetMenuItem icon={iconOf('text')} label="Text Overlay" onClick={closeThen(overlays.text.addAtPlayhead)} />
      <hr className={styles.divider} />
      <AssetMenuItem
        icon={iconOf('video-clip')}
        label={isImporting ? 'Importing Video Clip…' : 'Video Clip'}
        disabled={isImporting || isRecording}
        onClick={closeThen(session.importProjectAsClip)}
      />
      <div className={styles.rowWithButton}>
        <AssetMenuItem
          icon={iconOf('microphone')}
          label="Voiceover"
          disabled={showsVideoSound}
          onClick={closeThen(onStartVoiceover)}
        />
        <IconButton
          title="Microphone settings"
          size={28}
          radius={8}
          chromeOpacity={0.5}
          aria-expanded={showsDevices}
          onClick={() => {
            setShowsDevices(!showsDevices);
            // Runs on folding as well as on unfolding, and nothing waits for it.
            // VoiceoverDevicesMenu reads the devices from the editor's view state, not from this
            // call.
            void session.listMediaDevices();
          }}
        >
          <Settings size={16} />
        </IconButton>
      </div>
      <AssetMenuItem icon={iconOf('soundtrack')} label="Soundtrack" disabled>
        <span className={styles.badge}>soon</span>
      </AssetMenuItem>
      {showsDevices && <VoiceoverDevicesMenu editor={editor} onChosen={() => setShowsDevices(false)} />}
    </>
  );
}

/** Keeps the menu below the window's buttons, which the system draws over the page. */
const BELOW_WINDOW_BUTTONS = { top: 44, right: 8, bottom: 8, left: 8 };

export const AddAssetMenu = memo(function AddAssetMenu(props: AddAssetMenuProps) {
  // The trigger ref and finalFocus belong together: the ref marks the button, and finalFocus tells
  // the popup where the focus goes when it closes.
  const { isOpen, setOpen, trigger, finalFocus, closeThen } = useAddingMenu();
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger ref={trigger} className={styles.addButton}>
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
          <Popover.Popup className={styles.assets} aria-label="Add new asset" finalFocus={finalFocus}>
            <AssetList {...props} closeThen={closeThen} />
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
});
