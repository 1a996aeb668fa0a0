/*
 * Draws the bar with the actions for the selected words. Muting and deleting work on the selection
 * itself and then call `onDone`. Splitting and zooming work on one range of video time, which is
 * derived from the word ids, and leave the selection as it is.
 */
import { ArrowLeftToLine, ArrowRightToLine, Ellipsis, Trash2, Volume2, VolumeX, ZoomIn } from 'lucide-react';
import { getSegmentSourceTimelineTimeAtTimelineTime } from '#render-model/timeline/segment-sources';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { useDocument } from '../../editor/use-editor-state';
import { getMutedWordIds } from '../text/derived-text';
import { EPSILON_SECONDS, type VideoRange } from '../text/source-to-timeline';
import type { TranscriptView } from '../text/transcript-view';
import { getWordRanges, type TranscriptSelection } from '../text/word-index';
import { getTranscriptActions } from '../transcript-actions';
import { BarButton, BarDivider, FloatingBar } from './floating-bar';
import { FloatingMenu, FloatingMenuDivider, FloatingMenuItem } from './floating-menu';

/**
 * The tolerance in the comparison below lets a selection of 2 seconds pass even if rounding made
 * it slightly shorter.
 */
const SHORTEST_ZOOM_SECONDS = 2;

/**
 * Adds a zoom for the selected words. Zooms use recording time, which differs from video time after segments were moved
 * or appended.
 */
function addZoomAtRange(editor: Editor, { timelineStart, timelineEnd }: VideoRange): void {
  const { videoToRecordingTime, sortedSegments } = editor.getTimeMaps();
  // The comparison is strict, so that an end on a boundary belongs to the segment that stops
  // there. With segments that start at 0 and 5, an end of 5 is converted within the first one, not
  // at the start of the next, which may come from elsewhere in the recording.
  const lastSegment = sortedSegments.findLast(({ startTime }) => startTime < timelineEnd)!;
  const startTime = videoToRecordingTime(timelineStart);
  const endTime = getSegmentSourceTimelineTimeAtTimelineTime(lastSegment, timelineEnd);
  // After segments were moved, the end can lie before the start in recording time. If 3 selected
  // seconds map to a start of 20 and an end of 8, the zoom runs from 20 to 23.
  getActions(editor).zooms.add({
    startTime,
    endTime: endTime > startTime ? endTime : startTime + (timelineEnd - timelineStart),
  });
}

interface SelectionToolbarProps {
  editor: Editor;
  view: TranscriptView;
  selection: TranscriptSelection;
  /** Called after an action, when the selection is no longer needed. */
  onDone(): void;
}

export function SelectionToolbar({ editor, view, selection, onDone }: SelectionToolbarProps) {
  const { segments } = getActions(editor);
  const actions = getTranscriptActions(editor);
  const mutedWordIds = useDocument(editor, getMutedWordIds);
  const ranges = getWordRanges(view, selection.wordIds);
  // Must stay below the hooks, which React needs in the same order on each render.
  if (ranges.length === 0) return null;
  // Includes the gaps between ranges: 1 to 2 and 4 to 5 become 1 to 5.
  const whole = { timelineStart: ranges[0]!.timelineStart, timelineEnd: ranges.at(-1)!.timelineEnd };
  // A partly muted selection counts as not muted, so the first click mutes all of it.
  const isMuted = selection.wordIds.every((id) => mutedWordIds.has(id));
  const SoundIcon = isMuted ? Volume2 : VolumeX;
  const once = (act: () => void) => () => {
    act();
    onDone();
  };

  return (
    <FloatingBar label="Selected words">
      <BarButton onClick={once(() => actions.setSelectionMuted(selection, !isMuted))}>
        <SoundIcon size={15} />
        {isMuted ? 'Unmute' : 'Mute'}
      </BarButton>
      <BarDivider />
      <BarButton onClick={once(() => actions.deleteSelection(selection))}>
        <Trash2 size={14} />
        Delete
      </BarButton>
      <BarDivider />
      <FloatingMenu
        trigger={
          <BarButton aria-label="More actions">
            <Ellipsis size={16} />
          </BarButton>
        }
      >
        <FloatingMenuItem
          icon={ArrowLeftToLine}
          label="Split on start"
          isDisabled={!segments.canSplitAt(whole.timelineStart)}
          onSelect={() => segments.split(whole.timelineStart)}
        />
        <FloatingMenuItem
          icon={ArrowRightToLine}
          label="Split on end"
          isDisabled={!segments.canSplitAt(whole.timelineEnd)}
          onSelect={() => segments.split(whole.timelineEnd)}
        />
        {whole.timelineEnd - whole.timelineStart + EPSILON_SECONDS >= SHORTEST_ZOOM_SECONDS && (
          <>
            <FloatingMenuDivider />
            <FloatingMenuItem icon={ZoomIn} label="Add zoom" onSelect={() => addZoomAtRange(editor, whole)} />
          </>
        )}
      </FloatingMenu>
    </FloatingBar>
  );
}
