/*
 * Builds and shows the context menu of a timeline block. A BlockMenuRequest names the block's kind
 * and id and the point where the menu opens. From it, getSections makes groups of rows: deletion,
 * then the property actions, then what getSpecificRows adds for that kind. The component draws the
 * groups with separators between them, and computes labels and disabled states anew at each
 * render.
 */
import { Menu } from '@base-ui/react/menu';
import { Fragment, useMemo } from 'react';
import { useFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { stacking } from '#ui-kit/stacking.ts';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { useEditorState } from '../../editor/use-editor-state';
import { EPSILON, type TimelineLayout } from '../geometry/timeline-layout';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import { type BlockKind, type BlockMenuRequest, getBlockActions } from '../gestures/timeline-interactions';
import styles from './menus.module.css';

/**
 * Moves the menu of a zoom block this far to the right and up: a request at (100, 200) gets its
 * anchor at (106, 194).
 */
const ZOOM_MENU_OFFSET_PX = 6;

const DELETE_LABELS: Record<BlockKind, string> = {
  segment: 'Delete Block',
  audio: 'Delete Audio',
  camera: 'Delete Camera',
  zoom: 'Delete Zoom',
};

interface MenuRow {
  /**
   * Also serves as the React key of the row, and the first label of a section as the key of that
   * section, so labels must be unique within a menu.
   */
  label: string;
  /**
   * Text shown beside the label. It binds no key.
   */
  shortcut?: string;
  disabled?: boolean;
  onClick: () => void;
}

/** Returns the menu rows that only one kind of block has. */
function getSpecificRows(editor: Editor, { kind, id, time }: BlockMenuRequest, layout: TimelineLayout): MenuRow[] {
  const { segments, audio, camera } = getActions(editor);
  const project = editor.getDocument();
  const placed = layout.segmentsById.get(id);
  if (kind === 'segment' && placed) {
    const { segment, baseline } = placed;
    // Adds up what is trimmed from both ends. A sum of at most EPSILON counts as untrimmed, so
    // rounding errors don't enable Reset Trim.
    const trimmedSeconds = getTrimmedSeconds(segment, baseline, 'start') + getTrimmedSeconds(segment, baseline, 'end');
    // Split uses the time of the request, or the start of the segment if the request has none.
    return [
      { label: 'Reset Trim', disabled: trimmedSeconds <= EPSILON, onClick: () => segments.resetTrim(id) },
      { label: 'Split', onClick: () => segments.splitBeforePicture(time ?? segment.startTime) },
    ];
  }
  if (kind === 'audio') {
    // Blocks whose sound hasn't been deleted. Only if exactly one is left does the label drop the
    // word Block: three segments with two deleted sounds give "Mute Audio".
    const blocks = layout.segments.filter(({ segment }) => !project.deletedVideoAudioSegmentIds.includes(segment.id));
    // An id in removedVideoAudioSegmentIds means muted sound, which can come back. Deleted sound
    // is listed separately in deletedVideoAudioSegmentIds.
    const verb = project.removedVideoAudioSegmentIds.includes(id) ? 'Unmute' : 'Mute';
    const label = blocks.length === 1 ? `${verb} Audio` : `${verb} Audio Block`;
    return [{ label, onClick: () => audio.toggleMute(id) }];
  }
  if (kind === 'camera') {
    const label = project.hiddenCameraSegmentIds.includes(id) ? 'Show Camera' : 'Hide Camera';
    return [{ label, onClick: () => camera.toggleHidden(id) }];
  }
  // Reached by zoom blocks, which have no rows of their own, and by a segment id that the layout
  // doesn't contain.
  return [];
}

/**
 * Each specific row becomes a section of its own, so the menu of a segment has four: deletion,
 * properties, Reset Trim and Split.
 */
function getSections(editor: Editor, request: BlockMenuRequest, layout: TimelineLayout): MenuRow[][] {
  const { kind, id } = request;
  const properties = getActions(editor).properties[kind];
  // Keys that delete a block. Backspace alone only mutes sound or hides the camera.
  const deleteKeys = kind === 'audio' || kind === 'camera' ? '⌘⌫' : '⌫';
  // Keeps at least one segment in the timeline by disabling deletion for the last one.
  const isOnlySegment = kind === 'segment' && layout.segments.length < 2;
  return [
    [
      {
        label: DELETE_LABELS[kind],
        shortcut: deleteKeys,
        disabled: isOnlySegment,
        onClick: () => getBlockActions(editor, kind).remove(id),
      },
    ],
    [
      {
        label: 'Reset Properties',
        shortcut: '⌘R',
        disabled: !properties.hasChanges(id),
        onClick: () => properties.reset(id),
      },
      {
        label: 'Paste Properties',
        shortcut: '⌘V',
        disabled: !properties.hasCopied(),
        onClick: () => properties.paste(id),
      },
      { label: 'Copy Properties', shortcut: '⌘C', onClick: () => properties.copy(id) },
    ],
    ...getSpecificRows(editor, request, layout).map((row) => [row]),
  ];
}

interface TimelineContextMenuProps {
  editor: Editor;
  request: BlockMenuRequest;
  layout: TimelineLayout;
  /**
   * The menu is open for as long as it is mounted, and closing it only calls this function. The
   * parent must then stop rendering it.
   */
  onClose: () => void;
}

/** Context menu of a block. Near an edge of the window, it opens towards the other side. */
export function TimelineContextMenu({ editor, request, layout, onClose }: TimelineContextMenuProps) {
  // A virtual anchor without size, so the menu is placed at a point instead of at an element.
  // Memoizing keeps the same anchor through the frequent renders until another request comes.
  const anchor = useMemo(() => {
    const offsetPx = request.kind === 'zoom' ? ZOOM_MENU_OFFSET_PX : 0;
    return { getBoundingClientRect: () => new DOMRect(request.x + offsetPx, request.y - offsetPx, 0, 0) };
  }, [request]);
  const { finalFocus } = useFocusReturn();
  // Renders the menu after every change, because its rows depend on all parts of the state.
  useEditorState(editor, (state) => state);
  return (
    <Menu.Root open modal={false} onOpenChange={(isOpen) => isOpen || onClose()}>
      <Menu.Portal>
        <Menu.Positioner
          anchor={anchor}
          align="start"
          style={{ zIndex: stacking.libraryMenu }}
          onContextMenu={(event) => event.preventDefault()}
          // Prevents the editor's shortcuts, such as Escape and the arrow keys, from working behind the open menu.
          onKeyDown={(event) => event.stopPropagation()}
        >
          <Menu.Popup className={styles.contextMenu} finalFocus={finalFocus}>
            {getSections(editor, request, layout).map((rows, index) => (
              <Fragment key={rows[0]?.label}>
                {index > 0 && <Menu.Separator className={styles.divider} />}
                {rows.map(({ label, shortcut, disabled = false, onClick }) => (
                  <Menu.Item key={label} className={styles.item} disabled={disabled} onClick={onClick}>
                    {label}
                    {shortcut && (
                      <span className={styles.shortcut} aria-hidden>
                        {shortcut}
                      </span>
                    )}
                  </Menu.Item>
                ))}
              </Fragment>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
