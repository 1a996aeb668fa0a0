/*
 * Draws the video's sound as a row of blocks, with cut markers and captions on top. Deleted
 * segments are dropped, and the rest get flags for mute and for joins with their neighbours.
 * `BlockGroups` then asks for the props of only those blocks that may have changed. Blocks follow
 * the live `scale`, while captions and cut markers use `restingScale`. The boxes of the captions
 * also decide which block labels must be hidden.
 */
import { memo, type ReactNode, useMemo } from 'react';
import type { SubtitleCaption } from '#contracts/project/subtitles';
import { applySegmentBoundsPreservingSource, getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { getSubtitleCaptions } from '../../transcript/text/derived-text';
import { AudioSegmentBlock } from '../blocks/audio-segment-block';
import { boxStyle, CutMarkers, RowBars } from '../blocks/block-parts';
import { getLabelMode, isLabelCovered, percentToPixels, snapToPixels } from '../geometry/block-metrics';
import { hasCards, isSameSegment, type PlacedSegment, type TimelineLayout } from '../geometry/timeline-layout';
import {
  type Box,
  getSegmentBox,
  type TimelineScale,
  timeToPercent,
  videoRangeToBox,
} from '../geometry/timeline-scale';
import { useRenderMetric } from '../use-render-metric';
import { usePreparedWaveforms } from '../waveform/use-prepared-waveforms';
import { BlockGroups } from './block-groups';
import styles from './rows.module.css';
import { TrackRow } from './track-row';

/** A narrower caption has no room for text. */
const MIN_TEXT_WIDTH_PX = 28;
/** A narrower caption is drawn as a plain bar, since its round corners would be invisible. */
const MIN_BOX_WIDTH_PX = 6;

interface AudioRowProps {
  editor: Editor;
  scale: TimelineScale;
  restingScale: TimelineScale;
}

/**
 * All props are primitives, so `memo` skips each caption whose place and text stayed the same,
 * even when the list is drawn again.
 */
const CaptionBox = memo(function CaptionBox({ left, width, text }: { left: number; width: number; text: string }) {
  return (
    <div className={styles.caption} style={boxStyle(left, width)}>
      {text && <span>{text}</span>}
    </div>
  );
});

/**
 * Returns the elements together with the exact boxes in percent, which the blocks need to find out
 * whether a caption covers their label.
 */
function drawCaptions(captions: readonly SubtitleCaption[], scale: TimelineScale) {
  const boxes: Box[] = [];
  const narrowBoxes: Box[] = [];
  const wideBoxes: ReactNode[] = [];
  for (const caption of captions) {
    const box = videoRangeToBox(scale, caption);
    // A caption without any width on the timeline is neither drawn nor able to cover a label.
    if (box.width <= 0) continue;
    boxes.push(box);
    const widthPx = percentToPixels(box.width, scale.contentWidth);
    // With a content width of 1000, a caption of 0.5 percent is 5px wide and becomes a bar, one of
    // 2 percent is a box without text, and one of 3 percent shows its words.
    if (widthPx < MIN_BOX_WIDTH_PX) {
      narrowBoxes.push(box);
    } else {
      // The caption's lines are flattened into one, since the box shows a single run of text.
      const words = widthPx >= MIN_TEXT_WIDTH_PX ? caption.lines.flat() : [];
      const text = words.map((word) => word.text).join(' ');
      wideBoxes.push(<CaptionBox key={caption.id} {...snapToPixels(box, scale.contentWidth)} text={text} />);
    }
  }
  const elements = (
    <>
      <RowBars className={styles.narrowCaptions} boxes={narrowBoxes} contentWidth={scale.contentWidth} />
      {wideBoxes}
    </>
  );
  return { boxes, elements };
}

/** Returns for each segment whether its sound and that of the next one are two halves of a split. */
const findJoins = (layout: TimelineLayout, deletedIds: ReadonlySet<string>): boolean[] =>
  layout.segments.map(({ segment }, index) => {
    // The last segment has no next one. Its comparison below then fails, because a defined
    // boundary never equals undefined, so `next.id` is only read when `next` exists.
    const next = layout.segments[index + 1]?.segment;
    return (
      segment.splitBoundaryRight !== undefined &&
      segment.splitBoundaryRight === next?.splitBoundaryLeft &&
      !deletedIds.has(segment.id) &&
      !deletedIds.has(next.id) &&
      !hasCards(layout, index + 1)
    );
  });

/**
 * A segment whose sound wasn't deleted. The joins tell whether the block continues without a break
 * into its left or right neighbour.
 */
interface AudibleSegment {
  placed: PlacedSegment;
  isMuted: boolean;
  joinsLeft: boolean;
  joinsRight: boolean;
}

function findAudibleSegments(
  layout: TimelineLayout,
  deletedIds: ReadonlySet<string>,
  mutedIds: ReadonlySet<string>,
): AudibleSegment[] {
  // Computed for the full list before filtering, so that two segments on either side of a deleted
  // one don't count as neighbours.
  const joinsNext = findJoins(layout, deletedIds);
  // Positions in the filtered list no longer match `joinsNext`, hence the lookups by
  // `placed.index`. If segment 1 of 0, 1 and 2 is deleted, segment 2 reads entry 1, which is false
  // because of the deletion.
  const heard = layout.segments.filter(({ segment }) => !deletedIds.has(segment.id));
  return heard.map((placed) => ({
    placed,
    isMuted: mutedIds.has(placed.segment.id),
    joinsLeft: joinsNext[placed.index - 1] ?? false,
    joinsRight: joinsNext[placed.index]!,
  }));
}

/** Row with the video's own sound: a block for each segment, and the captions above them. */
export const AudioRow = memo(function AudioRow({ editor, scale, restingScale }: AudioRowProps) {
  const { mutedIds, deletedIds, selectedId, subtitleCaptions, audioWaveformStates } = useShallowEditorState(
    editor,
    ({ document, selection, view }) => ({
      mutedIds: document.removedVideoAudioSegmentIds,
      deletedIds: document.deletedVideoAudioSegmentIds,
      selectedId: selection.selectedAudioSegmentId,
      subtitleCaptions: getSubtitleCaptions(document),
      audioWaveformStates: view.audioWaveformStates,
    }),
  );
  const { layout, contentWidth, trim } = scale;
  const getWaveform = usePreparedWaveforms(contentWidth);
  useRenderMetric({ selection: [selectedId], 'timeline-data': [layout, mutedIds, deletedIds, subtitleCaptions] });

  // Ignores a dragged edge, so that hundreds of captions stay unchanged during a trim in a long project.
  const captions = useMemo(() => drawCaptions(subtitleCaptions, restingScale), [subtitleCaptions, restingScale]);

  // `BlockGroups` compares this array with that of the previous render. Without the memo, a new
  // array each time would keep its groups from being reused.
  const audibleSegments = useMemo(
    () => findAudibleSegments(layout, new Set(deletedIds), new Set(mutedIds)),
    [layout, deletedIds, mutedIds],
  );
  const cutMarkers = useMemo(() => {
    // Uses one side of each join only, otherwise every cut would get two markers.
    const joined = audibleSegments.filter(({ joinsRight }) => joinsRight);
    const percents = joined.map(({ placed }) => timeToPercent(restingScale, placed.end));
    return <CutMarkers percents={percents} contentWidth={restingScale.contentWidth} />;
  }, [restingScale, audibleSegments]);
  // Cards and deleted segments leave gaps, so the first block of a group no longer determines the
  // places of the others. `layout` then becomes part of `look`, and any change to it makes all
  // groups compute their props again.
  const hasGaps = layout.cards.length > 0 || audibleSegments.length < layout.segments.length;
  // Shared by `isSame` and `describe`, so that both judge a label by the same limits.
  const getLabel = (widthPercent: number) => getLabelMode(percentToPixels(widthPercent, contentWidth), 86, 30);

  return (
    <TrackRow track="audio">
      {layout.segments.length === 0 && <span className={styles.placeholder}>Audio</span>}
      <BlockGroups
        Block={AudioSegmentBlock}
        items={audibleSegments}
        contentWidth={contentWidth}
        getLeft={({ placed }) => timeToPercent(scale, placed.start)}
        isRaised={({ placed }) => placed.segment.id === selectedId}
        isDragged={({ placed }) => placed === trim?.placed}
        layout={[restingScale, captions]}
        look={[...[audioWaveformStates, selectedId, subtitleCaptions.length === 0], hasGaps && layout]}
        isSame={(heard, before) =>
          isSameSegment(heard.placed, before.placed) &&
          heard.isMuted === before.isMuted &&
          heard.joinsLeft === before.joinsLeft &&
          heard.joinsRight === before.joinsRight &&
          // Blocks with a label never count as equal, because captions above the label may have to move. The sum allows
          // for a block that is a pixel wider.
          getLabel(getSegmentBox(scale, heard.placed).width + 100 / contentWidth) === 'hidden'
        }
        describe={({ placed, isMuted, joinsLeft, joinsRight }, _index, { snap }) => {
          // `index` counts deleted segments too. If the second of three is deleted, the remaining
          // blocks keep the numbers 1 and 3.
          const { segment, index } = placed;
          const box = getSegmentBox(scale, placed);
          // In a long row, the rounded `left` is relative to the block's group and not to the
          // timeline.
          const { left, width } = snap(box);
          const labelMode = getLabel(width);
          // Needs the exact `box`, because the captions' boxes are also measured from the start of
          // the timeline.
          const isCovered = isLabelCovered(box, labelMode, contentWidth, captions.boxes);
          return {
            key: segment.id,
            props: {
              segment: trim?.placed === placed ? applySegmentBoundsPreservingSource(segment, trim) : segment,
              number: index + 1,
              left,
              width,
              widthPx: Math.round(percentToPixels(width, contentWidth)),
              joinsLeft,
              joinsRight,
              labelMode: isCovered ? 'hidden' : labelMode,
              isMuted,
              isSelected: segment.id === selectedId,
              showWaveform: subtitleCaptions.length === 0,
              waveform: getWaveform(audioWaveformStates[getSegmentSourceIndex(segment, audioWaveformStates.length)]),
            },
          };
        }}
      />
      {cutMarkers}
      {captions.elements}
    </TrackRow>
  );
});
