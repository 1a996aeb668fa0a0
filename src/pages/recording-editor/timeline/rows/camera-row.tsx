/*
 * Draws the camera clips in order of their start, with markers where two clips are halves of a
 * split. Each clip is placed by the scale, rounded to pixels and then shifted if the voiceover
 * that it belongs to is being moved. Sorting comes first, since joins and numbers depend on the
 * order of neighbours.
 */
import { memo, useMemo } from 'react';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { BLOCK_RADIUS, CutMarkers, JOINED_RADIUS } from '../blocks/block-parts';
import { CameraSegmentBlock } from '../blocks/camera-segment-block';
import { getLabelMode, percentToPixels, snapToPixels } from '../geometry/block-metrics';
import { placeCameraSegments } from '../geometry/camera-placement';
import { type TimelineScale, toPercent } from '../geometry/timeline-scale';
import type { BlockGesture } from '../gestures/gesture';
import { useRenderMetric } from '../use-render-metric';
import { TrackRow } from './track-row';

interface CameraRowProps {
  editor: Editor;
  scale: TimelineScale;
  /** Drag of a voiceover. Camera clips that were recorded with it move along. */
  voiceoverDrag: BlockGesture | null;
}

/**
 * The check for undefined comes first, because two clips that were never split would otherwise
 * match as undefined on both sides. A missing neighbour at either end of the row never joins.
 */
const isJoined = (left: CameraSegment | undefined, right: CameraSegment | undefined) =>
  left?.splitBoundaryRight !== undefined && left.splitBoundaryRight === right?.splitBoundaryLeft;

/**
 * Returns the corners in the order of CSS: top left, top right, bottom right, bottom left. A join
 * overrides both corners on its side. A voiceover's clip that joins on the right thus gets `0px`,
 * twice `JOINED_RADIUS`, then `BLOCK_RADIUS`.
 */
function getBorderRadius(camera: CameraSegment, joinsLeft: boolean, joinsRight: boolean): string {
  const top = camera.voiceoverSegmentId ? '0px' : BLOCK_RADIUS;
  const [topLeft, bottomLeft] = joinsLeft ? [JOINED_RADIUS, JOINED_RADIUS] : [top, BLOCK_RADIUS];
  const [topRight, bottomRight] = joinsRight ? [JOINED_RADIUS, JOINED_RADIUS] : [top, BLOCK_RADIUS];
  return `${topLeft} ${topRight} ${bottomRight} ${bottomLeft}`;
}

export const CameraRow = memo(function CameraRow({ editor, scale, voiceoverDrag: drag }: CameraRowProps) {
  const { storedSegments, hiddenIds, selectedId } = useShallowEditorState(editor, ({ document, selection }) => ({
    storedSegments: document.cameraSegments,
    hiddenIds: document.hiddenCameraSegmentIds,
    selectedId: selection.selectedCameraSegmentId,
  }));
  useRenderMetric({ selection: [selectedId], 'timeline-data': [scale.layout, storedSegments, hiddenIds] });
  // Sorts the clips, because a moved voiceover also moves its camera clip, but not its place in the stored list.
  const cameraSegments = useMemo(() => sortByStartTime(storedSegments), [storedSegments]);
  // Distance of the move in percent, negative towards the left: from 4 to 6 seconds, it is the
  // share of 2 seconds. Dragging an edge gives 0. Without a drag it is 0 too, which matters below,
  // where a clip without a voiceover then matches the undefined id.
  const movedPercent = drag?.part === 'move' ? toPercent(scale, drag.live.startTime - drag.original.startTime) : 0;
  // Has an entry for each clip at the same index, which is null for a clip that isn't shown.
  const placements = placeCameraSegments(scale, cameraSegments);
  // The marker goes to the left edge of the right half. An empty array adds nothing to the result
  // of `flatMap`.
  const cutPercents = placements.flatMap((placement, index) =>
    placement && isJoined(cameraSegments[index - 1], cameraSegments[index]) ? placement.box.left : [],
  );
  return (
    <TrackRow track="camera">
      {cameraSegments.map((camera, index) => {
        const placement = placements[index];
        if (!placement) return null;
        const { seconds, ghost } = placement;
        // The shift of a drag is added after this rounding, so the clip's own rounding stays the
        // same throughout the move.
        const box = snapToPixels(placement.box, scale.contentWidth);
        const joinsLeft = isJoined(cameraSegments[index - 1], camera);
        return (
          <CameraSegmentBlock
            key={camera.id}
            id={camera.id}
            number={index + 1}
            left={box.left + (camera.voiceoverSegmentId === drag?.id ? movedPercent : 0)}
            width={box.width}
            borderRadius={getBorderRadius(camera, joinsLeft, isJoined(camera, cameraSegments[index + 1]))}
            labelMode={getLabelMode(percentToPixels(box.width, scale.contentWidth), 86, 30)}
            seconds={seconds}
            isSelected={camera.id === selectedId}
            isHidden={hiddenIds.includes(camera.id)}
            isOfVoiceover={camera.voiceoverSegmentId !== undefined}
            ghostLeft={ghost?.left}
            ghostWidth={ghost?.width}
          />
        );
      })}
      <CutMarkers percents={cutPercents} contentWidth={scale.contentWidth} />
    </TrackRow>
  );
});
