import { Menu } from '@base-ui/react/menu';
import { Fragment, useMemo } from 'react';
import { useFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { stacking } from '#ui-kit/stacking.ts';
import { EPSILON, type TimelineLayout } from '../geometry/timeline-layout';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import type { BlockMenuRequest } from '../gestures/timeline-interactions';
import type { BlockKind, TimelineProps } from '../timeline-props';
import styles from './menus.module.css';

const ZOOM_MENU_OFFSET_PX = 6;

const DELETE_LABELS: Record<BlockKind, string> = {
  segment: 'Delete Block',
  audio: 'Delete Audio',
  camera: 'Delete Camera',
  zoom: 'Delete Zoom',
};

interface MenuRow {
  label: string;
  shortcut?: string;
  disabled?: boolean;
  onClick: () => void;
}

/** The rows that only one kind of block has. */
function getOwnRows({ kind, id, time }: BlockMenuRequest, timeline: TimelineProps, layout: TimelineLayout): MenuRow[] {
  const placed = layout.segmentsById.get(id);
  if (kind === 'segment' && placed) {
    const { segment, baseline } = placed;
    const trimmedSeconds = getTrimmedSeconds(segment, baseline, 'start') + getTrimmedSeconds(segment, baseline, 'end');
    return [
      { label: 'Reset Trim', disabled: trimmedSeconds <= EPSILON, onClick: () => timeline.onResetSegmentTrim(id) },
      { label: 'Split', onClick: () => timeline.onSplitSegmentAtTime(time ?? segment.startTime) },
    ];
  }
  if (kind === 'audio') {
    const blocks = timeline.videoSegments.filter(
      (segment) => !timeline.deletedVideoAudioSegmentIds.includes(segment.id),
    );
    const verb = timeline.mutedVideoAudioSegmentIds.includes(id) ? 'Unmute' : 'Mute';
    const label = blocks.length === 1 ? `${verb} Audio` : `${verb} Audio Block`;
    return [{ label, onClick: () => timeline.onToggleMuteAudioSegment(id) }];
  }
  if (kind === 'camera') {
    const label = timeline.hiddenCameraSegmentIds.includes(id) ? 'Show Camera' : 'Hide Camera';
    return [{ label, onClick: () => timeline.onToggleHideCameraSegment(id) }];
  }
  return [];
}

function getSections(request: BlockMenuRequest, timeline: TimelineProps, layout: TimelineLayout): MenuRow[][] {
  const { kind, id } = request;
  const { hasChanges, hasCopiedProperties, ...actions } = timeline.blockMenus[kind];
  // For sound and camera, Backspace alone only mutes or hides.
  const deleteKeys = kind === 'audio' || kind === 'camera' ? '⌘⌫' : '⌫';
  const isOnlySegment = kind === 'segment' && layout.segments.length < 2;
  return [
    [
      {
        label: DELETE_LABELS[kind],
        shortcut: deleteKeys,
        disabled: isOnlySegment,
        onClick: () => actions.onDelete(id),
      },
    ],
    [
      {
        label: 'Reset Properties',
        shortcut: '⌘R',
        disabled: !hasChanges(id),
        onClick: () => actions.onResetProperties(id),
      },
      {
        label: 'Paste Properties',
        shortcut: '⌘V',
        disabled: !hasCopiedProperties,
        onClick: () => actions.onPasteProperties(id),
      },
      { label: 'Copy Properties', shortcut: '⌘C', onClick: () => actions.onCopyProperties(id) },
    ],
    ...getOwnRows(request, timeline, layout).map((row) => [row]),
  ];
}

interface TimelineContextMenuProps {
  request: BlockMenuRequest;
  timeline: TimelineProps;
  layout: TimelineLayout;
  onClose: () => void;
}

/** A block's menu at the pointer. Near an edge of the window it opens towards the other side. */
export function TimelineContextMenu({ request, timeline, layout, onClose }: TimelineContextMenuProps) {
  const anchor = useMemo(() => {
    const offsetPx = request.kind === 'zoom' ? ZOOM_MENU_OFFSET_PX : 0;
    return { getBoundingClientRect: () => new DOMRect(request.x + offsetPx, request.y - offsetPx, 0, 0) };
  }, [request]);
  const { finalFocus } = useFocusReturn();
  return (
    <Menu.Root open modal={false} onOpenChange={(isOpen) => isOpen || onClose()}>
      <Menu.Portal>
        <Menu.Positioner
          anchor={anchor}
          align="start"
          style={{ zIndex: stacking.libraryMenu }}
          onContextMenu={(event) => event.preventDefault()}
          // The editor's own keys, such as Escape and the arrows, must not act behind the menu.
          onKeyDown={(event) => event.stopPropagation()}
        >
          <Menu.Popup className={styles.contextMenu} finalFocus={finalFocus}>
            {getSections(request, timeline, layout).map((rows, index) => (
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
