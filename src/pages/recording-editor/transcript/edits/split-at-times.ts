/*
 * Cuts clips at a sorted list of times and hands everything kept for a clip on to its pieces. The
 * clips are cut first, and only the cuts that took effect there go on to the camera segments, with
 * the same boundary ids. The resulting groups of pieces then give the new card slots, the trim
 * baselines and the inherited entries, which are merged into the document in one step.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { VideoSegment } from '#contracts/project/video-segment';
import { firstIndexWhere } from '#render-model/base/search';
import { splitSegmentPreservingSource } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { splitCameraSegment } from '../../document/camera-edits';
import { changeCardSlots } from '../../document/card-edits';
import { getTimeMaps } from '../../document/derived';
import { merge } from '../../document/pieces';
import type { RecordingProjectState as Project } from '../../document/recording-project';
import { divideTrimBaseline, getTrimBaseline } from '../../document/segment-edits';
import { inheritEntries, inheritMarks, inheritSettings } from '../../document/segment-entries';

interface Cut {
  time: VideoTime;
  boundaryId: string;
}

/**
 * Both sides of the cut get the same boundary id, which marks them as neighbours from one split.
 * The outer edges keep the boundaries that the clip had before.
 */
function splitVideoSegment(segment: VideoSegment, { time, boundaryId }: Cut): [VideoSegment, VideoSegment] {
  const [left, right] = splitSegmentPreservingSource(segment, time);
  return [
    merge(left, { splitBoundaryLeft: segment.splitBoundaryLeft, splitBoundaryRight: boundaryId }),
    merge(right, { splitBoundaryLeft: boundaryId, splitBoundaryRight: segment.splitBoundaryRight }),
  ];
}

/** Cuts each item at the times inside it. The last piece keeps the item's id. */
function cutEach<Item extends Span<VideoTime> & { id: string }>(
  items: readonly Item[],
  cuts: readonly Cut[],
  split: (item: Item, cut: Cut) => readonly [Item, Item],
) {
  // Filled item by item, so it stays in time order only if the items are in that order. The camera
  // pass relies on this, because it takes the list as its own sorted cuts.
  const appliedCuts: Cut[] = [];
  const parentIds = new Map<string, string>();
  const groups = items.map((item) => {
    const pieces: Item[] = [];
    let rest = item;
    let index = firstIndexWhere(cuts, ({ time }) => time > item.startTime);
    for (let cut = cuts[index]; cut && cut.time < item.endTime - TIME_TOLERANCE_SECONDS; cut = cuts[++index]) {
      // Skips a cut at the start of the remainder, as a repeated time would leave an empty piece.
      // Cuts at 3, 3 and 7 in an item from 0 to 10 give 0–3, 3–7 and 7–10.
      if (cut.time <= rest.startTime + TIME_TOLERANCE_SECONDS) continue;
      const [left, right] = split(rest, cut);
      pieces.push(left);
      parentIds.set(left.id, item.id);
      appliedCuts.push(cut);
      // Restores the item's id whatever id the split gave the right part, so that entries stored
      // under it still find a piece.
      rest = { ...right, id: item.id };
    }
    return [...pieces, rest];
  });
  return { groups, appliedCuts, parentIds };
}

/**
 * Splits the video and its camera in one pass, because removing an hour's silences takes thousands of cuts.
 * @param cuts sorted by time.
 */
export function splitAtTimes(document: Project, cuts: readonly Cut[]): Project {
  const video = cutEach(getTimeMaps(document).sortedSegments, cuts, splitVideoSegment);
  if (video.appliedCuts.length === 0) return document;
  const camera = cutEach<CameraSegment>(document.cameraSegments, video.appliedCuts, (item, { time, boundaryId }) =>
    splitCameraSegment(item, time, boundaryId, document.videoSegments),
  );
  // Entry n is the number of pieces before old clip n. Groups of 1, 3 and 2 pieces give 0, 1, 4,
  // 6, so a card in slot 2 moves to slot 4, and one after the last clip moves from 3 to 6.
  const newSlots = [0];
  for (const { length } of video.groups) newSlots.push(newSlots.at(-1)! + length);
  // Divides the trim baseline (the longest range) of each split segment. The last piece has the id of the original
  // segment.
  const baselines = video.groups
    .filter(({ length }) => length > 1)
    .flatMap((pieces) => divideTrimBaseline(getTrimBaseline(document, pieces.at(-1)!), pieces));

  return merge(document, {
    videoSegments: video.groups.flat(),
    segmentTrimBaselines: { ...document.segmentTrimBaselines, ...Object.fromEntries(baselines) },
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => newSlots[slot] ?? slot),
    ...inheritEntries(document, video.parentIds),
    cameraSegments: camera.appliedCuts.length > 0 ? camera.groups.flat() : document.cameraSegments,
    cameraSettingsById: inheritSettings(document.cameraSettingsById, camera.parentIds),
    hiddenCameraSegmentIds: inheritMarks(document.hiddenCameraSegmentIds, camera.parentIds),
  });
}
